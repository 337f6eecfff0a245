/*
 * Describes STEP to the import dialog: its texts, its quality levels and how a file becomes a
 * model. Reading is left to the importStep that is passed in, and the result is kept in a closure
 * until the dialog asks for bodies. What was left out or is in doubt becomes a list of remarks,
 * and the first of them also ends the closing message.
 */
import type { ImportStep, StepImportOptions, StepImportResult } from "../../cad/cad-interface.ts";
import { counted } from "../../core/model/phrases.ts";
import type { ModelFormat } from "./model-format.ts";
import { prepareSTEPBodies } from "./step-bodies.ts";

/** The exact kernel belongs to another room. */
export interface StepReader {
  readonly importStep: ImportStep;
}

/** How far the triangles may lie off the true surface, and how far neighbours on a curve may turn. */
const STEP_PRESETS: Readonly<Record<"fast" | "standard" | "fine", StepImportOptions>> = {
  fast: { tolerance: 0.25, angularTolerance: 0.45 },
  standard: { tolerance: 0.08, angularTolerance: 0.25 },
  fine: { tolerance: 0.025, angularTolerance: 0.14 },
};

/**
 * Looks at own keys only, so a name that objects inherit, such as "toString", isn't taken for a
 * preset. Anything unknown is read as "standard".
 */
const isPreset = (quality: string): quality is keyof typeof STEP_PRESETS => Object.hasOwn(STEP_PRESETS, quality);

export const stepFormat = ({ importStep }: StepReader): ModelFormat => ({
  title: "Import STEP → 3D / STL",
  unnamed: "Import STEP",
  tooLarge: "Vyber soubor .step / .stp do 25 MB.",
  opening: "Načítám STEP soubor…",
  reading: "Načítám STEP v přesném CAD jádru…",
  hasQuality: true,
  async read(file, quality, signal) {
    // The file itself stays here: another quality reads it again.
    const result = await importStep(file.slice(), STEP_PRESETS[isPreset(quality) ? quality : "standard"], signal);
    const parts = result.parts.length;
    const remarks = remarksOn(result);
    // Without remarks the default sentence is used, so the message never ends in undefined.
    const [outcome = "Můžeš exportovat STL, 3MF i GLB."] = remarks;
    return {
      rawSize: result.rawSize,
      triangles: result.totalTriangles,
      parts,
      remarks,
      // Runs only when the person submits, so a new unit, axis or scale needs no second reading of
      // the file.
      bodies: (options) => prepareSTEPBodies(result, options),
      done: `STEP převeden (${counted(parts, "part")}). ${outcome}`,
    };
  },
});

/** What matters most comes first. */
function remarksOn({ parts, leftOut, unread, loose }: StepImportResult): string[] {
  // Counted from 1 to match the numbers that partName gives: if the second and fourth of four
  // parts are open, the remark names 2 and 4.
  const open = parts.flatMap(({ isClosed }, i) => (isClosed ? [] : [i + 1]));
  const remarks = [];
  if (unread) remarks.push(`Těles, která nešlo přečíst: ${unread}.`);
  if (leftOut) remarks.push(`Soubor má víc těles, než jde najednou vložit. Vynecháno těles: ${leftOut}.`);
  // A lone part has no number in its name, so the remark doesn't give one either.
  if (open.length && parts.length === 1) remarks.push("Povrch dílu není uzavřený, chybí v něm plocha.");
  else if (open.length) remarks.push(`Povrch není uzavřený, chybí v něm plocha: díl ${open.join(", ")}.`);
  if (loose) remarks.push(`Vynecháno čar a rovných ploch, které nepatří k žádnému tělesu: ${loose}.`);
  return remarks;
}
