import { isOneOf, isRecord, isWithin } from "./checks.ts";

/** What each preference may be. The first value is the default, which the settings form also reads for the kind of its field. */
export const CHOICES = {
  unit: ["mm", "cm", "in"],
  precision: [1, 0, 2, 3],
  snap: [1, 0.1, 0.5, 5, 10],
  /** Any number of millimetres up to five. */
  clearance: [0.3 as number],
  ortho: [false, true],
  shading: ["standard", "clay", "metal"],
  gizmo: [true, false],
  viewCube: [true, false],
  grid: [true, false],
  symmetryAxis: [false, true],
  gizmoSnap: [1, 0, 5, 10],
  gizmoRotSnap: [15, 0, 45],
  gizmoSpace: ["world", "local"],
  gestureUndo: [true, false],
  gestureRedo: [true, false],
  gestureFocus: [true, false],
  sculptVelnoNav: [true, false],
  sculptSymmetry: ["x", "none", "y", "z", "r4", "r6", "r8"],
  sculptMatcap: ["clay", "metal", "color"],
} as const;

type Choices = typeof CHOICES;

/**
 * The user's defaults for the editor and the modelling tools on this device. The editor calls them its settings; what travels
 * with the account is a `SettingKey`.
 */
export type Preferences = { readonly [Key in keyof Choices]: Choices[Key][number] };

/** The shadings that are a picture of a lit sphere, whatever the part's own colour. */
export type MatCap = Exclude<Preferences["shading"], "standard">;
export const isMatCap = (shading: string): shading is MatCap =>
  shading !== "standard" && isOneOf(shading, CHOICES.shading);

/** A complete record out of anything that was stored or submitted: what isn't allowed becomes the default. */
export function cleanSettings(given?: unknown): Preferences {
  const settings = isRecord(given) ? given : {};
  const entries = Object.entries(CHOICES).map(([key, choices]) => {
    const value = settings[key];
    const isAllowed = key === "clearance" ? isWithin(value, 0, 5) : isOneOf(value, choices);
    return [key, isAllowed ? value : choices[0]];
  });
  return Object.fromEntries(entries);
}

export const defaults: Preferences = Object.freeze(cleanSettings());
