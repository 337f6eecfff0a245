/** Holes for metric screws, picked by what the hole is for. */
import { czechNumber } from "../../core/model/numbers.ts";
import { make } from "../../core/platform/elements.ts";

/** Diameters that suit a printed part (mm): plastic shrinks, and a printed hole is narrower than drawn. */
export const HOLE_SIZES = {
  M2: { clearance: 2.4, tap: 1.7, insert: 3.2, nut: 4.4 },
  M2_5: { clearance: 2.9, tap: 2.1, insert: 3.6, nut: 5.4 },
  M3: { clearance: 3.4, tap: 2.5, insert: 4, nut: 5.9 },
  M4: { clearance: 4.5, tap: 3.3, insert: 5.6, nut: 7.4 },
  M5: { clearance: 5.5, tap: 4.2, insert: 6.4, nut: 8.4 },
  M6: { clearance: 6.6, tap: 5, insert: 8, nut: 10.4 },
  M8: { clearance: 8.8, tap: 6.8, insert: 10, nut: 13.4 },
} as const;

/** Between the flats of the pocket for the nut of a screw, which is known by its hole. */
export function nutPocket(hole: number): number {
  const sizes = Object.entries(HOLE_SIZES);
  const size = sizes.findLast(([name]) => Number(name.slice(1).replace("_", ".")) <= hole);
  return (size ?? sizes[0])![1].nut;
}

type Diameters = (typeof HOLE_SIZES)[keyof typeof HOLE_SIZES];

/** Whole captions, because each is translated as one text. */
const KINDS: Readonly<Record<keyof Diameters, (size: string, diameter: string) => string>> = {
  clearance: (size, diameter) => `${size} průchozí (šroub volně projde) – ${diameter} mm`,
  tap: (size, diameter) => `${size} pro šroub do plastu – ${diameter} mm`,
  insert: (size, diameter) => `${size} pro závitovou vložku – ${diameter} mm`,
  nut: (size, diameter) => `${size} šestihran matice (přes plochy) – ${diameter} mm`,
};

/** Adds a list of screw holes behind a width field. A pick draws a circle of that diameter. */
export function attachHolePresets(width: HTMLInputElement, profile?: HTMLSelectElement): void {
  if (width.dataset.presets) return;
  width.dataset.presets = "1";

  const presets = make("select", "hole-preset");
  presets.ariaLabel = "Díra pro šroub";
  presets.append(new Option("Díra pro šroub…", ""), ...Object.entries(HOLE_SIZES).map(sizeGroup));
  presets.onchange = () => {
    const diameter = presets.value;
    if (!diameter) return;
    if (profile && profile.value !== "circle") {
      profile.value = "circle";
      profile.dispatchEvent(new Event("change", { bubbles: true }));
    }
    width.value = diameter;
    width.dispatchEvent(new Event("input", { bubbles: true }));
    presets.value = "";
  };
  width.closest("label")?.after(presets);
}

function sizeGroup([key, diameters]: [string, Diameters]): HTMLOptGroupElement {
  const group = make("optgroup");
  group.label = key.replace("_", ",");
  for (const [kind, diameter] of Object.entries(diameters)) {
    const caption = KINDS[kind as keyof Diameters](group.label, czechNumber(diameter));
    group.append(new Option(caption, String(diameter)));
  }
  return group;
}
