import { Refusal } from "../../core/model/refusal.ts";
import { toast } from "../../core/platform/toast.ts";
import { showUnderWay } from "../../core/platform/under-way.ts";
import { unlessAborted } from "../../core/platform/waiting.ts";
import { extractInvoiceFileText, type OnProgress } from "./reading/document-text.ts";

/** The text of a document. What reads pictures may be long on its way, and the person can type the text instead. */
export async function readStoppably(file: File, say: OnProgress = () => {}): Promise<string> {
  const stopping = new AbortController();
  const { signal } = stopping;
  const shown = showUnderWay("Čtu dokument…", () => stopping.abort(new Refusal("Čtení je zastavené.")));
  const whileWanted = (tell: OnProgress) => (text: string) => {
    if (!signal.aborted) tell(text);
  };
  const reading = extractInvoiceFileText(file, whileWanted(say), whileWanted(toast));
  try {
    return await unlessAborted(reading, signal);
  } finally {
    shown.end();
  }
}
