/** One sync pass as the page sees it: who may go on, what is being edited, and what has to be shown anew. */

import { Refusal } from "../../core/model/refusal.ts";
import type { RecordKey, Records } from "../../core/model/shared-records.ts";
import { readSettingTexts, readSettingTimes, writeSettingRecords } from "../../core/store/shared-settings.ts";
import { changeState, getSyncKey, readBase, syncState, writeBase } from "../account/account-store.ts";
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
  /** The same once these records belong to another person. */
  ownerChanged?(keys: readonly RecordKey[]): Promise<unknown>;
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
const NO_ROOM =
  "Prohlížeč nemá místo na údaje o synchronizaci, změny proto zůstávají jen tady. Uvolni místo v úložišti prohlížeče.";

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

  const joined = new Set<RecordKey>();
  await hooks.beforeSync?.();
  for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
    mayGoOn();
    const settings = readSettingTexts();
    const { untouched = new Map() } = hooks;
    const { isBack = false } = syncState();
    await work.look({ key, base: readBase(), isBack, settings, times: readSettingTimes(), untouched });

    mayGoOn();
    const merged = await work.merge(hooks.protectedKeys?.() ?? []);
    mayGoOn();
    const taken = writeSettingRecords(merged.settings, settings);
    const hasAll = taken.length === merged.settings.length;
    const isRemembered = writeBase(hasAll ? merged.base : merged.baseWithoutSettings);
    if (isBack) changeState({ isBack: !isRemembered });
    const written = [...merged.written, ...taken];
    for (const { key } of merged.joined) joined.add(key);
    if (merged.joined.length || merged.disputes.length) hooks.tellMerge?.(merged);
    // Shown before anything is sent: if the push fails, the screen must not keep what the device no longer holds.
    if (written.length) await hooks.afterApply?.(written);
    const editedMeanwhile = written.length < merged.changes;
    if (editedMeanwhile) continue;
    // Sent and forgotten, a record would later pass for another device's, and come back after its deletion.
    if (!isRemembered) throw new Refusal(NO_ROOM, { reason: "stands-still" });

    let pushed: Pushed;
    do {
      mayGoOn();
      pushed = await work.push();
      mayGoOn();
      if (!writeBase(pushed.base)) throw new Refusal(NO_ROOM, { reason: "stands-still" });
    } while (pushed.more);
    const { accepted, rev, sent } = pushed;
    if (!accepted) continue;
    changeState({ lastSync: Date.now(), lastError: null, reason: undefined, isTold: false, rev });
    return { changed: written.length, pushed: sent > 0, sent, rev, joined: joined.size };
  }
  throw new Refusal("Druhé zařízení právě zapisuje, zkus to za chvíli.");
}
