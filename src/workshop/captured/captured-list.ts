/** The card of captured prints, which stands on several screens, and their number in the navigation. */
import "./captured.css";
import { czechNumber } from "../../core/model/numbers.ts";
import { joined } from "../../core/model/phrases.ts";
import { labelOf, statusLabels } from "../../core/model/workshop-labels.ts";
import { button, make } from "../../core/platform/elements.ts";
import { on } from "../../core/platform/page-events.ts";
import { setNotice } from "../notices.ts";
import { maybeSendWorkshopAlert } from "../notifications/notifications.ts";
import type { OpenLogDialog } from "../print-log/log-dialog.ts";
import type { Workshop } from "../workshop.ts";
import {
  addCapturedPrint,
  type CapturedPrint,
  clearCapturedPrints,
  dismissCapturedPrint,
  getAllCapturedPrints,
} from "./captured-prints.ts";

const MOST_SHOWN = 6;

export function setupCapturedPrints(workshop: Workshop, openLogDialog: OpenLogDialog): void {
  const cards = [...document.querySelectorAll<HTMLElement>("[data-captured-prints]")];
  for (const card of cards) {
    card.querySelector("[data-clear-captured]")?.addEventListener("click", () => {
      clearCapturedPrints();
      renderCapturedPrints();
    });
  }
  button("notif-try").onclick = captureSample;
  workshop.onRender(renderCapturedPrints);
  on("trelmo-resume", renderCapturedPrints);
  renderCapturedPrints();

  function renderCapturedPrints() {
    const prints = getAllCapturedPrints();
    for (const control of document.querySelectorAll<HTMLElement>("[data-nav=inbox]")) {
      if (prints.length) control.dataset.badge = prints.length > 9 ? "9+" : String(prints.length);
      else delete control.dataset.badge;
    }
    for (const card of cards) {
      card.hidden = prints.length === 0;
      card.querySelector(".captured-list")?.replaceChildren(...prints.slice(0, MOST_SHOWN).map(buildCapturedRow));
    }
  }

  function buildCapturedRow(print: CapturedPrint): HTMLElement {
    const { id, job, brand = "", status = "", hours = 0, grams = 0 } = print;
    const row = make("div", "captured-print");
    const title = make("b", "", job || `Tisk ${brand}`.trim());
    title.translate = !job;
    const about = joined(
      brand,
      labelOf(statusLabels, status) ?? statusLabels.ok,
      Number(hours) > 0 && `${czechNumber(hours)} h`,
      Number(grams) > 0 && `${czechNumber(grams)} g`,
    );
    const log = make("button", "", "✓ Zapsat");
    const dismiss = make("button", "icon quiet", "✕");
    dismiss.ariaLabel = dismiss.title = "Zahodit zachycený tisk";
    log.onclick = () => void openLogDialog({ captured: print, onSaved: () => drop(id) });
    dismiss.onclick = () => drop(id);
    row.append(title, make("small", "", about), log, dismiss);
    return row;
  }

  function drop(id: string) {
    dismissCapturedPrint(id);
    renderCapturedPrints();
  }

  /** Shows what happens to a captured print, without waiting for one. */
  function captureSample() {
    const [brand = ""] = (workshop.selectedPrinter()?.name ?? "").trim().split(/\s+/);
    const print = {
      id: `sim-${Date.now()}`,
      createdAt: Date.now(),
      brand: brand || "Anycubic",
      job: "Testovací výtisk (Kobra)",
      status: "ok",
      hours: 2.2,
      grams: 65,
    };
    addCapturedPrint(print);
    renderCapturedPrints();
    maybeSendWorkshopAlert({
      pref: "notifyCapturedPrint",
      title: `Dokončený tisk · ${print.brand}`,
      body: `${print.job} (${czechNumber(print.hours)} h) — připraven k zapsání.`,
      kind: "captured",
    });
    setNotice("✓ Ukázkový tisk zachycen — najdeš ho nahoře v Tisk → Přehled.", "notifications");
  }
}
