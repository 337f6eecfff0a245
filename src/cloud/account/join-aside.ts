import { isPriced } from "../../core/model/record-joins.ts";
import { type Records, recordTime } from "../../core/model/shared-records.ts";
import { readStamps } from "../../core/store/account-records.ts";
import { findAside } from "../../core/store/set-aside.ts";
import type { RecordDispute } from "../sync/both-sides.ts";
import { joinIn } from "../sync/join-in.ts";

/**
 * Joins the records that were put away for `owner` with those on this device. What only the owner has, and what needs no look,
 * is left to `bringAlong`. Returns what could not be joined.
 */
export async function joinAside(owner: string, untouched: Records): Promise<readonly RecordDispute[]> {
  const here = await readStamps();
  const mine = await findAside(owner, (key) => here.has(key) || isPriced(key) || key.startsWith("x:"));
  return joinIn(mine, (key) => recordTime(mine.get(key)), untouched);
}
