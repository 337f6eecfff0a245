import { rounded } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";

const MOST_HOLES = 9;

/** The clearances of a test's holes, from the tightest to the loosest; a range with more steps is cut. */
export function clearanceSteps(from: number, to: number, step: number): number[] {
  if (!(from >= 0 && to <= 2 && step > 0 && step < Infinity && to >= from)) {
    throw new Refusal("Vůle zadej od 0 do 2 mm a krok větší než 0.");
  }
  const steps: number[] = [];
  // Two that differ only beyond their labels are one.
  const finest = Math.max(step, 0.005);
  // The sum of many steps may lie a hair above the end.
  for (let clearance = from; clearance <= to + 1e-9 && steps.length < MOST_HOLES; clearance += finest) {
    const labelled = rounded(clearance, 2);
    if (labelled !== steps.at(-1)) steps.push(labelled);
  }
  if (steps.length < 2) throw new Refusal("Vzorek potřebuje aspoň dvě různé vůle.");
  return steps;
}
