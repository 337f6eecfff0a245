import { expect, test } from "vitest";
import { type Dice, dice, pick } from "../../../core/geometry/mesh-samples.ts";
import { Refusal } from "../../../core/model/refusal.ts";
import type { CadResult } from "../../../core/model/types.ts";
import { box, rod } from "../../recipe-samples.ts";
import type { Kernel } from "../kernel.ts";
import {
  apart,
  changedPart,
  hollow,
  joined,
  kernelFor,
  madePart,
  roundUpright,
  type Step,
  sketched,
  without,
  withoutStepOf,
} from "./sample-parts.ts";

/** A few parts for every day. More by hand: PARTS=1000 npx vitest run --project node src/cad/kernel/revision/changed-parts */
const { PARTS = "16", FIRST_PART = "0" } = process.env;

interface Block {
  readonly width: number;
  readonly height: number;
  readonly depth: number;
  /** Of the upright edges. */
  readonly radius: number;
  /** 0 for a solid block. */
  readonly wall: number;
  /** How deep the pocket is in which the tools of a solid block work; 0 without one. */
  readonly sunk: number;
}

/** What a tool is called, and the step that puts it where it belongs on any block. */
type Tool = readonly [name: string, on: (block: Block) => Step];

const between = (roll: Dice, low: number, high: number) => low + roll(2 * (high - low) + 1) / 2;
/** A place away from the edges. */
const inside = (roll: Dice) => [between(roll, -12, 12), between(roll, -7, 7)] as const;

const ANYWHERE: readonly ((roll: Dice) => Tool)[] = [
  (roll) => {
    const [[x, z], width] = [inside(roll), between(roll, 2, 5)];
    return ["drilled through", ({ height }) => without(rod(width, height + 2), [x, 0, z])];
  },
];
const IN_SOLID: readonly ((roll: Dice) => Tool)[] = [
  ...ANYWHERE,
  (roll) => {
    const [[x, z], width, deep] = [inside(roll), between(roll, 2, 5), between(roll, 2, 8)];
    return ["drilled blind", ({ height }) => without(rod(width, deep + 0.01), [x, height / 2 - deep / 2 + 0.005, z])];
  },
  (roll) => {
    const [[, z], width, side] = [inside(roll), between(roll, 4, 10), pick(roll, [1, -1])];
    return ["half-round notch", (block) => without(rod(width, block.height + 2), [(side * block.width) / 2, 0, z])];
  },
  (roll) => {
    const [[x], width, off] = [inside(roll), between(roll, 4, 10), between(roll, -1.5, 1.5)];
    return ["cradle", ({ height, depth }) => without(rod(width, depth + 2), [x, height / 2 + off, 0], [90, 0, 0])];
  },
  (roll) => {
    const [[x], width] = [inside(roll), between(roll, 3, 8)];
    const tool = ({ depth }: Block) => box(width, width, depth + 2);
    return ["V groove", (block) => without(tool(block), [x, block.height / 2, 0], [0, 0, 45])];
  },
  (roll) => {
    const [x, width, angle] = [between(roll, -5, 5), between(roll, 2, 4), pick(roll, [20, 30, 45])];
    const long = (height: number) => (height + 10) / Math.cos((angle * Math.PI) / 180);
    return ["slanted bore", ({ height }) => without(rod(width, long(height)), [x, 0, 0], [0, 0, angle])];
  },
];
const IN_POCKET: readonly ((roll: Dice) => Tool)[] = [
  ...ANYWHERE,
  (roll) => {
    const [[x, z], width, deep] = [inside(roll), between(roll, 2, 5), between(roll, 2, 6)];
    const middle = ({ height, sunk }: Block) => height / 2 - sunk - deep / 2 + 0.005;
    return ["drilled blind in the pocket", (block) => without(rod(width, deep + 0.01), [x, middle(block), z])];
  },
  (roll) => {
    const [[x, z], width, deep] = [inside(roll), between(roll, 2, 5), between(roll, 1, 3)];
    const level = ({ height, sunk }: Block) => height / 2 - sunk;
    return ["groove in the pocket", (block) => without(box(width, 2 * deep, 6), [x, level(block), z], [0, 30, 0])];
  },
];
/** It moves the middle of the part, by which the others are placed: always the last, and beside them. */
const boss = (roll: Dice): Tool => {
  const [[, z], x, width, high] = [inside(roll), pick(roll, [21, -21]), between(roll, 4, 6), between(roll, 3, 9)];
  return [
    "boss with a hole",
    ({ height }) =>
      (source, known) => {
        const whole = sketched("add", [0, 1, 0], [x, height / 2, z], { width, height: high })(source, known);
        return without(rod(width / 2, high), [x, height / 2 + high / 2 + 1, z])(whole, known);
      },
  ];
};
const IN_HOLLOW: readonly ((roll: Dice) => Tool)[] = [
  ...ANYWHERE,
  (roll) => {
    const [[x], width, reach] = [inside(roll), between(roll, 3, 8), between(roll, 0.5, 2)];
    const long = (wall: number) => wall + 2 * reach;
    return ["window", ({ depth, wall }) => without(box(width, 4, long(wall)), [x, 0, depth / 2 - wall / 2])];
  },
  (roll) => {
    const [[x], width, reach] = [inside(roll), between(roll, 3, 8), between(roll, 0.5, 2)];
    const sizes = (wall: number) => ({ width, depth: 4, height: wall + reach });
    return ["sketched window", ({ depth, wall }) => sketched("cut", [0, 0, 1], [x, 0, depth / 2], sizes(wall))];
  },
  (roll) => {
    const [[, z], width] = [inside(roll), between(roll, 2, 4)];
    return ["axle through both walls", (block) => without(rod(width, block.width + 2), [0, 0, z], [0, 0, 90])];
  },
  (roll) => {
    const [[x, z], width, high] = [inside(roll), between(roll, 3, 6), between(roll, 3, 6)];
    return [
      "post on the floor",
      ({ height, wall }) => joined(rod(width, high + 0.5), [x, wall + (high - height - 0.5) / 2, z]),
    ];
  },
];

const made = (oc: Kernel, block: Block, tools: readonly Tool[]) => {
  const { width, height, depth, radius, wall, sunk } = block;
  const pocket = sketched("cut", [0, 1, 0], [0, height / 2, 0], { width: 44, depth: 26, height: sunk });
  const second = [...(wall ? [hollow(wall)] : []), ...(sunk ? [pocket] : [])];
  return madePart(oc, box(width, height, depth), roundUpright(radius), ...second, ...tools.map(([, on]) => on(block)));
};

/** Some rolled tools miss the part, or take all of it. */
function ifDrawn(draw: () => CadResult): CadResult | undefined {
  try {
    return draw();
  } catch (thrown) {
    if (thrown instanceof Refusal) return undefined;
    throw thrown;
  }
}

const CHANGES = {
  width: [0, "size.0"],
  height: [0, "size.1"],
  depth: [0, "size.2"],
  radius: [1, "radius"],
  wall: [2, "thickness"],
  sunk: [2, "height"],
} as const;

function rolledPart(roll: Dice) {
  const [wall, sunk] = pick(roll, [
    [0, 0] as const,
    [between(roll, 1, 3), 0] as const,
    [0, between(roll, 1, 6)] as const,
  ]);
  const block = {
    ...{ width: between(roll, 60, 90), height: between(roll, 14, 40), depth: between(roll, 30, 60) },
    ...{ radius: between(roll, 1, 4), wall, sunk },
  };
  const tools = Array.from({ length: 1 + roll(3) }, () =>
    pick(roll, wall ? IN_HOLLOW : sunk ? IN_POCKET : IN_SOLID)(roll),
  );
  if (!wall && !sunk && roll(3) === 0) tools.push(boss(roll));
  const second = [...(wall ? (["wall"] as const) : []), ...(sunk ? (["sunk", "sunk"] as const) : [])];
  const size = pick(roll, ["width", "height", "depth", "radius", ...second] as const);
  const isSmall = size === "wall" || size === "radius" || size === "sunk";
  // Without any depth the pocket is deleted.
  const small = size === "sunk" && roll(3) === 0 ? 0 : between(roll, 1, 5);
  const value = isSmall ? small : Math.round(block[size] * (0.8 + roll(90) / 100));
  return { block, tools, size, value };
}

test.for(Array.from({ length: Number(PARTS) }, (_, index) => Number(FIRST_PART) + index))(
  "a part changed equals the part drawn anew: part %i",
  async (seed, { skip }) => {
    const { block, tools, size, value } = rolledPart(dice(seed));
    const oc = await kernelFor(seed);
    const story = `${JSON.stringify(block)}, ${tools.map(([name]) => name).join(", ")}; ${size} ${value}`;
    const [old, anew] = [block, { ...block, [size]: value }].map((each) => ifDrawn(() => made(oc, each, tools)));
    if (!old || !anew) return skip("No such part can be drawn.");
    const [step, path] = CHANGES[size];
    const changed = value ? changedPart(oc, old, step, { [path]: value }) : withoutStepOf(oc, old, step);
    expect({ story, volume: changed.volume, faces: changed.faces.length }).toEqual({
      ...{ story, volume: expect.closeTo(anew.volume, 1), faces: anew.faces.length },
    });
    expect(apart(changed, anew), story).toBeLessThan(2e-3);
    if (!value) return;
    // There and back again it is the old one.
    const back = changedPart(oc, changed, step, { [path]: block[size] });
    expect(back.volume, story).toBeCloseTo(old.volume, 1);
    expect(apart(back, old), story).toBeLessThan(2e-3);
  },
);
