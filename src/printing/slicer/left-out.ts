/** What of a model isn't in its G-code. */
import { czechNumber } from "../../core/model/numbers.ts";
import type { SliceResult } from "../printing-interface.ts";

/** Layers have a limit. The sentence for a model that goes on above the last one; empty when it doesn't. */
export function missingTop({ layers, stats }: SliceResult): string {
  const top = layers.at(-1)?.z ?? 0;
  if (stats.sizeMm[1] < top + 0.1) return "";
  return `Model má víc než ${layers.length} vrstev a G-code končí ve výšce ${czechNumber(top)} mm. Zvol vyšší vrstvu, nebo model rozděl.`;
}

/** The sentence for a model with places that no nozzle can lay; empty for all others. */
export const missingWalls = ({ thinnest }: SliceResult): string =>
  thinnest
    ? `Některá místa modelu jsou tenčí než ${czechNumber(thinnest)} mm a nevytisknou se. Zesil je, nebo model zvětši.`
    : "";
