/** Everything that the devices of an account share, as one plain record: the content of a full backup. */
import type { RecordChange, RecordKey } from "../model/shared-records.ts";
import { readRecords, writeRecords } from "./shared-records.ts";
import { readSettingTexts, settingRecords, writeSettingRecords } from "./shared-settings.ts";

export type LocalRecordSet = Record<RecordKey, unknown>;

export const collectLocal = async (): Promise<LocalRecordSet> =>
  Object.fromEntries([...(await readRecords()), ...settingRecords(readSettingTexts())]);

export async function applyLocal(changes: readonly RecordChange[]): Promise<void> {
  await writeRecords(changes);
  writeSettingRecords(changes);
}
