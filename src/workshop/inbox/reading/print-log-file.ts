/** Reads what a file says of a print that is to be logged: G-code, a screenshot, or any other document. */

import { GCODE_FILE, type PrintSummary, parsePrintSummaryText } from "../recognition/print-summary.ts";
import { extractInvoiceFileText, type OnProgress } from "./document-text.ts";

/** Slicers write their figures at the beginning or at the end. */
const LONGEST_END = 131_072;
/** Pictures in the comments would be read like words. */
const PICTURE_LINE = /^; ?[\w+/=]{60,}\r?$/gm;

export async function extractPrintLogFile(file: File, onProgress?: OnProgress): Promise<PrintSummary> {
  if (!GCODE_FILE.test(file.name)) {
    return parsePrintSummaryText(await extractInvoiceFileText(file, onProgress), file.name);
  }
  onProgress?.("Čtu údaje z G-code…");
  const text = await endsOf(file);
  return parsePrintSummaryText(text.replace(PICTURE_LINE, ""), file.name);
}

async function endsOf(file: File): Promise<string> {
  if (file.size <= 2 * LONGEST_END) return file.text();
  return `${await file.slice(0, LONGEST_END).text()}\n${await file.slice(-LONGEST_END).text()}`;
}
