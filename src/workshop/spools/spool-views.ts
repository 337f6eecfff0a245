/** The spools as cards and as colour dots, with their quick steps. */

import "./spools.css";
import { spoolSwatch } from "../../core/model/filament-catalog.ts";
import { czechDate, joined } from "../../core/model/phrases.ts";
import {
  LOW_PCT,
  readyToPrint,
  spoolFinish,
  spoolPct,
  spoolQty,
  spoolQuality,
  stockLevel,
  withPctUsed,
  withUse,
} from "../../core/model/stock-rules.ts";
import { finishLabels, qualityLabels } from "../../core/model/workshop-labels.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import { make, ownFilament } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import { setNotice } from "../notices.ts";
import { maybeSendWorkshopAlert } from "../notifications/notifications.ts";
import { recordElement } from "../record-cards.ts";
import type { Workshop } from "../workshop.ts";
import { pctAlert, piecesAlert } from "./spool-alerts.ts";

interface SpoolViewHost {
  workshop: Workshop;
  openDetail(spool: SpoolRecord): void;
  /** Leads to the price of a print from the spool. */
  openPrice(spool: SpoolRecord): void;
}

export function createSpoolViews({ workshop, openDetail, openPrice }: SpoolViewHost) {
  /** One piece more or less on the shelf. */
  async function adjustSpoolQty({ id }: SpoolRecord, delta: number) {
    const now = new Date();
    const use = { by: now.getTime(), at: now.toISOString(), pieces: delta };
    let isReel = false;
    const spool = await workshop.update("spools", id, (stored) => {
      const counted = withUse(stored, use);
      isReel = stored.hasEmptyReel === true && spoolQty(counted) === spoolQty(stored);
      return counted;
    });
    const alert = delta < 0 && !isReel && piecesAlert(spool, workshop.profile);
    if (alert) maybeSendWorkshopAlert(alert);
    setNotice(
      isReel
        ? `${spool.label}: prázdnou cívku už odečetl tisk, ${spoolQty(spool)} ks skladem.`
        : `${spool.label}: ${spoolQty(spool)} ks skladem.`,
    );
  }

  async function lowerSpool({ id }: SpoolRecord, pct: number) {
    const now = new Date();
    const use = { by: now.getTime(), at: now.toISOString() };
    const spool = await workshop.update("spools", id, (stored) => withPctUsed(stored, pct, use));
    const alert = pctAlert(spool);
    if (alert) maybeSendWorkshopAlert(alert);
    setNotice(`${spool.label}: zbývá ${spoolPct(spool)} %.`);
  }

  function buildSpoolCard(spool: SpoolRecord): HTMLElement {
    const qty = spoolQty(spool);
    const pct = spoolPct(spool);
    const quality = spoolQuality(spool);
    const level = stockLevel(qty, workshop.profile);
    const card = spoolElement("article", "spool-card", spool);
    card.classList.toggle("low", pct <= LOW_PCT || level !== "ok");

    const title = ownFilament(make("b", "", spool.label));
    const dried = czechDate(spool.driedAt);
    const about = joined(
      spool.material,
      finishLabels[spoolFinish(spool)],
      spool.brand,
      spool.printTemp,
      dried && `☀ ${dried}`,
    );
    const head = make("div", "spool-head");
    const badge = make("span", `pill ${{ good: "", medium: "warn", bad: "bad" }[quality]}`, qualityLabels[quality]);
    head.append(make("span", "ring"), title, badge, make("small", "", about || "Filament"));

    const state = make("div", "spool-state");
    state.append(make("b", "", `${qty} ks · ${pct} %`), make("span", "", workshop.currency(spool.priceCents || 0)));
    const bar = make("div", "bar");
    bar.style.setProperty("--share", `${pct}%`);

    const actions = make("div", "row-actions");
    actions.append(
      action("−10 %", () => run(() => lowerSpool(spool, 10)), spoolPct(readyToPrint(spool)) === 0),
      action("−1 ks", () => run(() => adjustSpoolQty(spool, -1)), qty === 0),
      action("＋1 ks", () => run(() => adjustSpoolQty(spool, 1))),
      action("Detail", () => choose(spool, openDetail)),
      action("Cena", () => choose(spool, openPrice)),
    );
    card.append(head, state, bar, actions);
    return card;
  }

  /** A round button in the spool's colour, with its pieces. */
  function colorDot(spool: SpoolRecord, pressed: (spool: SpoolRecord) => void): HTMLElement {
    const qty = spoolQty(spool);
    const dot = spoolElement("button", "", spool);
    dot.ariaLabel = `${spool.label}, ${qty} ks`;
    const ring = make("span", "ring");
    ring.append(make("em", "", `${qty} ks`));
    const name = ownFilament(make("span", "", spool.color || spool.label));
    dot.append(ring, name);
    dot.onclick = () => choose(spool, pressed);
    return dot;
  }

  function spoolElement(tag: "article" | "button", className: string, spool: SpoolRecord): HTMLElement {
    const element = recordElement(tag, className, spool);
    element.dataset.level = stockLevel(spoolQty(spool), workshop.profile);
    element.style.setProperty("--swatch", spoolSwatch(spool));
    return element;
  }

  function choose(spool: SpoolRecord, then: (spool: SpoolRecord) => void) {
    workshop.select(spool.id);
    then(spool);
  }

  /** Another selection doesn't draw the stock anew. */
  function showSelected() {
    const id = `[data-id="${workshop.selected()?.id}"]`;
    for (const element of document.querySelectorAll(`:is(.spool-card, .color-dots > button):is(.selected, ${id})`)) {
      element.classList.toggle("selected", element.matches(id));
    }
  }

  return { buildSpoolCard, colorDot, showSelected };
}

function action(text: string, act: () => unknown, disabled = false): HTMLButtonElement {
  const button = make("button", "", text);
  button.disabled = disabled;
  button.onclick = act;
  return button;
}
