/** Finds out what a file that came into the workshop is: by its name first, then by its content. */
import { type Fields, isRecord } from "../../core/model/checks.ts";
import { parseProject } from "../../core/model/project-document.ts";
import type { ProjectDocument } from "../../core/model/types.ts";
import { MODEL_FILE, readProjectFile } from "../../core/platform/files.ts";
import type { ReadSlicerFile } from "../../printing/printing-interface.ts";
import { isWorkshopBackup } from "../backup/workshop-backup.ts";
import type { OnProgress } from "./reading/document-text.ts";
import { extractPrintLogFile } from "./reading/print-log-file.ts";
import type { IncomingClassification } from "./recognition/incoming-text.ts";
import { GCODE_FILE, type PrintSummary } from "./recognition/print-summary.ts";

/** How a text can be understood; the person may switch among them. */
export type TextMode = "invoice" | "spool-label" | "print-result";

export type Incoming =
  | { readonly mode: "stl"; readonly file: File }
  | { readonly mode: "full-backup"; readonly fileName: string; readonly savedAt: unknown; readonly records: Fields }
  | { readonly mode: "workshop-backup"; readonly fileName: string; readonly backup: Fields }
  | { readonly mode: "project-backup"; readonly project: { readonly name: string; readonly document: ProjectDocument } }
  | { readonly mode: "gcode"; readonly fileName: string; readonly print: PrintSummary }
  | { readonly mode: TextMode; readonly text: IncomingClassification };

/** Undefined when the file is none that is known by its name: then its text tells. */
export async function knownByName(
  file: File,
  readSlicerFile: ReadSlicerFile,
  onProgress: OnProgress,
): Promise<Incoming | undefined> {
  const { name } = file;
  if (MODEL_FILE.test(name)) return { mode: "stl", file };
  if (/\.json$/i.test(name)) return backupIn(file);
  if (GCODE_FILE.test(name))
    return { mode: "gcode", fileName: name, print: await extractPrintLogFile(file, readSlicerFile, onProgress) };
  return undefined;
}

async function backupIn(file: File): Promise<Incoming> {
  const content: unknown = JSON.parse(await file.text());
  if (isWorkshopBackup(content)) return { mode: "workshop-backup", fileName: file.name, backup: content };
  if (isRecord(content) && content.format === "trelmo-full-backup" && isRecord(content.records)) {
    const { savedAt, records } = content;
    return { mode: "full-backup", fileName: file.name, savedAt, records };
  }
  return { mode: "project-backup", project: await readProjectFile(file, parseProject) };
}
