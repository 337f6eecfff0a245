import { currencyOn, isPriced, PROFILE } from "../../core/model/record-joins.ts";
import type { BackedUp, RecordKey, Records } from "../../core/model/shared-records.ts";
import { isSame } from "../../core/model/three-way-join.ts";
import { raise } from "../../core/platform/page-events.ts";
import { findRecords, readStamps } from "../../core/store/account-records.ts";
import { readSettingTexts, settingRecords } from "../../core/store/shared-settings.ts";
import type { RecordDispute } from "./both-sides.ts";
import { joinHere, joinIn } from "./join-in.ts";
import { notesAbout } from "./schedule.ts";
import type { SyncHooks } from "./sync-pass.ts";

/** Joins the records of a backup with those here. Where only one can stay it is that of the backup, and the other is named. */
export async function joinBackup(records: BackedUp, hooks: SyncHooks): Promise<void> {
  const restored: RecordKey[] = [];
  async function join(some: Records, joining: Promise<readonly RecordDispute[]>) {
    const disputes = await joining;
    if (disputes.length) raise("zelvorn:merge-notes", notesAbout(disputes));
    restored.push(...some.keys());
  }
  await hooks.beforeSync?.();
  const workshop = new Map<RecordKey, unknown>();
  try {
    for await (const [key, record] of records) {
      if (record === undefined) continue;
      const model = new Map([[key, record]]);
      // All models together may be more than the memory holds. Prices only mean something beside the workshop's card.
      if (/^[pl]:/.test(key)) await join(model, joinIn(model, Date.now));
      else workshop.set(key, record);
    }
    await join(workshop, joinWorkshop(workshop, hooks.untouched));
  } finally {
    await hooks.afterApply?.(restored);
    raise("trelmo-local-change");
  }
}

async function joinWorkshop(backup: Records, untouched: Records = new Map()) {
  const settings = new Map(settingRecords(readSettingTexts()));
  // Without a card the prices are in crowns.
  const card = backup.get(PROFILE) ?? {};
  const own: { currency?: unknown; firstCurrency?: unknown } = settings.get(PROFILE) ?? {};
  const isForeign = backup.has(PROFILE) && currencyOn(card) !== currencyOn(own);
  // In the backup's currency the prices that it doesn't know mean nothing.
  const priced = isForeign ? [...(await readStamps()).keys(), ...settings.keys()].filter(isPriced) : [];
  const keys = [...new Set([...backup.keys(), ...priced])];
  const here = new Map([...(await findRecords(keys)), ...settings, [PROFILE, own] as const]);

  // Only what nobody has entered here counts as common. So the backup stands, also where it is as everybody begins.
  const common = new Map<RecordKey, object>(
    Array.from(untouched, ([key, usual]) => [key, membersInBoth(here.get(key), usual)]),
  );
  // The side that has another currency than the common card has chosen it: the backup, if it has a card.
  const { currency, firstCurrency } = own;
  const chosen = backup.has(PROFILE) ? { currency, ...(isForeign && { firstCurrency }) } : { currency: undefined };
  common.set(PROFILE, { ...common.get(PROFILE), ...chosen });
  const times = { mine: Date.now, theirs: () => 0 };
  return joinHere(keys, { mine: new Map([...backup, [PROFILE, card]]), theirs: here, times, untouched }, common);
}

const membersInBoth = (one: unknown, other: unknown) =>
  Object.fromEntries(
    Object.entries(one ?? {}).filter(([name, value]) => isSame(value, (other as Record<string, unknown>)[name])),
  );
