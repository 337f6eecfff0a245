/** Everything that the devices of an account share: the databases' records and the settings. */
import type { RecordChange } from "../model/shared-records.ts";
import { writeRecords } from "./shared-records.ts";
import { writeSettingRecords } from "./shared-settings.ts";

export async function applyLocal(changes: readonly RecordChange[]): Promise<void> {
  await writeRecords(changes);
  writeSettingRecords(changes);
}
