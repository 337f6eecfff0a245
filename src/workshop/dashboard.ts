/** The figures, lists and warnings that sum up the records. */

import { LOW_PCT, spoolPct, spoolQty, stockLevel, stockValue } from "../core/model/stock-rules.ts";
import { byId } from "../core/platform/elements.ts";
import { renderPrintLog } from "./print-log/log-list.ts";
import { printerMaintenanceInfo } from "./printers/maintenance.ts";
import { quoteFigures } from "./quote-figures.ts";
import { redraw } from "./record-cards.ts";
import type { createSpoolViews } from "./spools/spool-views.ts";
import type { Workshop } from "./workshop.ts";

const MOST_ON_OVERVIEW = 6;

interface DashboardHost {
  workshop: Workshop;
  views: ReturnType<typeof createSpoolViews>;
  openDetail: Parameters<ReturnType<typeof createSpoolViews>["colorDot"]>[1];
  showTab(tab: string): void;
}

export function renderDashboard({ workshop, views, openDetail, showTab }: DashboardHost): void {
  const { spools, visible, printers, prints, profile } = workshop;
  for (const [id, text] of Object.entries({ ...spoolFigures(workshop), ...quoteFigures(workshop) })) {
    byId(id).textContent = text;
  }
  byId("kpi-low").classList.toggle("bad", soldOut(workshop) > 0);

  const showSpools = () => {
    showTab("spools");
    byId("stock-spools").querySelector(".selected")?.scrollIntoView({ block: "center" });
  };
  redraw("dash-color-dots", spools, (spool) => views.colorDot(spool, showSpools), profile);
  redraw("stock-color-dots", visible, (spool) => views.colorDot(spool, openDetail), profile);
  redraw("dash-spools", spools.slice(0, MOST_ON_OVERVIEW), views.buildSpoolCard, profile);
  redraw("stock-spools", visible, views.buildSpoolCard, profile);
  byId("stock-spools").classList.toggle("long", visible.length > 40);
  views.showSelected();
  byId("dash-spools-empty").hidden = byId("stock-spools-empty").hidden = spools.length > 0;
  byId("spool-no-match").hidden = spools.length === 0 || visible.length > 0;

  const due = printers.find((printer) => printerMaintenanceInfo(printer, prints).state === "due");
  byId("dash-maint-alert").hidden = !due;
  byId("dash-maint-alert").textContent = due
    ? `⚠ Čas na údržbu tiskárny ${due.name} — záznam najdeš v Nastavení (⚙).`
    : "";
  renderPrintLog(prints);
}

const soldOut = ({ spools, profile }: Workshop) =>
  spools.filter((spool) => stockLevel(spoolQty(spool), profile) === "empty").length;

function spoolFigures(workshop: Workshop) {
  const { spools } = workshop;
  const shares = spools.map(spoolPct);
  const average = Math.round(shares.reduce((sum, pct) => sum + pct, 0) / spools.length);
  return {
    "kpi-spools": `${spools.reduce((sum, spool) => sum + spoolQty(spool), 0)} ks`,
    "kpi-low": warning(spools.length, soldOut(workshop), shares.filter((pct) => pct <= LOW_PCT).length),
    "kpi-pct": spools.length ? `${average} %` : "—",
    "kpi-value": `${workshop.currency(stockValue(spools))} hodnota`,
  };
}

function warning(lines: number, gone: number, low: number): string {
  if (!lines) return "Zatím prázdné";
  if (gone) return `${gone} vyprodáno!`;
  return low ? `${low} pod 20 %` : "Všechny v normě";
}
