import type { RecordKey } from "../src/core/model/shared-records.ts";
import { findRecords, readStamps } from "../src/core/store/account-records.ts";
import { readSettingTexts, settingRecords } from "../src/core/store/shared-settings.ts";

export type LocalRecordSet = Record<RecordKey, unknown>;

/** Everything that the devices of an account share, at once; a real device may hold more than its memory. */
export const collectLocal = async (): Promise<LocalRecordSet> =>
  Object.fromEntries([...(await findRecords([...(await readStamps()).keys()])), ...settingRecords(readSettingTexts())]);
