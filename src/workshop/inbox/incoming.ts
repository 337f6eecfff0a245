/** Finds out what a file that came into the workshop is: by its name first, then by its content. */

import { backupHead, FULL_BACKUP, WORKSHOP_BACKUP } from "../../core/model/backup-head.ts";
import { parseProject } from "../../core/model/project-document.ts";
import { PROFILE } from "../../core/model/record-joins.ts";
import type { RecordKey, Records } from "../../core/model/shared-records.ts";
import type { ProjectDocument } from "../../core/model/types.ts";
import { MODEL_FILE, readProjectFile } from "../../core/platform/files.ts";
import type { ReadSlicerFile } from "../../printing/printing-interface.ts";
import { checkedRecords } from "../backup/sound-records.ts";
import { readWorkshopBackup } from "../backup/workshop-backup.ts";
import type { OnProgress } from "./reading/document-text.ts";
import { extractPrintLogFile } from "./reading/print-log-file.ts";
import type { IncomingClassification } from "./recognition/incoming-text.ts";
import { GCODE_FILE, type PrintSummary } from "./recognition/print-summary.ts";

/** How a text can be understood; the person may switch among them. */
export type TextMode = "invoice" | "spool-label" | "print-result";

export type Incoming =
  | { readonly mode: "stl"; readonly file: File }
  | ({ readonly mode: "full-backup"; readonly file: File; readonly savedAt?: string | undefined } & Found)
  | { readonly mode: "workshop-backup"; readonly fileName: string; readonly records: Records }
  | { readonly mode: "project-backup"; readonly project: { readonly name: string; readonly document: ProjectDocument } }
  | { readonly mode: "gcode"; readonly fileName: string; readonly print: PrintSummary }
  | { readonly mode: TextMode; readonly text: IncomingClassification };

interface Found {
  readonly keys: readonly RecordKey[];
  /** How many of them cannot be restored. */
  readonly damaged: number;
  /** The workshop's card, if there is one. */
  readonly card: unknown;
}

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
  const { format, savedAt } = await backupHead(file);
  if (format === FULL_BACKUP) return { mode: "full-backup", file, savedAt, ...(await lookThrough(file)) };
  if (format !== WORKSHOP_BACKUP) return { mode: "project-backup", project: await readProjectFile(file, parseProject) };
  return { mode: "workshop-backup", fileName: file.name, records: readWorkshopBackup(JSON.parse(await file.text())) };
}

async function lookThrough(file: File): Promise<Found> {
  const keys: RecordKey[] = [];
  let damaged = 0;
  let card: unknown;
  for await (const [key, record] of checkedRecords(file)) {
    keys.push(key);
    if (record === undefined) damaged++;
    if (key === PROFILE) card = record;
  }
  return { keys, damaged, card };
}
