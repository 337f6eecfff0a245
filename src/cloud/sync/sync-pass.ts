/**
 * One sync pass, and with it a record's way from an edit on one device to the others:
 * 1. The edit is only stored. A few seconds later `schedule.ts` begins a pass.
 * 2. `look` hashes what is here (mine), and asks the server what has changed there (theirs) since the base.
 * 3. `merge` compares both with the base (`compare.ts`). What one side has changed, the other takes as it is. What both have
 *    changed is joined value by value (`both-sides.ts`), by the rules of its kind (`record-joins.ts`). What gives way there is
 *    a dispute, and the person reads a note about it. The worker writes the rows of the databases, the page the settings.
 * 4. `push` sends what the server lacks. Whatever was edited meanwhile, here or there, is taken in by another attempt.
 * 5. The other devices find the record at their step 2. A new device takes a large account in parts, by steps 2 and 3 in turn.
 *
 * The base says by hashes what both sides had in common last, and lies beside the rows (`sync-base.ts`). The page `settle`s it
 * once it has stored the settings; if it is closed before, the next pass merges them first. Common records are what stands
 * behind the hashes: a join needs them (`common-records.ts`).
 *
 * All of this lies as it is while its person is logged out, put aside if somebody else comes (`set-aside.ts`), and goes on
 * from there when they are back.
 */

import { currencyOn, PROFILE } from "../../core/model/record-joins.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { RecordKey, Records } from "../../core/model/shared-records.ts";
import { readStamps } from "../../core/store/account-records.ts";
import {
  readSettingTexts,
  readSettingTimes,
  type SettingTexts,
  settingRecords,
  writeSettingRecords,
} from "../../core/store/shared-settings.ts";
import { changeState, deviceSecret, getSyncKey, syncState } from "../account/account-store.ts";
import type { Merged, Pushed, SyncWork } from "./sync-work.ts";

export interface SyncHooks {
  /** Saves what is being edited; its failure fails the pass. */
  beforeSync?(): Promise<unknown>;
  /** Records that must not be overwritten now, because somebody works on them. */
  protectedKeys?(): readonly RecordKey[];
  /** The settings as everybody begins with them, by their keys. */
  untouched?: Records;
  /** Says what of both sides has met. */
  tellMerge?(merge: Pick<Merged, "joined" | "disputes">): void;
  /** Shows what has changed on this device. */
  afterApply?(keys: readonly RecordKey[]): Promise<unknown>;
}

export interface PassResult {
  changed: number;
  pushed: boolean;
  sent: number;
  rev: number;
  /** In how many records the edits of both sides have met. */
  joined: number;
}

const ATTEMPTS = 4;

/** Rows may have been written of which nobody was told: a phone can lose its databases in between. */
let isUntold = false;

const currencyIn = (texts: SettingTexts) =>
  currencyOn(settingRecords(new Map([[PROFILE, texts.get(PROFILE) ?? null]]))[0]?.[1]);

/**
 * Brings this device and the server to a common state. Once `signal` is aborted, or another account has been linked,
 * the pass writes nothing more: its records and its base would mix two accounts.
 */
export async function syncOnce(work: SyncWork, hooks: SyncHooks, signal?: AbortSignal): Promise<PassResult> {
  const key = getSyncKey();
  if (!key) throw new Refusal("Zařízení není propojené.");
  function mayGoOn() {
    signal?.throwIfAborted();
    if (getSyncKey() !== key) throw new Refusal("Účet na tomto zařízení se mezitím změnil.");
  }

  const changed = new Set<RecordKey>();
  const joined = new Set<RecordKey>();
  await hooks.beforeSync?.();
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    mayGoOn();
    // A phone may sleep between this look at the server and the end.
    const lastSync = Date.now();
    const settings = readSettingTexts();
    const { untouched = new Map() } = hooks;
    const { isNew = false } = syncState();
    await work.look({ key, secret: deviceSecret(), isNew, settings, times: readSettingTimes(), untouched });

    mayGoOn();
    // Once it is changed, prices that come would be taken for amounts in the new one, and nobody would be told.
    const isSameCurrency = () => currencyIn(readSettingTexts()) === currencyIn(settings);
    if (!isSameCurrency()) continue;
    const held = hooks.protectedKeys?.() ?? [];
    const untold = isUntold ? [...(await readStamps()).keys()].filter((key) => !held.includes(key)) : [];
    isUntold = true;
    const merged = await work.merge(held);
    mayGoOn();
    const taken = isSameCurrency() ? writeSettingRecords(merged.settings, settings) : [];
    const written = [...merged.written, ...taken];
    for (const key of written) changed.add(key);
    // Shown before anything is sent: if the push fails, the screen must not keep what the device no longer holds.
    const show = async () => {
      const keys = [...written, ...untold];
      if (keys.length) await hooks.afterApply?.(keys);
      isUntold = false;
    };
    if (taken.length < merged.settings.length) {
      await show();
      continue;
    }
    for (const { key } of merged.joined) joined.add(key);
    if (merged.joined.length || merged.disputes.length) hooks.tellMerge?.(merged);
    await work.settle();
    await show();

    let pushed: Pushed;
    do {
      mayGoOn();
      pushed = await work.push();
    } while (pushed.more);
    mayGoOn();
    const { accepted, rev, sent } = pushed;
    // Each part of a large account is a step forward.
    if (merged.isPart) attempt = -1;
    if (!accepted) continue;
    const isOver = { lastError: null, reason: undefined, isTold: false, isNew: undefined, isAwaited: undefined };
    changeState({ ...isOver, lastSync, rev });
    return { changed: changed.size, pushed: sent > 0, sent, rev, joined: joined.size };
  }
  throw new Refusal("Druhé zařízení právě zapisuje, zkus to za chvíli.");
}
