/**
 * A page that goes away gets no answer from the database any more, and what it has just sent there may be lost. So what is small
 * lies in the key-value store, too, until the database has it.
 */
import { readStored, removeSetting, settingNames, writeSetting } from "../platform/key-value.ts";
import type { Place } from "./unfinished-work.ts";

export interface Jotting {
  readonly at: number;
  /** Undefined when the database was to forget what lies at the places. */
  readonly row?: { readonly shape: string; readonly packed: unknown } | undefined;
  readonly place: Place;
  /** What was to give way to it. */
  readonly others: readonly Place[];
}

const START = "trelmo-jotted ";

const nameOf = (slip: Place): string => START + JSON.stringify(slip);

export const jotDown = (slip: Place, jotting: Jotting): boolean => writeSetting(nameOf(slip), JSON.stringify(jotting));

export const jotted = (slip: Place): Jotting | undefined => readStored(nameOf(slip)) as Jotting | undefined;

export const crossOut = (slip: Place): void => removeSetting(nameOf(slip));

/** What any window has jotted down about a piece, the oldest first: one may go on from another. */
export function slipsOf(room: string, id: string): Place[] {
  const start = `${nameOf([room, id]).slice(0, -1)},`;
  const names = settingNames().filter((name) => name.startsWith(start));
  const slips = names.map((name): Place => JSON.parse(name.slice(START.length)));
  return slips.toSorted((a, b) => (jotted(a)?.at ?? 0) - (jotted(b)?.at ?? 0));
}
