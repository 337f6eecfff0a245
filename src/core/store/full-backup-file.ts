/** The file that the desktop companion stores, and that the inbox takes back. */

import { FULL_BACKUP } from "../model/backup-head.ts";
import type { RecordKey } from "../model/shared-records.ts";
import { findRecords, readStamps } from "./account-records.ts";
import { type SettingTexts, settingRecords } from "./shared-settings.ts";

/** Written record by record: together they may be more than the memory holds. */
export async function fullBackup(settings: SettingTexts): Promise<Blob> {
  const head = { format: FULL_BACKUP, version: 1, savedAt: new Date().toISOString() };
  const parts: BlobPart[] = [`${JSON.stringify(head).slice(0, -1)},"records":{`];
  let comma = "";
  const add = (key: string, value: unknown) => {
    if (value === undefined) return;
    parts.push(new Blob([`${comma}${JSON.stringify(key)}:${JSON.stringify(value)}`]));
    comma = ",";
  };
  for (const key of (await readStamps()).keys()) {
    for (const [, value] of await findRecords([key])) add(key, value);
  }
  for (const [key, value] of settingRecords(settings)) add(key, value);
  return new Blob([...parts, "}}"], { type: "application/json" });
}

const [QUOTE, COMMA, BACKSLASH] = [0x22, 0x2c, 0x5c];
const OPENING: readonly number[] = [0x5b, 0x7b];
const CLOSING: readonly number[] = [0x5d, 0x7d];

/** Read record by record, too: a text can't be as long as the file may be. */
export async function* recordsIn(file: Blob): AsyncGenerator<[RecordKey, unknown]> {
  const reader = file.stream().getReader();
  let [at, start, depth] = [0, 0, 0];
  let [isText, isEscaped] = [false, false];
  for (let { value: bytes } = await reader.read(); bytes; { value: bytes } = await reader.read()) {
    for (const byte of bytes) {
      at++;
      if (isEscaped) isEscaped = false;
      else if (isText) {
        isEscaped = byte === BACKSLASH;
        isText = byte !== QUOTE;
      } else if (byte === QUOTE) isText = true;
      else if (OPENING.includes(byte)) {
        if (++depth === 2) start = at;
      } else if (byte === COMMA || CLOSING.includes(byte)) {
        if (depth === 2) {
          yield* Object.entries(JSON.parse(`{${await file.slice(start, at - 1).text()}}`));
          start = at;
        }
        if (byte !== COMMA) depth--;
      }
    }
  }
  if (depth !== 0) throw new SyntaxError("The backup breaks off.");
}
