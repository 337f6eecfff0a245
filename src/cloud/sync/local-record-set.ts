/** Everything that sync carries, as one plain record: the content of a full backup. */
import { readRecords, writeRecords } from "./local-records.ts";
import type { RecordChange, RecordKey } from "./merge.ts";
import { readSettingTexts, settingRecords, writeSettingRecords } from "./synced-settings.ts";

export type LocalRecordSet = Record<RecordKey, unknown>;

export const collectLocal = async (): Promise<LocalRecordSet> =>
  Object.fromEntries([...(await readRecords()), ...settingRecords(readSettingTexts())]);

export async function applyLocal(changes: readonly RecordChange[]): Promise<void> {
  await writeRecords(changes);
  writeSettingRecords(changes);
}
