/** Joins the records that this device and the server have both changed. */
import { hashRecord, stableJson } from "../../core/model/record-hash.ts";
import {
  currencyOn,
  isPriced,
  joinedRecord,
  type NamedRecord,
  namedRecord,
  PROFILE,
  standingPrices,
} from "../../core/model/record-joins.ts";
import type { RecordChange, RecordKey, Records } from "../../core/model/shared-records.ts";
import { abridged, type Dispute } from "../../core/model/three-way-join.ts";
import type { AgreedState } from "../../core/store/agreed-records.ts";
import type { Merge } from "./merge.ts";

/** A dispute with the record that it is about. */
export type RecordDispute = Dispute & NamedRecord;

/** What both sides hold of the records in question. */
export interface Meeting {
  readonly mine: Records;
  readonly theirs: Records;
  readonly times: { mine(key: RecordKey): number; theirs(key: RecordKey): number };
  readonly base: ReadonlyMap<RecordKey, string>;
  readonly agreed: ReadonlyMap<RecordKey, readonly AgreedState[]>;
  /** The models of the projects as they were in common, where this device still has them. */
  readonly models: Records;
  /** The settings as everybody begins with them: what a person hasn't touched is no entry. */
  readonly untouched: Records;
}

interface Joint {
  readonly localChanges: RecordChange[];
  readonly push: RecordChange[];
  readonly disputes: RecordDispute[];
  /** The server's models that gave way to the local ones. */
  readonly losers: RecordChange[];
  /** The projects whose local model gave way: no other device has seen it. */
  readonly unsent: ReadonlySet<RecordKey>;
}

export function joinRecords(keys: readonly RecordKey[], meeting: Meeting): Joint {
  const joint = { localChanges: [] as RecordChange[], push: [] as RecordChange[], disputes: [] as RecordDispute[] };
  const losers: RecordChange[] = [];
  const unsent = new Set<RecordKey>();
  const prices = pricesOf(meeting);

  for (const key of keys) {
    const [mine, theirs] = [meeting.mine.get(key), meeting.theirs.get(key)];
    // What only one side has is new there, or was deleted on the other one.
    const isAlone = mine === undefined || theirs === undefined;
    const { record: common, isGuess } = isAlone ? ALL_IS_NEW : commonOf(key, meeting);
    const times = [meeting.times.mine(key), meeting.times.theirs(key)] as const;
    const isMineLater = times[0] >= times[1];
    const sides = isMineLater ? { later: mine, earlier: theirs } : { later: theirs, earlier: mine };
    const standing = prices && (isMineLater === (prices === "mine") ? "later" : "earlier");
    const joined = joinedRecord(key, { common, ...sides }, { prices: standing, keepsAll: isGuess });
    // What gives way to the server by a guess may be newer: it fills what is empty now, and is named otherwise.
    const doubted = isGuess ? joinedRecord(key, { common: undefined, later: joined.value, earlier: mine }) : undefined;
    const { value } = doubted ?? joined;
    const { disputes } = joined;

    const time = Math.max(...times);
    if (hashRecord(value) !== hashRecord(mine)) joint.localChanges.push({ key, value, time });
    if (hashRecord(value) !== hashRecord(theirs)) joint.push.push({ key, value, time });
    const known = new Set(disputes.map(({ path }) => path.join()));
    const found = [...disputes, ...(doubted?.disputes ?? []).filter(({ path }) => !known.has(path.join()))];
    for (const dispute of found) joint.disputes.push({ ...dispute, ...namedRecord(key, value, cardIn(meeting)) });
    if (!found.some(({ why, path }) => why !== "outdated" && path[0] === "document")) continue;
    const isMineKept = modelOf(value) === modelOf(mine) || (modelOf(value) !== modelOf(theirs) && isMineLater);
    if (isMineKept) losers.push({ key, value: theirs });
    else unsent.add(key);
  }
  return { ...joint, losers, unsent };
}

const ALL_IS_NEW = { record: undefined, isGuess: false };

const modelOf = (record: unknown) => (record as { document?: unknown } | undefined)?.document;

/**
 * When one side has changed the workshop's currency, the prices that the other has entered meanwhile are in the old one, also
 * in records that only it has changed. Returns those.
 */
export function foreignPrices({ push, localChanges }: Merge, meeting: Meeting): RecordKey[] {
  const prices = pricesOf(meeting);
  if (!prices) return [];
  const changed = prices === "theirs" ? push : localChanges.map(({ key }) => key);
  const side = prices === "theirs" ? meeting.mine : meeting.theirs;
  return changed.filter((key) => key !== PROFILE && isPriced(key) && side.get(key) !== undefined);
}

/** The workshop's card whose currency stands. */
export const cardIn = (meeting: Meeting): unknown =>
  (pricesOf(meeting) === "theirs" ? undefined : meeting.mine.get(PROFILE)) ?? meeting.theirs.get(PROFILE);

/** The side whose currency the workshop reckons in from now on, where the two differ. */
function pricesOf(meeting: Meeting): "mine" | "theirs" | undefined {
  const [mine, theirs] = [meeting.mine.get(PROFILE), meeting.theirs.get(PROFILE)];
  // Without a card nobody has said anything about it.
  if (!mine || !theirs) return undefined;
  const standing = standingPrices({ common: commonOf(PROFILE, meeting).record, later: mine, earlier: theirs });
  return standing && (standing === "later" ? "mine" : "theirs");
}

/** The last state that both sides had; without any the one of which the server's is most likely made. */
function commonOf(key: RecordKey, meeting: Meeting): { record: unknown; isGuess: boolean } {
  const states = (meeting.agreed.get(key) ?? []).filter(({ record }) => record !== undefined);
  const known = states.find(({ hash }) => hash === meeting.base.get(key));
  if (known) {
    const document = meeting.models.get(key);
    return { record: document ? { ...(known.record as object), document } : known.record, isGuess: false };
  }
  const untouched = meeting.untouched.get(key);
  if (!states.length && untouched) {
    // A device that is new to an account takes over its currency: the account has more prices in it.
    const currency = key === PROFILE && { currency: currencyOn(meeting.mine.get(key)) };
    return { record: { ...(untouched as object), ...currency }, isGuess: false };
  }
  const theirs = abridged(meeting.theirs.get(key));
  const distances = states.map(({ record }) => distance(record, theirs));
  return { record: states[distances.indexOf(Math.min(...distances))]?.record, isGuess: true };
}

/** In how many members two records differ. */
function distance(one: unknown, other: unknown): number {
  const [a, b] = [one, other].map((record) => new Map(Object.entries(record ?? {})));
  const names = new Set([...(a?.keys() ?? []), ...(b?.keys() ?? [])]);
  return [...names].filter((name) => stableJson(a?.get(name)) !== stableJson(b?.get(name))).length;
}
