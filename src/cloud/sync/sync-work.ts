/**
 * The heavy steps of a sync pass: reading every record, encrypting, comparing. They run in a worker, so that the page only
 * passes texts on. `sync-pass.ts` says what they are for, and decides before each whether the pass may go on.
 */
import { hashRecord } from "../../core/model/record-hash.ts";
import { isPriced, type NamedRecord, namedRecord, PROFILE } from "../../core/model/record-joins.ts";
import { Refusal } from "../../core/model/refusal.ts";
import {
  type RecordChange,
  type RecordKey,
  type RecordStamp,
  type Records,
  recordTime,
  type Stamps,
  stampOf,
} from "../../core/model/shared-records.ts";
import { findRecords, readStamps, writeRecords } from "../../core/store/account-records.ts";
import {
  commonHashes,
  findCommon,
  findModel,
  forgetCommon,
  forgetModels,
  keepCommon,
} from "../../core/store/common-records.ts";
import { findModels, keepLosingVersions } from "../../core/store/shared-projects.ts";
import { type SettingTexts, type SettingTimes, settingRecords } from "../../core/store/shared-settings.ts";
import { readHolder } from "../account/holder.ts";
import { type KeyMaterial, keyMaterial, ownerId } from "../account/key-material.ts";
import { cardIn, foreignPrices, joinBothSides, type Meeting, type RecordDispute } from "./both-sides.ts";
import { type Compared, compare } from "./compare.ts";
import {
  BATCH_BYTES,
  type Batch,
  type Fetched,
  fetchChanges,
  PART_BYTES,
  packer,
  sendBatch,
} from "./server-records.ts";
import {
  announce,
  caughtUp,
  emptyBase,
  findRoomForBase,
  givenWay,
  type Kept,
  keepBase,
  keptBase,
  reached,
  type SentBatch,
  type SyncBase,
  withHashes,
  yetToCome,
} from "./sync-base.ts";

interface DeviceState {
  key: string;
  secret: string;
  /** Whether nothing was synced since the login: the server may have lost the account before. */
  isNew?: boolean;
  settings: SettingTexts;
  /** When the settings were changed. */
  times: SettingTimes;
  /** The settings as everybody begins with them. */
  untouched: Records;
}

export interface Merged {
  /** The rows of the databases that were written. */
  written: RecordKey[];
  /** Whether the server has more to tell before anything is sent. */
  isPart: boolean;
  /** What only the page can write. */
  settings: RecordChange[];
  /** The records in which the edits of both sides met. */
  joined: NamedRecord[];
  /** What of them could not be joined. */
  disputes: RecordDispute[];
}

export interface Pushed {
  /** False when somebody wrote in between, here or there, or the server has more to tell: the pass begins again from the new base. */
  accepted: boolean;
  /** Whether there is another batch to send. */
  more: boolean;
  rev: number;
  /** How many records have been sent since the merge. */
  sent: number;
}

export interface SyncWork {
  /** Reads this device and asks the server what has changed. Writes nothing. */
  look(device: DeviceState): Promise<void>;
  /** Merges the two and writes this device's share. */
  merge(protectedKeys: readonly RecordKey[]): Promise<Merged>;
  /** To be called as soon as the page has stored the settings. */
  settle(): Promise<void>;
  /** Sends the server its share, one batch at a time. */
  push(): Promise<Pushed>;
}

/** After `look`. */
interface Seen {
  readonly device: DeviceState;
  readonly material: KeyMaterial;
  readonly base: SyncBase;
  readonly local: Stamps;
  readonly settings: Records;
  readonly remote: Fetched;
  /** Whether the server is asked again once this is stored: it is a part, or what a pass had received whose page was closed. */
  readonly isPart: boolean;
  /** What a pass has found that was closed before it could say so. */
  readonly untold: readonly RecordDispute[];
  /** As it lies beside the rows. */
  readonly kept: Kept;
}

/** After `merge`, and after each batch. */
interface Pushing {
  readonly material: KeyMaterial;
  readonly pack: () => Promise<Batch | undefined>;
  batch: Batch | undefined;
  /** Whether that can be all: what was edited meanwhile, or is yet to come from the server, has to be merged first. */
  readonly isWhole: boolean;
  /** The server's settings, which are in common once the page has stored them and goes on. */
  readonly settled: Records;
  base: SyncBase;
  rev: number;
  sent: number;
}

/** How many records are read at the same time. */
const TOGETHER = 32;

export function createSyncWork(batchBytes = BATCH_BYTES, partBytes = PART_BYTES): SyncWork {
  let seen: Seen | undefined;
  let pushing: Pushing | undefined;

  return {
    async look(device) {
      seen = pushing = undefined;
      const material = { ...(await keyMaterial(device.key)), device: device.secret };
      const account = await ownerId(material);
      const holder = await readHolder();
      if (holder && holder.owner.account !== account) throw new Refusal("Účet na tomto zařízení se mezitím změnil.");
      const settings = new Map(settingRecords(device.settings));
      const settingStamps = Array.from(settings, ([name, value]): [RecordKey, RecordStamp] => [
        name,
        { ...stampOf(value), time: device.times[name] ?? 0 },
      ]);
      const readLocal = async () => new Map([...(await readStamps()), ...settingStamps]);
      let local = await readLocal();
      const kept = await keptBase(account);
      const { settings: late, made } = kept;
      const untold = givenWay(kept.untold ?? [], local);
      let { base } = kept;
      for (const [name, theirs] of [...(late?.changes ?? []), ...(kept.theirs ?? [])]) {
        if (!made?.get(name) || made.get(name) !== local.get(name)?.hash) continue;
        // The pass ended right after they were stored: joined again, the same purchase would count twice.
        await keepCommon(new Map([[name, theirs]]));
        base = withHashes(base, [[name, hashRecord(theirs)]]);
      }
      let remote = await (late ??
        fetchChanges(material, base, local.keys(), partBytes).catch((error: unknown) => {
          const isNewAccount = device.isNew && error instanceof Refusal && error.reason === "unknown-account";
          if (!isNewAccount) throw error;
          // Nothing is in common with an empty server. By the old base all that is missing there would read as deleted.
          base = emptyBase(base);
          return fetchChanges(material, base, local.keys(), partBytes);
        }));
      if (!remote) {
        remote = given(await fetchChanges(material, emptyBase(base), local.keys(), partBytes, true));
        base = await restoredBase(base, remote.changes);
      }
      const { sent } = base;
      if (sent && !remote.hasArrived) await forgetUnsent(base, sent);
      if (sent) base = withHashes({ ...base, sent: undefined }, remote.hasArrived ? sent.hashes : []);
      // Hashed now, so that the merge takes a moment: it must not fall behind what the page says is being edited.
      for (const record of remote.changes.values()) hashRecord(record);
      // Whoever works without a pause has gone on while the answer was on its way, and what is edited since is neither merged nor sent.
      local = await readLocal();
      await noteMissing(base, local, settings);
      await forgetModels(base.hashes);
      const isPart = late !== undefined || remote.begun !== undefined;
      seen = { device, material, base, local, settings, remote, isPart, untold, kept };
    },

    async merge(protectedKeys) {
      const { material, base, local, settings, remote, isPart, untold, kept } = given(seen);
      const compared = compare(local, remote.changes, base.hashes, new Set(protectedKeys));
      const joint = await joinChanged(compared, given(seen));
      const isAsItIs = (key: RecordKey) => !joint.keys.has(key);
      const taken = compared.take.filter(({ key }) => isAsItIs(key));
      const take = [...taken.map((change) => ({ ...change, time: remote.times.get(change.key) })), ...joint.take];
      const send = [...compared.send.filter(isAsItIs), ...joint.send.map(({ key }) => key)];

      const forPage = take.filter(({ key }) => key.startsWith("x:"));
      const isForPage = (key: RecordKey) => forPage.some((change) => change.key === key);
      const rows = take.filter(({ key }) => key.startsWith("s:"));
      const models = take.filter(({ key }) => /^[pl]:/.test(key));
      const named = new Set(joint.disputes.map(({ key }) => key));
      const disputed = models.filter(({ key }) => named.has(key));
      const view = { seen: local, unsent: joint.unsent };
      const written = await writeRecords(
        models.filter((change) => !named.has(change.key)),
        view,
      );
      // The rest waits for room for the base. Without it the next pass would join the rows anew, and the same purchase would
      // count once more. Where a model had given way it would find both sides alike, and nothing to tell.
      const waiting = new Map([...disputed, ...rows].map(({ key, value }) => [key, hashRecord(value)]));
      const hasRoom = waiting.size > 0;
      if (hasRoom) await findRoomForBase();
      const givingWay = joint.disputes.filter(({ key }) => waiting.has(key));
      const met = rows.filter(({ key }) => joint.keys.has(key) && remote.changes.has(key));
      if (givingWay.length || met.length) {
        const theirs = new Map(met.map(({ key }) => [key, remote.changes.get(key)]));
        await announce({ ...kept, untold }, givingWay, { theirs, made: [...waiting], local });
      }
      written.push(...(await writeRecords(disputed, view)));
      const homeless = await keepLosingVersions(joint.losers);
      written.push(...(await writeRecords(rows, view)));
      const done = new Set([...written, ...forPage.map(({ key }) => key)]);
      const edited = take.map(({ key }) => key).filter((key) => !done.has(key));

      // What was left has to be merged another time, and the settings too, unless the page stores them.
      const left = new Set([...compared.held, ...homeless, ...edited]);
      const disputes = joint.disputes.filter(({ key }) => !left.has(key));
      const next = caughtUp(base, remote, new Set([...left, ...forPage.map(({ key }) => key)]));
      const nextUntold = [...untold, ...disputes.map((each) => (isForPage(each.key) ? yetToCome(each, local) : each))];
      const common = [...remote.changes].filter(([key]) => !left.has(key));
      const settled = new Map(common.filter(([key]) => isForPage(key)));
      const unsettled = settled.size && !left.size ? { ...remote, changes: settled } : undefined;
      const made = new Map(forPage.map(({ key, value }) => [key, hashRecord(value)]));
      // At once: rows that are changed or deleted before the base knows them would be counted twice, or come back.
      await keepBase(next, { untold: nextUntold, settings: unsettled, made, hasRoom });
      await keepCommon(new Map(common.filter(([key]) => !isForPage(key))), true);

      const merged = new Map(local);
      for (const { key, value, time } of take) merged.set(key, { ...stampOf(value), ...(time && { time }) });
      const known = new Map([...settings, ...take.map(({ key, value }) => [key, value] as const)]);
      const pack = packer(material, recordsToSend(send, merged, known), batchBytes);
      const isWhole = !edited.length && !isPart;
      pushing = {
        material,
        pack,
        batch: isWhole ? await pack() : undefined,
        isWhole,
        settled,
        base: caughtUp(base, remote, left),
        rev: remote.rev,
        sent: 0,
      };
      seen = undefined;
      return {
        written,
        isPart,
        settings: forPage,
        joined: joint.joined.filter(({ key }) => !left.has(key)),
        disputes: [...untold, ...disputes],
      };
    },

    async settle() {
      const { base, batch, settled } = given(pushing);
      // The merge has found room for them: once they are stored, they must not be joined again.
      await keepBase(base, { batch, hasRoom: settled.size > 0 });
      await keepCommon(settled, true);
    },

    async push() {
      const state = given(pushing);
      const { material, batch, pack, isWhole } = state;
      if (batch) {
        // Without an answer it may be in common all the same.
        await keepCommon(batch.records, true);
        const rev = await sendBatch(material, state.rev, batch);
        if (rev === undefined) return { accepted: false, more: false, rev: state.rev, sent: state.sent };
        state.base = withHashes(reached(state.base, rev, state.base.rev === state.rev), batch.hashes);
        state.rev = rev;
        state.sent += batch.hashes.length;
        state.batch = await pack();
        await keepBase(state.base, { batch: state.batch });
      }
      return { accepted: isWhole, more: state.batch !== undefined, rev: state.rev, sent: state.sent };
    },
  };
}

function given<T>(value: T | undefined): T {
  if (value === undefined) throw new Refusal("Synchronizace nezačala.");
  return value;
}

const forgetUnsent = ({ hashes }: SyncBase, batch: SentBatch): Promise<void> =>
  forgetCommon(batch.hashes.filter(([key, hash]) => hash !== hashes.get(key)));

/**
 * The base with a server that was put back to an earlier time. Where it holds a state that this device has known, nothing is
 * new there: what was edited or deleted since is sent again.
 */
async function restoredBase(base: SyncBase, changes: Records): Promise<SyncBase> {
  const common = await commonHashes();
  const isKnown = (key: RecordKey, hash: string) => base.hashes.get(key) === hash || common.get(key)?.has(hash);
  const known = Array.from(changes, ([key, record]) => [key, hashRecord(record) ?? ""] as const);
  return { ...emptyBase(base), hashes: new Map(known.filter((entry) => isKnown(...entry))) };
}

/** How many records of an earlier version of the app are noted in one pass. */
const MOST_NOTED = 500;

/** Notes the records in common that aren't yet: with them it will be known what each side has changed. */
async function noteMissing({ hashes }: SyncBase, local: Stamps, settings: Records): Promise<void> {
  const common = await commonHashes();
  const missing = [...hashes].filter(([key, hash]) => !common.get(key)?.has(hash) && local.get(key)?.hash === hash);
  const keys = missing.slice(0, MOST_NOTED).map(([key]) => key);
  if (!keys.length) return;
  const found = new Map([...(await findRecords(keys)), ...settings]);
  await keepCommon(new Map(keys.flatMap((key) => (found.get(key) === undefined ? [] : [[key, found.get(key)]]))));
}

/** Joins what both sides have changed; `keys` names all that was joined. */
async function joinChanged(compared: Compared, { device, base, local, settings, remote }: Seen) {
  const isNewCard = remote.changes.has(PROFILE) || local.get(PROFILE)?.hash !== base.hashes.get(PROFILE);
  const changed = [...compared.send, ...compared.take.map(({ key }) => key)];
  const priced = isNewCard ? changed.filter(isPriced) : [];
  const met = [...compared.join, ...compared.revived, ...priced];
  const wanted = met.length ? [...met, PROFILE] : [];
  const common = await findCommon(wanted);
  const mine = new Map([...(await findRecords(wanted)), ...settings]);
  const theirs = new Map(remote.changes);
  for (const key of [...priced, PROFILE]) {
    // What is unchanged on the server is what was in common.
    const unchanged = common.get(key)?.find(({ hash }) => hash === base.hashes.get(key));
    if (!remote.changes.has(key)) theirs.set(key, unchanged?.record);
  }
  const meeting: Meeting = {
    mine,
    theirs,
    times: {
      mine: (key) => local.get(key)?.time ?? 0,
      theirs: (key) => (remote.changes.has(key) ? (remote.times.get(key) ?? recordTime(theirs.get(key))) : 0),
    },
    baseHashes: base.hashes,
    common,
    models: await commonModels(compared.join, base, common),
    untouched: device.untouched,
  };
  const keys = new Set([...compared.join, ...foreignPrices(compared, meeting)]);
  const { disputes, ...changes } = joinBothSides([...keys], meeting);
  const card = cardIn(meeting);
  const named = (key: RecordKey) => namedRecord(key, mine.get(key) ?? theirs.get(key), card);
  const revived = compared.revived.map((key) => ({ ...named(key), why: "deleted" as const, path: [] }));
  return { ...changes, keys, joined: compared.join.map(named), disputes: [...revived, ...disputes] };
}

/** Of most models in common only the hashes are noted, but a device that has edited one has it among its saved versions. */
async function commonModels(keys: readonly RecordKey[], { hashes }: SyncBase, common: Meeting["common"]) {
  const models = new Map<RecordKey, unknown>();
  const wanted = new Map<RecordKey, string>();
  for (const key of keys.filter((each) => each.startsWith("p:"))) {
    const record = common.get(key)?.find(({ hash }) => hash === hashes.get(key))?.record;
    const { document } = (record ?? {}) as { document?: unknown };
    const model = await findModel(key, hashes.get(key));
    if (model) models.set(key, model);
    else if (typeof document === "string") wanted.set(key, document);
  }
  return wanted.size ? new Map([...models, ...(await findModels(wanted))]) : models;
}

/** The deletions make room for the rest, and the workshop's small records don't wait for large models. */
function sendingOrder(keys: readonly RecordKey[], local: Stamps): RecordKey[] {
  const rank = (key: RecordKey) => (local.has(key) ? (/^[pl]:/.test(key) ? 2 : 1) : 0);
  return keys.toSorted((one, other) => rank(one) - rank(other));
}

/** Reads the records anew, a few at a time. One that was edited since the merge has to be merged first. */
async function* recordsToSend(unordered: readonly RecordKey[], local: Stamps, known: Records) {
  const keys = sendingOrder(unordered, local);
  for (let start = 0; start < keys.length; start += TOGETHER) {
    const some = keys.slice(start, start + TOGETHER);
    const stored = await findRecords(some);
    for (const key of some) {
      const value = stored.get(key) ?? known.get(key);
      const stamp = local.get(key);
      if (hashRecord(value) !== (stamp?.hash ?? null)) continue;
      yield { key, value, time: key.startsWith("x:") ? stamp?.time : undefined };
    }
  }
}
