/** What is known of the parts' grams and hours: as they were estimated, or as the whole model was sliced. */
import type { SlicedPrint } from "../../printing/printing-interface.ts";
import type { PartEstimate } from "./quote-lines.ts";

type Figures = ReadonlyMap<string, PartEstimate>;

export function createPartFigures() {
  const estimates = new Map<string, PartEstimate>();
  let ids: readonly string[] = [];
  let sliced: SlicedPrint | undefined;

  return {
    /** `print` says what all parts take together. */
    begin(parts: readonly string[], print: SlicedPrint | undefined) {
      estimates.clear();
      ids = parts;
      sliced = print;
      const [only, ...others] = parts;
      // There is nothing to share.
      if (print && only && !others.length) estimates.set(only, { grams: print.grams, hours: print.hours });
    },
    add(id: string, estimate: PartEstimate) {
      estimates.set(id, estimate);
    },
    /** The part is to be printed from something else, so the model was sliced for another print. */
    forget(id: string) {
      estimates.delete(id);
      sliced = undefined;
    },
    clear() {
      estimates.clear();
      sliced = undefined;
    },
    isEstimated: (id: string): boolean => estimates.has(id),
    /** Undefined once the print is another one. */
    get sliced() {
      return sliced;
    },
    /** As far as they can be said. */
    known(): Figures {
      if (!sliced) return estimates;
      return ids.every((id) => estimates.has(id)) ? asSliced(estimates, sliced) : new Map();
    },
  };
}

/** The slicer lays other lines than the estimate, which knows only how the parts share them. */
function asSliced(estimates: Figures, print: SlicedPrint): Figures {
  const factor = (name: "grams" | "hours") => {
    const estimated = [...estimates.values()].reduce((sum, estimate) => sum + estimate[name], 0);
    return estimated > 0 ? print[name] / estimated : 1;
  };
  const [grams, hours] = [factor("grams"), factor("hours")];
  return new Map(
    Array.from(estimates, ([id, each]) => [id, { ...each, grams: each.grams * grams, hours: each.hours * hours }]),
  );
}
