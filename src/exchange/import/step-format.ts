import type { ImportStep, StepImportOptions } from "../../cad/cad-interface.ts";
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
    return {
      rawSize: result.rawSize,
      triangles: result.totalTriangles,
      parts,
      remark: result.leftOut ? `Soubor má víc těles, než jde najednou vložit. Vynecháno těles: ${result.leftOut}.` : "",
      bodies: (options) => prepareSTEPBodies(result, options),
      done:
        parts === 1
          ? "STEP převeden (1 díl). Můžeš exportovat STL, 3MF i GLB."
          : `STEP převeden (${parts} dílů). Můžeš exportovat STL, 3MF i GLB.`,
    };
  },
});
