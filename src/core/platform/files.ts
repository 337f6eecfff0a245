/** Every file that the app gives to the person, and every project file that it reads. */
import { MAX_PROJECT_BYTES } from "../model/limits.ts";
import { Refusal } from "../model/refusal.ts";
import { type FileNote, sendNatively } from "./native-files.ts";
import { nativeHost } from "./native-host.ts";
import { raise } from "./page-events.ts";

/** The models that the import dialog reads, by their names; the `accept` of file fields says so, too. */
export const MODEL_FILE = /\.(stl|step|stp)$/i;

export type FileContent = string | Uint8Array<ArrayBuffer> | Blob;

/** Where the Android app serves its own files. Only there does it take files from the page. */
const NATIVE_ORIGIN = "https://appassets.androidplatform.net";
const RELEASE_MS = 60_000;

/** As soon as a field names any kind of file, an iPhone lets nobody choose those that it doesn't know, such as .stl or .gcode. */
export function offerAllFiles(): void {
  // Only there do fingers call out a menu. An iPad says that it is a Mac.
  if (!CSS.supports("-webkit-touch-callout", "none")) return;
  for (const field of document.querySelectorAll("input[accept*='.']")) field.removeAttribute("accept");
}

/**
 * Saves a file. False in the Android app, which asks for the place first, and shows on the page how it went. Until then it covers
 * the page: what a person should know of the file comes as its `note`.
 */
export function download(content: FileContent, name: string, type: string, note?: FileNote): boolean {
  const host = fileHost();
  if (host) void sendNatively(host, { way: "save", content: new Blob([content]), name, type, note });
  else saveInBrowser(content, name, type);
  return !host;
}

/** Hands a file to another app, or saves it where that isn't possible; undefined when the person changed their mind. */
export async function share(
  content: FileContent,
  name: string,
  type = "application/octet-stream",
): Promise<"shared" | "saved" | undefined> {
  const host = fileHost();
  if (host?.beginShare) {
    void sendNatively(host, { way: "share", content: new Blob([content]), name, type });
    return "shared";
  }
  const data = { files: [new File([content], name, { type })], title: name };
  try {
    if (navigator.canShare?.(data)) {
      await navigator.share(data);
      raise("zelvorn:work-done");
      return "shared";
    }
  } catch (error) {
    if (error instanceof DOMException && error.name === "AbortError") return undefined;
  }
  saveInBrowser(content, name, type);
  return "saved";
}

/** What a .txt file holds: without the mark of UTF-8 iPhones and Safari take it for Latin letters, and spoil the Czech ones. */
export const plainText = (text: string): string => `\ufeff${text}`;

/** The name of a project or a part as the beginning of a file name. */
export const filename = (name: string, longest = 90, unnamed = "projekt"): string =>
  name.replace(/[^\p{L}\p{Nd}_-]+/gu, "-").slice(0, longest) || unnamed;

/** What `parse` makes of a project file's text; a file that is too large isn't even read. */
export async function readProjectFile<Project>(file: File, parse: (text: string) => Project): Promise<Project> {
  if (file.size > MAX_PROJECT_BYTES) throw new Refusal("Projekt je příliš velký (nejvýše 32 MB).");
  return parse(await file.text());
}

const fileHost = () => (location.origin === NATIVE_ORIGIN ? nativeHost() : undefined);

function saveInBrowser(content: FileContent, name: string, type: string) {
  const link = document.createElement("a");
  link.href = URL.createObjectURL(new Blob([content], { type }));
  link.download = name;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(link.href), RELEASE_MS);
  raise("zelvorn:work-done");
}
