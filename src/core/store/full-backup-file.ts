/** The file that the desktop companion stores, and that the inbox takes back. */
import { findRecords, readStamps } from "./account-records.ts";
import { type SettingTexts, settingRecords } from "./shared-settings.ts";

/** Written record by record: together they may be more than the memory holds. */
export async function fullBackup(settings: SettingTexts): Promise<Blob> {
  const head = { format: "trelmo-full-backup", version: 1, savedAt: new Date().toISOString() };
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
