/** Joins the records that this device and the server have both changed, and finds what that means for either of them. */
import { hashRecord, stableJson } from "../../core/model/record-hash.ts";
import {
  currencyOn,
  isPriced,
  joinByKind,
  type NamedRecord,
  namedRecord,
  PROFILE,
  standingPrices,
} from "../../core/model/record-joins.ts";
import type { RecordChange, RecordKey, Records } from "../../core/model/shared-records.ts";
import { abridged, type Dispute } from "../../core/model/three-way-join.ts";
import type { CommonState } from "../../core/store/common-records.ts";
import type { Compared } from "./compare.ts";

/** A dispute with the record that it is about. */
export type RecordDispute = Dispute & NamedRecord;

type Side = "mine" | "theirs";

/** What is known of the records in question. */
export interface Meeting {
  readonly mine: Records;
  readonly theirs: Records;
  readonly times: { mine(key: RecordKey): number; theirs(key: RecordKey): number };
  readonly baseHashes: ReadonlyMap<RecordKey, string>;
  readonly common: ReadonlyMap<RecordKey, readonly CommonState[]>;
  /** The models of the projects as they were in common, where this device still has them. */
  readonly models: Records;
  /** The settings as everybody begins with them: what a person hasn't touched is no entry. */
  readonly untouched: Records;
}

interface Joined {
  /** For this device, and for the server. */
  readonly take: RecordChange[];
  readonly send: RecordChange[];
  readonly disputes: RecordDispute[];
  /** The server's models that gave way to the local ones. */
  readonly losers: RecordChange[];
  /** The projects whose local model gave way: no other device has seen it. */
  readonly unsent: ReadonlySet<RecordKey>;
}

export function joinBothSides(keys: readonly RecordKey[], meeting: Meeting): Joined {
  const take: RecordChange[] = [];
  const send: RecordChange[] = [];
  const disputes: RecordDispute[] = [];
  const losers: RecordChange[] = [];
  const unsent = new Set<RecordKey>();
  const [prices, card] = [pricesOf(meeting), cardIn(meeting)];

  for (const key of keys) {
    const [mine, theirs] = [meeting.mine.get(key), meeting.theirs.get(key)];
    const times = [meeting.times.mine(key), meeting.times.theirs(key)] as const;
    const time = Math.max(...times);
    const isMineLater = times[0] >= times[1];
    const { value, found } = joinOne(key, meeting, isMineLater, prices);
    if (hashRecord(value) !== hashRecord(mine)) take.push({ key, value, time });
    if (hashRecord(value) !== hashRecord(theirs)) send.push({ key, value, time });
    for (const dispute of found) disputes.push({ ...dispute, ...namedRecord(key, value, card) });

    if (!found.some(({ why, path }) => why !== "outdated" && path[0] === "document")) continue;
    const isMineKept = modelOf(value) === modelOf(mine) || (modelOf(value) !== modelOf(theirs) && isMineLater);
    if (isMineKept) losers.push({ key, value: theirs });
    else unsent.add(key);
  }
  return { take, send, disputes, losers, unsent };
}

const modelOf = (record: unknown) => (record as { document?: unknown } | undefined)?.document;

function joinOne(key: RecordKey, meeting: Meeting, isMineLater: boolean, currencyOf: Side | undefined) {
  const [mine, theirs] = [meeting.mine.get(key), meeting.theirs.get(key)];
  const sides = isMineLater ? { later: mine, earlier: theirs } : { later: theirs, earlier: mine };
  const prices = currencyOf && (isMineLater === (currencyOf === "mine") ? "later" : "earlier");
  // What only one side has is new there, or was deleted on the other one.
  const isAlone = mine === undefined || theirs === undefined;
  const { record: common, isGuess } = isAlone ? { record: undefined, isGuess: false } : commonOf(key, meeting);
  const { value, disputes } = joinByKind(key, { common, ...sides }, { prices, keepsAll: isGuess });
  if (!isGuess) return { value, found: disputes };
  // What gives way to the server by a guess may be newer: it fills what is empty now, and is named otherwise.
  const filled = joinByKind(key, { common: undefined, later: value, earlier: mine }, { prices: prices && "later" });
  const known = new Set(disputes.map(({ path }) => path.join()));
  return {
    value: filled.value,
    found: [...disputes, ...filled.disputes.filter(({ path }) => !known.has(path.join()))],
  };
}

/**
 * When one side has changed the workshop's currency, the prices that the other has entered meanwhile are in the old one, also
 * in records that only it has changed. Returns those.
 */
export function foreignPrices({ send, take }: Compared, meeting: Meeting): RecordKey[] {
  const prices = pricesOf(meeting);
  if (!prices) return [];
  const changed = prices === "theirs" ? send : take.map(({ key }) => key);
  const side = prices === "theirs" ? meeting.mine : meeting.theirs;
  return changed.filter((key) => key !== PROFILE && isPriced(key) && side.get(key) !== undefined);
}

/** The workshop's card whose currency stands. */
export const cardIn = (meeting: Meeting): unknown =>
  (pricesOf(meeting) === "theirs" ? undefined : meeting.mine.get(PROFILE)) ?? meeting.theirs.get(PROFILE);

/** The side whose currency the workshop reckons in from now on, where the two differ. */
function pricesOf(meeting: Meeting): Side | undefined {
  const [mine, theirs] = [meeting.mine.get(PROFILE), meeting.theirs.get(PROFILE)];
  // Without a card nobody has said anything about it.
  if (!mine || !theirs) return undefined;
  const standing = standingPrices({ common: commonOf(PROFILE, meeting).record, later: mine, earlier: theirs });
  return standing && (standing === "later" ? "mine" : "theirs");
}

/** The common record that the base names; without any the state of which the server's is most likely made. */
function commonOf(key: RecordKey, meeting: Meeting): { record: unknown; isGuess: boolean } {
  const states = (meeting.common.get(key) ?? []).filter(({ record }) => record !== undefined);
  const known = states.find(({ hash }) => hash === meeting.baseHashes.get(key));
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
