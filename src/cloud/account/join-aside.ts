import { isPriced } from "../../core/model/record-joins.ts";
import { type Records, recordTime } from "../../core/model/shared-records.ts";
import { findRecords, readStamps, writeRecords } from "../../core/store/account-records.ts";
import { findAside } from "../../core/store/set-aside.ts";
import { keepLosingVersions } from "../../core/store/shared-projects.ts";
import {
  readSettingTexts,
  readSettingTimes,
  settingRecords,
  writeSettingRecords,
} from "../../core/store/shared-settings.ts";
import { joinBothSides, type RecordDispute } from "../sync/both-sides.ts";

/**
 * Joins the records that were put away for `owner` with those on this device, like those of a device that is new to an account.
 * What only the owner has, and what needs no look, is left to `bringAlong`. Returns what could not be joined.
 */
export async function joinAside(owner: string, untouched: Records): Promise<readonly RecordDispute[]> {
  const here = await readStamps();
  const mine = await findAside(owner, (key) => here.has(key) || isPriced(key) || key.startsWith("x:"));
  const keys = [...mine.keys()];
  const theirs = new Map([...(await findRecords(keys)), ...settingRecords(readSettingTexts())]);
  const changed = readSettingTimes();
  const { send, unsent, disputes } = joinBothSides(keys, {
    mine,
    theirs,
    times: {
      mine: (key) => recordTime(mine.get(key)),
      // Settings don't say it themselves: those of the account stand.
      theirs: (key) => changed[key] ?? (recordTime(theirs.get(key)) || 1),
    },
    // Nothing is in common.
    baseHashes: new Map(),
    common: new Map(),
    models: new Map(),
    untouched,
  });
  await writeRecords(send);
  writeSettingRecords(send);
  await keepLosingVersions([...unsent].map((key) => ({ key, value: mine.get(key) })));
  return disputes;
}
