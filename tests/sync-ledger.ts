/**
 * Remembers every entry that a person made on any device of a trial account. In the end each is there, or somebody has
 * replaced or deleted it who knew it, or the person was told that it gave way.
 */
import type { RecordDispute } from "../src/cloud/sync/both-sides.ts";
import { isRecord } from "../src/core/model/checks.ts";
import { hashRecord } from "../src/core/model/record-hash.ts";
import { currencyOn, isPriced, PROFILE } from "../src/core/model/record-joins.ts";
import type { ProjectDocument } from "../src/core/model/types.ts";
import type { LocalRecordSet } from "./local-records.ts";
import { COUNTED_EXTRA, COUNTED_SPOOL } from "./sync-edits.ts";

/** Way to a value within all records → the value as text. */
type Leaves = ReadonlyMap<string, string>;

interface Entry {
  readonly way: string;
  readonly value: string;
  isReplaced: boolean;
  /** In which the price was entered, or confirmed by changing the workshop's currency under it. */
  readonly currencies: Set<string>;
}

/** Times that follow from other entries, and counts, which are checked by what must be left. */
const UNSEEN =
  /^(_mod|updatedAt|savedAt|createdAt|driedAt|id|status|qty|left|stock|currency|firstCurrency|grams|pieces|count|at|by)$/;
const PRICES = /(priceCents|wearPerHour|labor|kwh)$/;

function leavesOf(records: LocalRecordSet): Leaves {
  const leaves = new Map<string, string>();
  function read(way: string, name: string, value: unknown) {
    if (name === "document") {
      for (const body of (value as ProjectDocument).bodies) leaves.set(`${way}/${body.id}`, hashRecord(body) ?? "");
    } else if (Array.isArray(value)) {
      for (const entry of value) {
        const title = isRecord(entry) ? (entry.by ?? entry.number ?? entry.id ?? entry.name ?? entry.at) : entry;
        leaves.set(`${way}/${title}`, "there");
        if (isRecord(entry)) read(`${way}/${title}`, "", entry);
      }
    } else if (isRecord(value)) {
      for (const [member, part] of Object.entries(value)) {
        // Whoever chooses the same state a moment later takes nothing away.
        const entered = member === "statusAt" ? value.status : part;
        if (!UNSEEN.test(member)) read(`${way}/${member}`, member, entered);
      }
    } else if (value !== undefined && value !== null) leaves.set(way, JSON.stringify(value));
  }
  for (const [key, record] of Object.entries(records)) {
    leaves.set(key, "there");
    read(key, "", record);
  }
  return leaves;
}

const spoolIn = (records: LocalRecordSet) => records[`s:spools:${COUNTED_SPOOL}`] as { qty: number; left: number };
const gramsIn = (records: LocalRecordSet) => spoolIn(records).qty * 1000 + spoolIn(records).left;
const piecesIn = (records: LocalRecordSet) =>
  (records["x:extras"] as { name: string; stock: number }[]).find(({ name }) => name === COUNTED_EXTRA)?.stock ?? 0;

export function createLedger(first: LocalRecordSet) {
  const entries = new Map<string, Entry>();
  const deleted: string[] = [];
  const disputes: RecordDispute[] = [];
  let grams = gramsIn(first);
  let pieces = piecesIn(first);

  const currency = (records: LocalRecordSet) => currencyOn(records[PROFILE]);

  /** Somebody has edited something; `before` and `after` are all that the device holds. */
  function edited(before: LocalRecordSet, after: LocalRecordSet) {
    grams += gramsIn(after) - gramsIn(before);
    pieces += piecesIn(after) - piecesIn(before);
    const [old, fresh] = [leavesOf(before), leavesOf(after)];
    for (const [way, value] of old) {
      if (fresh.get(way) === value) continue;
      const replaced = entries.get(`${way} ${value}`);
      if (replaced) replaced.isReplaced = true;
      if (value === "there") deleted.push(way);
    }
    for (const [way, value] of fresh) {
      const isNew = old.get(way) !== value;
      const entry = entries.get(`${way} ${value}`);
      // Whoever goes back to a saved version has entered nothing new.
      const isBack = entry?.isReplaced && way.includes("/document/");
      if (isNew && !isBack)
        entries.set(`${way} ${value}`, { way, value, isReplaced: false, currencies: new Set([currency(after)]) });
      else if (currency(before) !== currency(after)) entry?.currencies.add(currency(after));
    }
  }

  /** Whether the person was told that this value gave way. */
  function isNamed({ way, value }: Pick<Entry, "way" | "value">): boolean {
    return disputes.some(({ key, path, lost }) => {
      if (way !== key && !way.startsWith(`${key}/`)) return false;
      if (way.includes("/document/")) return path[0] === "document";
      return lost !== undefined && JSON.stringify(lost).includes(value);
    });
  }

  /** `kept` holds the hashes of all parts that are among the saved versions of some device. */
  function check(records: LocalRecordSet, kept: ReadonlySet<string>, wasRestored: boolean): string[] {
    const leaves = leavesOf(records);
    const problems: string[] = [];
    for (const entry of entries.values()) {
      const { way, value, isReplaced, currencies } = entry;
      const isThere = leaves.get(way) === value;
      if (isThere && isPriced(way.split("/")[0] ?? "") && PRICES.test(way) && !currencies.has(currency(records))) {
        problems.push(`${way} = ${value} was entered in ${[...currencies]}`);
      }
      if (isThere || isReplaced || kept.has(value) || isNamed(entry)) continue;
      problems.push(`${way} = ${value} is lost; there is ${leaves.get(way)}`);
    }
    const isCameBackNamed = (way: string) =>
      disputes.some(({ key, why }) => why === "deleted" && (way === key || way.startsWith(`${key}/`)));
    if (!wasRestored) {
      for (const way of new Set(deleted)) {
        const isNewAgain = [...entries.values()].some((entry) => entry.way === way && !entry.isReplaced);
        if (leaves.has(way) && !isNewAgain && !isCameBackNamed(way)) problems.push(`${way} came back`);
      }
    }
    const isCounted = (key: string, field: RegExp) =>
      wasRestored && disputes.some((found) => found.key === key && field.test(found.path.at(-1) ?? ""));
    if (Math.abs(gramsIn(records) - grams) > 0.5 && !isCounted(`s:spools:${COUNTED_SPOOL}`, /qty|left/)) {
      problems.push(`${gramsIn(records)} g are left instead of ${grams}`);
    }
    if (piecesIn(records) !== pieces && !isCounted("x:extras", /stock/)) {
      problems.push(`${piecesIn(records)} pieces are left instead of ${pieces}`);
    }
    return problems;
  }

  return { edited, named: (found: readonly RecordDispute[]) => void disputes.push(...found), check };
}
