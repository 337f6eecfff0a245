/** Files on their way into the Android app, which shows its own save picker or share sheet: one at a time, in slices. */
import { encodeBase64 } from "../model/base64.ts";
import { Refusal, sentenceOf } from "../model/refusal.ts";
import { createMessageLine } from "./message-line.ts";
import type { NativeHost } from "./native-host.ts";
import { on, raise } from "./page-events.ts";
import { toast } from "./toast.ts";

declare module "./page-events.ts" {
  interface PageEvents {
    /** The Android app has ended a transfer: saved, shared or cancelled. */
    "trelmo-download": { ok?: boolean; shared?: boolean; name?: string; error?: string };
  }
}

const MOST_BYTES = 64_000_000;
const SLICE_BYTES = 65_536;

const report = createMessageLine("android-export-status", 6000);

let isActive = false;
/** The app may end a transfer while its slices are still being written; a later one has another number. */
let current = 0;
let noteOnCurrent: FileNote | undefined;

export function followNativeTransfers(): void {
  on("trelmo-download", ({ ok, shared, name, error }) => {
    isActive = false;
    current++;
    if (!ok) return report(error || "Ukládání bylo zrušeno.");
    report(shared ? `Připraveno ke sdílení: ${name}` : `Uloženo: ${name}`);
    raise("zelvorn:work-done");
    const note = noteOnCurrent?.();
    if (note) toast(note);
  });
}

/** What a person should know of a file, if there is anything, once it is saved. */
export type FileNote = () => string | undefined;

interface NativeTransfer {
  way: "save" | "share";
  content: Blob;
  name: string;
  type: string;
  note?: FileNote | undefined;
}

/** Never fails: how it went is shown on the page. */
export async function sendNatively(host: NativeHost, file: NativeTransfer): Promise<void> {
  const { way, content, name, type, note } = file;
  if (isActive) return report("Nejprve dokonči předchozí export souboru.");
  isActive = true;
  noteOnCurrent = note;
  const number = ++current;
  let isOpen = false;
  report(way === "share" ? "Připravuji soubor ke sdílení…" : "Připravuji soubor pro uložení…");
  try {
    if (content.size > MOST_BYTES) throw new Refusal("Soubor je příliš velký pro nativní export (64 MB).");
    isOpen = (way === "share" ? host.beginShare?.(name, type) : host.beginDownload(name, type)) === true;
    if (!isOpen) throw new Refusal("Jiný soubor právě čeká na export.");
    for (let from = 0; from < content.size; from += SLICE_BYTES) {
      const slice = await content.slice(from, from + SLICE_BYTES).arrayBuffer();
      if (number !== current) return;
      host.writeDownloadChunk(encodeBase64(new Uint8Array(slice)));
    }
    host.finishDownload();
    if (way === "save") report("Vyber místo pro uložení souboru.");
  } catch (error) {
    if (number !== current) return;
    isActive = false;
    noteOnCurrent = undefined;
    if (isOpen) cancel(host);
    report(sentenceOf(error, "Soubor se nepodařilo připravit."));
  }
}

function cancel(host: NativeHost) {
  try {
    host.cancelDownload();
  } catch {
    // The app has dropped the transfer already.
  }
}
