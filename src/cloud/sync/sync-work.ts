/**
 * The heavy part of a sync pass: reading every record, encrypting, comparing. It runs in a worker, so that the page only
 * passes texts on. The steps are taken in turn; the page decides before each whether the pass may go on.
 */
import { withOtherDevice } from "../../core/model/concurrent-edits.ts";
import { hashRecord } from "../../core/model/record-hash.ts";
import { Refusal } from "../../core/model/refusal.ts";
import {
  type RecordChange,
  type RecordKey,
  type Records,
  type Stamps,
  stampOf,
} from "../../core/model/shared-records.ts";
import { keepLosingVersions } from "../../core/store/shared-projects.ts";
import { findRecords, readMadeAt, readStamps, writeRecords } from "../../core/store/shared-records.ts";
import { type SettingTexts, settingRecords } from "../../core/store/shared-settings.ts";
import { type KeyMaterial, keyMaterial } from "../account/key-material.ts";
import { type Merge, mergeChanges } from "./merge.ts";
import { BATCH_BYTES, type Batch, type Fetched, fetchChanges, packer, sendBatch } from "./server-records.ts";
import { baseText, caughtUp, emptyBase, parsedBase, type SyncBase, withHashes } from "./sync-base.ts";

interface DeviceState {
  key: string;
  /** The stored merge base, as text. */
  base: string | null;
  settings: SettingTexts;
}

interface Merged {
  /** How many records of this device the merge changes. */
  changes: number;
  /** Those already written; a record that was edited meanwhile is missing. */
  written: RecordKey[];
  /** Those that only the page can write. */
  settings: RecordChange[];
  /** How many records were changed differently on both sides, and are merged now. */
  conflicts: number;
  /** To be stored before anything is sent: what the device has received, and what goes out now. */
  base: string;
}

export interface Pushed {
  /** False when another device wrote in between: the pass begins again from the new base. */
  accepted: boolean;
  /** Whether there is another batch to send. */
  more: boolean;
  /** To be stored at once, as above. */
  base: string;
  rev: number;
  /** How many records have been sent since the merge. */
  sent: number;
}

export interface SyncWork {
  /** Reads this device and asks the server what has changed. Writes nothing. */
  look(device: DeviceState): Promise<void>;
  /** Merges the two and writes this device's share. */
  merge(protectedKeys: readonly RecordKey[]): Promise<Merged>;
  /** Sends the server its share, one batch at a time. */
  push(): Promise<Pushed>;
}

interface Seen {
  readonly material: KeyMaterial;
  readonly base: SyncBase;
  readonly local: Stamps;
  readonly settings: Records;
  readonly remote: Fetched;
}

/** What there is to send, and what has been agreed with the server so far. */
interface Pushing {
  readonly material: KeyMaterial;
  readonly pack: () => Promise<Batch | undefined>;
  batch: Batch | undefined;
  base: SyncBase;
  rev: number;
  sent: number;
}

/** How many records are read at the same time. */
const TOGETHER = 32;

export function createSyncWork(batchBytes = BATCH_BYTES): SyncWork {
  let seen: Seen | undefined;
  let pushing: Pushing | undefined;

  return {
    async look({ key, base: text, settings: texts }) {
      seen = pushing = undefined;
      const material = await keyMaterial(key);
      const settings = new Map(settingRecords(texts));
      const local = new Map(await readStamps());
      for (const [name, value] of settings) local.set(name, stampOf(value));
      let base = parsedBase(text, await readMadeAt());
      let remote = await fetchChanges(material, base, local.keys());
      if (!remote) {
        base = emptyBase(base.madeAt);
        remote = given(await fetchChanges(material, base, local.keys()));
      }
      if (remote.hasArrived && base.sent) base = withHashes(base, base.sent.hashes);
      // Hashed now, so that the merge takes a moment: it must not fall behind what the page says is being edited.
      for (const record of remote.changes.values()) hashRecord(record);
      seen = { material, base, local, settings, remote };
    },

    async merge(protectedKeys) {
      const { material, base, local, settings, remote } = given(seen);
      const merge = mergeChanges(local, remote.changes, base.hashes, new Set(protectedKeys));
      const { losers, held, overruled, conflicts } = merge;
      const joined = await joinedRecords(merge, remote.changes, settings);
      const localChanges = [...merge.localChanges.filter(({ key }) => !joined.has(key)), ...changesOf(joined)];
      const push = [...new Set([...merge.push, ...joined.keys()])];
      const merged = new Map([...local, ...changesOf(joined).map(({ key, value }) => [key, stampOf(value)] as const)]);
      const forPage = localChanges.filter(({ key }) => key.startsWith("x:"));
      const written = await writeRecords(localChanges, { seen: local, overruled });
      const lost = await keepLosingVersions(losers);

      const done = new Set([...written, ...forPage.map(({ key }) => key)]);
      const left = new Set([...held, ...lost, ...localChanges.map(({ key }) => key).filter((key) => !done.has(key))]);
      const baseWithout = (missing: ReadonlySet<RecordKey>) => caughtUp(base, remote, missing);
      const pack = packer(material, recordsToSend(push, merged, new Map([...settings, ...joined])), batchBytes);
      const batch = done.size === localChanges.length ? await pack() : undefined;
      pushing = { material, pack, batch, base: baseWithout(left), rev: remote.rev, sent: 0 };
      seen = undefined;
      return {
        changes: localChanges.length,
        written,
        settings: forPage,
        conflicts: conflicts.filter((key) => !left.has(key)).length,
        // The page has its part yet to write.
        base: baseText(baseWithout(new Set([...left, ...forPage.map(({ key }) => key)])), batch),
      };
    },

    async push() {
      const state = given(pushing);
      const { material, batch, pack } = state;
      if (batch) {
        const rev = await sendBatch(material, state.rev, batch);
        if (rev === undefined) {
          pushing = undefined;
          return { accepted: false, more: false, base: baseText(state.base), rev: state.rev, sent: state.sent };
        }
        const isFollowing = state.base.rev === state.rev;
        state.base = withHashes({ ...state.base, rev: isFollowing ? rev : state.base.rev }, batch.hashes);
        state.rev = rev;
        state.sent += batch.hashes.length;
        state.batch = await pack();
      }
      const { base, rev, sent } = state;
      return { accepted: true, more: state.batch !== undefined, base: baseText(base, state.batch), rev, sent };
    },
  };
}

function given<T>(value: T | undefined): T {
  if (value === undefined) throw new Refusal("Synchronizace nezačala.");
  return value;
}

const changesOf = (records: Records) => Array.from(records, ([key, value]) => ({ key, value }));

/** The workshop's records in which both sides have done something that must not be lost. */
async function joinedRecords({ conflicts, push }: Merge, remote: Records, settings: Records): Promise<Records> {
  const both = conflicts.filter((key) => remote.get(key) !== undefined);
  const stored = await findRecords(both.filter((key) => key.startsWith("s:")));
  const isMineLater = new Set(push);
  return new Map(
    both.flatMap((key) => {
      const mine = stored.get(key) ?? settings.get(key);
      const theirs = remote.get(key);
      const row = isMineLater.has(key) ? withOtherDevice(key, mine, theirs) : withOtherDevice(key, theirs, mine);
      return row ? [[key, row]] : [];
    }),
  );
}

/** Reads the records anew, a few at a time. One that was edited since the merge has to be merged first. */
async function* recordsToSend(keys: readonly RecordKey[], local: Stamps, settings: Records) {
  for (let start = 0; start < keys.length; start += TOGETHER) {
    const some = keys.slice(start, start + TOGETHER);
    const stored = await findRecords(some);
    for (const key of some) {
      const value = stored.get(key) ?? settings.get(key);
      if (hashRecord(value) === (local.get(key)?.hash ?? null)) yield { key, value };
    }
  }
}
