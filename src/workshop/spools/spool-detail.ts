/** Everything about one line of the stock: what is left, dryings, calibration. */

import { spoolSwatch } from "../../core/model/filament-catalog.ts";
import { czechDate, joined } from "../../core/model/phrases.ts";
import {
  calcStats,
  knownFinish,
  knownQuality,
  spoolFinish,
  spoolPct,
  spoolQty,
  spoolQuality,
  stockLevel,
  withPct,
  withPieces,
} from "../../core/model/stock-rules.ts";
import { finishLabels, qualityLabels } from "../../core/model/workshop-labels.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import { choice, fieldsOf, pctSlider } from "../../core/platform/controls.ts";
import { confirmDialog, openDialog, TO_BE_CONTINUED } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, make, ownFilament } from "../../core/platform/elements.ts";
import { filamentInLanguage } from "../../core/platform/i18n.ts";
import { run } from "../../core/platform/work-queue.ts";
import { setNotice } from "../notices.ts";
import type { Workshop } from "../workshop.ts";

const MOST_DRYINGS = 10;
const SHOWN_DRYINGS = 5;

interface SpoolDetailHost {
  workshop: Workshop;
  openLog(spoolId: number): void;
}

/** Returns the function that opens the dialog for a spool. */
export function setupSpoolDetail({ workshop, openLog }: SpoolDetailHost): (spool: SpoolRecord) => void {
  const fields = fieldsOf("spool-detail-form");
  const pct = pctSlider("detail-pct", (left) => {
    byId("detail-left").textContent = `${left} %`;
  });
  const finish = choice("detail-finish", undefined, finishLabels);
  const quality = choice("detail-quality", undefined, qualityLabels);
  const box = dialog("spool-detail-dialog");
  let shown: SpoolRecord | undefined;
  /** What the form makes of the spool while nobody touches it. */
  let untouched: SpoolRecord;

  function open(spool: SpoolRecord) {
    shown = spool;
    showHead(spool);
    showDryings(spool);
    pct.value = spoolPct(spool);
    finish.value = spoolFinish(spool);
    quality.value = spoolQuality(spool);
    fields.fill({ qty: spoolQty(spool), printTemp: spool.printTemp, note: spool.note });
    const { nozzle, bed, flow, pa, retract } = spool.calibration ?? {};
    fields.fill({ nozzle, bed, flow, pa, retract });
    untouched = edited(spool);
    box.dataset.about = String(spool.id);
    openDialog(box);
  }

  function showHead(spool: SpoolRecord) {
    const swatch = byId("detail-swatch");
    swatch.style.setProperty("--swatch", spoolSwatch(spool));
    swatch.dataset.level = stockLevel(spoolQty(spool), workshop.profile);
    const { rate } = calcStats(workshop.prints.filter(({ spoolId }) => spoolId === spool.id));
    const texts = {
      "detail-title": spool.label,
      "detail-subtitle":
        joined(spool.material, finishLabels[spoolFinish(spool)], spool.brand, spool.color, spool.printTemp) || "Cívka",
      "detail-pieces": `${spoolQty(spool)} ks`,
      "detail-success": rate === null ? "—" : `${rate} %`,
    };
    for (const [id, text] of Object.entries(texts)) byId(id).textContent = text;
    ownFilament(byId("detail-title"));
  }

  function showDryings({ driedAt, dryLog = [] }: SpoolRecord) {
    const last = czechDate(driedAt);
    byId("detail-dried").textContent = last ? `Naposledy usušeno: ${last}` : "Zatím bez záznamu sušení.";
    const chips = dryLog.slice(0, SHOWN_DRYINGS).map(({ at }) => make("span", "pill", czechDate(at)));
    byId("detail-dry-log").replaceChildren(...chips);
  }

  function edited(spool: SpoolRecord): SpoolRecord {
    const qty = fields.number("qty");
    // Spools that come or go count as they do by the buttons.
    const counted = qty === spoolQty(spool) ? spool : withPieces(spool, Math.round(qty) - spoolQty(spool));
    return {
      // Untouched, it must not round what the scales have said.
      ...(pct.value === spoolPct(spool) ? counted : withPct(counted, pct.value - spoolPct(counted))),
      quality: knownQuality(quality.value),
      finish: knownFinish(finish.value),
      printTemp: fields.text("printTemp"),
      calibration: {
        nozzle: fields.optional("nozzle"),
        bed: fields.optional("bed"),
        flow: fields.optional("flow"),
        pa: fields.optional("pa"),
        retract: fields.optional("retract"),
      },
      note: fields.text("note"),
    };
  }

  /** Does something with the shown spool in its turn; a failure becomes a toast and leaves the dialog open. */
  const act = (task: (spool: SpoolRecord) => unknown) => void run(() => shown && task(shown));

  fields.onSubmit(() =>
    act(async (spool) => {
      await workshop.save("spools", untouched, edited(spool));
      box.close();
      setNotice("Cívka aktualizována.");
    }),
  );
  button("detail-dry").onclick = () =>
    act(async ({ id }) => {
      const at = new Date().toISOString();
      const dried = await workshop.update("spools", id, (spool) => {
        return { ...spool, driedAt: at, dryLog: [{ at }, ...(spool.dryLog ?? [])].slice(0, MOST_DRYINGS) };
      });
      showDryings(dried);
      setNotice("Sušení špulky zapsáno.");
    });
  button("detail-log-print").onclick = () => {
    box.close(TO_BE_CONTINUED);
    if (shown) openLog(shown.id);
  };
  button("detail-remove").onclick = () => {
    if (!shown) return;
    const { id, label } = shown;
    box.close(TO_BE_CONTINUED);
    const remove = async () => {
      await workshop.change(["spools"], ({ spools }) => spools.delete(id));
      setNotice("Cívka odebrána ze skladu.");
    };
    const question = `Odebrat „${filamentInLanguage(label)}“?`;
    confirmDialog(question, "Cívka bude odstraněna ze skladu.", remove, "Odebrat cívku");
  };
  return open;
}
