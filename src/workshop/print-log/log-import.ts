/** Fills the log's form from a slicer's file, or from a photo of what the printer shows. */
import { czechNumber } from "../../core/model/numbers.ts";
import { joined } from "../../core/model/phrases.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { filePicker } from "../../core/platform/controls.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { loadedOnce } from "../../core/platform/loaded-once.ts";
import type { ReadSlicerFile } from "../../printing/printing-interface.ts";
import type { PrintSummary } from "../inbox/recognition/print-summary.ts";

const reader = loadedOnce(() => import("../inbox/reading/print-log-file.ts"));

/** Printing's reader of sliced files is handed in; `fill` puts what was read into the form, and returns the share of the spool that stands there then. */
export function setupLogImport(readSlicerFile: ReadSlicerFile, fill: (print: PrintSummary) => number): void {
  filePicker("log-import", "log-import-file", (file) => void read(file));

  async function read(file: File) {
    button("log-import").disabled = true;
    showImportStatus("Načítám údaje o tisku…");
    try {
      const { extractPrintLogFile } = await reader();
      const print = await extractPrintLogFile(file, readSlicerFile, showImportStatus);
      const pct = fill(print);
      const { job, grams, hours } = print;
      const found = joined(
        job,
        grams > 0 && `${czechNumber(grams)} g (${pct} %)`,
        hours > 0 && `${czechNumber(hours)} h`,
      );
      showImportStatus(
        found
          ? `✓ Načteno: ${found}`
          : "Ze souboru se nepodařilo vyčíst čas ani spotřebu. Zkontroluj nebo doplň ručně.",
      );
    } catch (error) {
      showImportStatus(sentenceOf(error, "Soubor se nepodařilo přečíst."));
    } finally {
      button("log-import").disabled = false;
    }
  }
}

export function showImportStatus(status: string): void {
  byId("log-import-status").textContent = status;
}
