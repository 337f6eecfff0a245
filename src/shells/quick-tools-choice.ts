/** Which tools stand on the quick-tool shelf: the person's own choice and order, kept on this device. */
import type { CommandName } from "../core/platform/command-table.ts";
import { onSettingElsewhere, readSetting, writeSetting } from "../core/platform/key-value.ts";

/** The commands by their stored names, in the order in which those are offered that are not on the shelf yet. */
export const QUICK_TOOLS: ReadonlyMap<string, CommandName> = new Map([
  ["measure", "measureTask"],
  ["mirror", "mirrorX"],
  ["ground", "toBed"],
  ["pattern", "pattern"],
  ["meshEdit", "editMesh"],
  ["centerX", "toAxisX"],
  ["centerXZ", "toCentre"],
  ["rot90", "turn90"],
  ["boolean", "combine"],
  ["fillet", "fillet"],
  ["chamfer", "chamfer"],
  ["copy", "duplicate"],
  ["color", "colourTask"],
  ["underlay", "underlay"],
  ["fit", "fit"],
  ["sketch", "sketch"],
  ["stl", "importModel"],
  ["photo", "photoPart"],
  ["box", "addBox"],
  ["cylinder", "addCylinder"],
  ["export", "exportModel"],
  ["print", "print"],
  ["quote", "quote"],
  ["poly", "dimensionedShape"],
  ["revolve", "revolve"],
  ["loft", "loft"],
  ["params", "parameters"],
  ["drawing", "drawing"],
  ["comments", "comments"],
  ["fasteners", "fasteners"],
  ["collisions", "collisions"],
  ["motion", "motion"],
  ["share", "share"],
  ["report", "reportProblem"],
]);

export const MAXIMUM = 16;
export const MAXIMUM_FAVORITES = 4;
const DEFAULTS = ["measure", "mirror", "ground", "pattern"];

/** Tools that came with a later release: each batch is put on the shelf once, and whoever takes it off is left alone. */
const BATCHES = [
  { flag: "trelmo-quick-tools-239", tools: ["revolve", "loft", "params", "drawing", "comments", "quote"] },
  {
    flag: "trelmo-quick-tools-238",
    tools: ["print", "poly", "fasteners", "collisions", "motion", "share", "report"],
  },
];

const STORED = "trelmo-quick-tools-v2";

export interface ShelfChoice {
  readonly pinned: readonly string[];
  /** Pinned tools that the fan shows. */
  readonly favorites: readonly string[];
}

export function loadChoice(): ShelfChoice {
  const stored = readChoice(readSetting(STORED));
  const missed = BATCHES.filter(({ flag }) => readSetting(flag) !== "1" && writeSetting(flag, "1"));
  if (!missed.length) return stored;
  const choice = { ...stored, pinned: pinnable([...stored.pinned, ...missed.flatMap(({ tools }) => tools)]) };
  storeChoice(choice);
  return choice;
}

/** `follow` gets what was chosen in another window. */
export const followChoice = (follow: (choice: ShelfChoice) => void): void =>
  onSettingElsewhere(STORED, () => follow(loadChoice()));

/** Without a store the choice lasts as long as the page. */
export function storeChoice({ pinned, favorites }: ShelfChoice): void {
  writeSetting(STORED, JSON.stringify({ pinned, favorites }));
}

export function togglePinned({ pinned, favorites }: ShelfChoice, id: string): ShelfChoice {
  if (!pinned.includes(id)) return { pinned: [...pinned, id], favorites };
  return { pinned: without(pinned, id), favorites: without(favorites, id) };
}

export function toggleFavorite({ pinned, favorites }: ShelfChoice, id: string): ShelfChoice {
  return { pinned, favorites: favorites.includes(id) ? without(favorites, id) : [...favorites, id] };
}

/** Two pinned tools change places. */
export function swapPinned({ pinned, favorites }: ShelfChoice, one: string, other: string): ShelfChoice {
  const places = new Map([
    [one, other],
    [other, one],
  ]);
  return { pinned: pinned.map((id) => places.get(id) ?? id), favorites };
}

const without = (ids: readonly string[], id: string) => ids.filter((one) => one !== id);

/** The first of each tool that there is, as far as the shelf has room. */
const pinnable = (ids: readonly unknown[]): string[] =>
  [...new Set(ids)].filter((id): id is string => QUICK_TOOLS.has(id as string)).slice(0, MAXIMUM);

/** An older release stored the pinned tools alone, as a plain list. */
function readChoice(text: string | null): ShelfChoice {
  const stored = parse(text);
  if (Array.isArray(stored)) return withFirstFavorites(pinnable([...stored, ...DEFAULTS]));
  if (typeof stored !== "object" || stored === null || !("pinned" in stored) || !Array.isArray(stored.pinned))
    return withFirstFavorites(DEFAULTS);

  const known = pinnable(stored.pinned);
  const pinned = stored.pinned.length && !known.length ? DEFAULTS : known;
  if (!("favorites" in stored) || !Array.isArray(stored.favorites)) return withFirstFavorites(pinned);
  const favorites = new Set<unknown>(stored.favorites);
  return {
    pinned,
    favorites: [...favorites].filter((id): id is string => pinned.includes(id as string)).slice(0, MAXIMUM_FAVORITES),
  };
}

const withFirstFavorites = (pinned: readonly string[]): ShelfChoice => ({
  pinned,
  favorites: pinned.slice(0, MAXIMUM_FAVORITES),
});

function parse(text: string | null): unknown {
  try {
    return JSON.parse(text ?? "null");
  } catch {
    return undefined;
  }
}
