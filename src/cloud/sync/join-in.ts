import { currencyOn, isPriced, PROFILE } from "../../core/model/record-joins.ts";
import { type RecordKey, type Records, recordTime } from "../../core/model/shared-records.ts";
import { applyLocal, findRecords, readStamps } from "../../core/store/account-records.ts";
import { keepLosingVersions } from "../../core/store/shared-projects.ts";
import { readSettingTexts, readSettingTimes, settingRecords } from "../../core/store/shared-settings.ts";
import { joinBothSides, type RecordDispute } from "./both-sides.ts";

/**
 * Joins records that don't come from the server with those on this device, like those of a device that is new to an account.
 * `timeOf` says when they were written. Returns what could not be joined.
 */
export async function joinIn(
  coming: Records,
  timeOf: (key: RecordKey) => number,
  untouched: Records = new Map(),
  isBackup = false,
): Promise<readonly RecordDispute[]> {
  const settings = new Map(settingRecords(readSettingTexts()));
  const card = isBackup && coming.get(PROFILE);
  // In the currency of a backup the prices that it doesn't know mean nothing.
  const isForeign = card && currencyOn(card) !== currencyOn(settings.get(PROFILE));
  const priced = isForeign ? [...(await readStamps()).keys(), ...settings.keys()].filter(isPriced) : [];
  const keys = [...new Set([...coming.keys(), ...priced])];
  const here = new Map([...(await findRecords(keys)), ...settings]);
  const changed = readSettingTimes();
  const { send, unsent, disputes } = joinBothSides(keys, {
    mine: coming,
    theirs: here,
    times: {
      mine: timeOf,
      // Settings don't say it themselves: those of the account stand.
      theirs: (key) => changed[key] ?? (recordTime(here.get(key)) || 1),
    },
    // Nothing is in common.
    baseHashes: new Map(),
    common: new Map(),
    models: new Map(),
    untouched,
    isBackup,
  });
  await applyLocal(send);
  await keepLosingVersions([...unsent].map((key) => ({ key, value: coming.get(key) })));
  return disputes;
}
