/** Reads what a file says of a print that is to be logged: G-code, a screenshot, or any other document. */

import { rounded } from "../../../core/model/numbers.ts";
import type { ReadSlicerFile } from "../../../printing/printing-interface.ts";
import { GCODE_FILE, type PrintSummary, parsePrintSummaryText } from "../recognition/print-summary.ts";
import { readStoppably } from "../stoppable-reading.ts";
import type { OnProgress } from "./document-text.ts";

/** Slicers write their figures at the beginning or at the end. */
const LONGEST_END = 131_072;
/** Pictures in the comments would be read like words. */
const PICTURE_LINE = /^; ?[\w+/=]{60,}\r?$/gm;

export async function extractPrintLogFile(
  file: File,
  readSlicerFile: ReadSlicerFile,
  onProgress?: OnProgress,
): Promise<PrintSummary> {
  if (!GCODE_FILE.test(file.name)) {
    return parsePrintSummaryText(await readStoppably(file, onProgress), file.name);
  }
  onProgress?.("Čtu údaje z G-code…");
  const text = await endsOf(file);
  const print = parsePrintSummaryText(text.replace(PICTURE_LINE, ""), file.name);
  // What the slicer's own comments say is surer than what looks like a time or a weight.
  const { seconds, filaments } = await readSlicerFile(file).catch(() => ({ seconds: undefined, filaments: [] }));
  const grams = filaments.reduce((sum, filament) => sum + filament.grams, 0);
  return {
    ...print,
    hours: seconds ? rounded(seconds / 3600, 1) : print.hours,
    grams: rounded(grams, 1) || print.grams,
  };
}

async function endsOf(file: File): Promise<string> {
  if (file.size <= 2 * LONGEST_END) return file.text();
  return `${await file.slice(0, LONGEST_END).text()}\n${await file.slice(-LONGEST_END).text()}`;
}
