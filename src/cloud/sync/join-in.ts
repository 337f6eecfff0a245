import { type RecordKey, type Records, recordTime } from "../../core/model/shared-records.ts";
import { applyLocal, findRecords } from "../../core/store/account-records.ts";
import { keepLosingVersions } from "../../core/store/shared-projects.ts";
import { readSettingTexts, readSettingTimes, settingRecords } from "../../core/store/shared-settings.ts";
import { joinBothSides, type Meeting, type RecordDispute } from "./both-sides.ts";

/**
 * Joins records that don't come from the server with those on this device, like those of a device that is new to an account.
 * `timeOf` says when they were written. Returns what could not be joined.
 */
export async function joinIn(
  coming: Records,
  timeOf: (key: RecordKey) => number,
  untouched: Records = new Map(),
): Promise<readonly RecordDispute[]> {
  const keys = [...coming.keys()];
  const here = new Map([...(await findRecords(keys)), ...settingRecords(readSettingTexts())]);
  const changed = readSettingTimes();
  // Settings don't say it themselves: those of the account stand.
  const theirs = (key: RecordKey) => changed[key] ?? (recordTime(here.get(key)) || 1);
  return joinHere(keys, { mine: coming, theirs: here, times: { mine: timeOf, theirs }, untouched });
}

/** `theirs` is what lies on this device. Unless `common` says otherwise, nothing is in common. */
export async function joinHere(
  keys: readonly RecordKey[],
  meeting: Pick<Meeting, "mine" | "theirs" | "times" | "untouched">,
  common: Records = new Map(),
): Promise<readonly RecordDispute[]> {
  const { send, unsent, disputes } = joinBothSides(keys, {
    ...meeting,
    baseHashes: new Map(Array.from(common.keys(), (key) => [key, ""])),
    common: new Map(Array.from(common, ([key, record]) => [key, [{ hash: "", record, at: 0 }]])),
    models: new Map(),
  });
  await applyLocal(send);
  await keepLosingVersions([...unsent].map((key) => ({ key, value: meeting.mine.get(key) })));
  return disputes;
}
