/** Holes for metric screws, picked by what the hole is for. */
import { czechNumber } from "../../core/model/numbers.ts";
import { HOLE_SIZES } from "../../core/model/screw-holes.ts";
import { takeByEnter } from "../../core/platform/controls.ts";
import { make } from "../../core/platform/elements.ts";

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
  takeByEnter(presets);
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
