/** The print log and what it says about the workshop. */
import "./print-log.css";
import { czechNumber } from "../../core/model/numbers.ts";
import { newestFirst } from "../../core/model/orders.ts";
import { czechDate, joined } from "../../core/model/phrases.ts";
import { calcStats } from "../../core/model/stock-rules.ts";
import { labelOf, reasonLabels, statusLabels } from "../../core/model/workshop-labels.ts";
import type { PrintLogRecord } from "../../core/model/workshop-records.ts";
import { byId, make, own } from "../../core/platform/elements.ts";
import { recordElement, redraw } from "../record-cards.ts";

const MOST_SHOWN = 12;
const LOOKS: Readonly<Record<string, string>> = { ok: "ok", fail: "bad" };

export function renderPrintLog(prints: readonly PrintLogRecord[]): void {
  const { ok, fail, cancel, total, rate } = calcStats(prints);
  const texts = {
    "log-rate": rate === null ? "—" : `${rate} %`,
    "log-ok": String(ok),
    "log-fail": String(fail),
    "log-cancel": String(cancel),
    "kpi-success": rate === null ? "—" : `${rate} %`,
    "kpi-prints": total > 0 ? `Podařené: ${ok} z ${total}` : "Zatím bez záznamů",
  };
  for (const [id, text] of Object.entries(texts)) byId(id).textContent = text;

  byId("log-reasons").hidden = fail === 0;
  byId("log-reason-list").replaceChildren(...failureReasons(prints).map(reasonRow));
  byId("print-log-empty").hidden = total > 0;
  redraw("print-log-list", newestFirst(prints).slice(0, MOST_SHOWN), printCard);
}

interface Reason {
  label: string;
  count: number;
  pct: number;
}

/** Why prints failed, the commonest reason first. */
function failureReasons(prints: readonly PrintLogRecord[]): Reason[] {
  const failed = prints.filter(({ status }) => status === "fail");
  const counts = new Map<string, number>();
  for (const { reason } of failed) {
    const label = reasonLabels.get(reason) ?? "Jiné";
    counts.set(label, (counts.get(label) ?? 0) + 1);
  }
  return [...counts]
    .map(([label, count]) => ({ label, count, pct: Math.round((count / failed.length) * 100) }))
    .sort((a, b) => b.count - a.count);
}

function reasonRow({ label, count, pct }: Reason): HTMLElement {
  const row = make("div", "reason");
  const bar = make("div", "bar");
  bar.style.setProperty("--share", `${pct}%`);
  row.append(make("span", "", label), bar, make("span", "number", `${count}× (${pct} %)`));
  return row;
}

function printCard(print: PrintLogRecord): HTMLElement {
  const card = recordElement("article", "log-entry", print);
  const title = own(make("b", "", print.job));
  const used = print.pct ? `${print.pct} % cívky` : print.grams && `${czechNumber(print.grams)} g`;
  const about = joined(
    czechDate(print.createdAt),
    print.spoolLabel,
    print.printerName,
    used || "",
    print.reason && (reasonLabels.get(print.reason) ?? "Jiné"),
  );
  const badge = make("span", `pill ${LOOKS[print.status] ?? ""}`, labelOf(statusLabels, print.status) ?? print.status);
  card.append(title, badge, make("small", "", about));
  return card;
}
