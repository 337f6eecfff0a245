import { bench } from "vitest";
import { autoConstraints, solve } from "../src/cad/sketcher/constraints.ts";
import type { Vec2 } from "../src/core/model/types.ts";

/** Stairs up and down again: every side is tied to an axis. */
const stairs = Array.from({ length: 200 }, (_, i): Vec2 => {
  const step = i < 100 ? i : 199 - i;
  return i < 100
    ? [Math.ceil(step / 2) * 4, Math.floor(step / 2) * 4]
    : [Math.floor(step / 2) * 4, Math.ceil(step / 2) * 4 + 20];
});
const constraints = [...autoConstraints(stairs), { type: "fix", point: 60, at: [131, 118] } as const];

bench("drag a corner of a sketch with 200 points", () => {
  if (!solve(stairs, constraints, { weights: [1000], iterations: 30 }).ok) throw new Error("Not solved");
});
