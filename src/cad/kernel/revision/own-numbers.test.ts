/**
 * A person changes the own sizes of a step, its place, or a parameter that several steps share. Plain sums say what the part
 * must be: each thing is described as one would describe it (a hole 12 mm deep, a post 20 mm high) and drawn anew.
 */
import { expect, test } from "vitest";
import { type Dice, dice, pick } from "../../../core/geometry/mesh-samples.ts";
import { add, subtract } from "../../../core/geometry/vectors.ts";
import { Refusal } from "../../../core/model/refusal.ts";
import type { CadResult, RecipeNode, Vec3 } from "../../../core/model/types.ts";
import { historySteps, valueAt, withValues } from "../../history/history-steps.ts";
import { box, cut, placed, rod, union } from "../../recipe-samples.ts";
import type { Kernel } from "../kernel.ts";
import { analyzeRecipe } from "../recipe-analyze.ts";
import { apart, hollow, isSame, kernelFor, madePart, type Step } from "./sample-parts.ts";

/** A few for every day. More by hand: CHANGES=1000 npx vitest run --project node src/cad/kernel/revision/own-numbers */
const { CHANGES = "16", FIRST_CHANGE = "0" } = process.env;

interface Plate {
  readonly width: number;
  readonly height: number;
  readonly depth: number;
  /** 0 for a solid one. */
  readonly wall: number;
}

/** The numbers by which a person would describe a thing on the plate. */
type Sizes = Readonly<Record<string, number>>;

interface Thing {
  readonly sizes: Sizes;
  /** Its steps, in the plate's own frame. */
  draw(plate: Plate, sizes: Sizes): Drawn[];
  readonly edits: readonly Edit[];
}

interface Drawn {
  readonly mode: "cut" | "add";
  readonly tool: RecipeNode;
  readonly at: Vec3;
  readonly rot?: Vec3;
  /** Drawn on the face at this level instead; the tool only says how large. */
  readonly sketch?: {
    readonly level: number;
    readonly width: number;
    readonly depth?: number;
    readonly height: number;
  };
}

/** What is typed into a step, as differences, and what that makes of the thing; undefined where it must be refused. */
interface Edit {
  readonly name: string;
  readonly step: number;
  readonly typed: Readonly<Record<string, number>>;
  next(sizes: Sizes, plate: Plate, before: Plate): Sizes | undefined;
}

const half = (roll: Dice, low: number, high: number) => low + roll(2 * (high - low) + 1) / 2;
const signed = (roll: Dice, most: number) => pick(roll, [1, -1]) * half(roll, 0.5, most);

const LENGTH = "right.source.size.1";
const across = (by: number) => ({ "right.source.size.0": by, "right.source.size.2": by });

function blindHole(roll: Dice, x: number): Thing {
  const [by, wider, aside] = [signed(roll, 6), half(roll, 0.5, 2), signed(roll, 3)];
  const sizes = {
    x,
    z: half(roll, -8, 8),
    bore: half(roll, 3, 7),
    deep: half(roll, 4, 9),
    over: pick(roll, [0.01, 0.01, 1, 3]),
  };
  const deeper = (now: Sizes, more: number) =>
    now.deep! + more > 0.05 ? { ...now, deep: now.deep! + more } : undefined;
  return {
    sizes,
    draw: ({ height }, { x, z, bore, deep, over }) => [
      { mode: "cut", tool: rod(bore!, deep! + over!), at: [x!, height / 2 + (over! - deep!) / 2, z!] },
    ],
    edits: [
      { name: "hole deeper", step: 0, typed: { [LENGTH]: by }, next: (now) => deeper(now, by) },
      { name: "hole wider", step: 0, typed: across(wider), next: (now) => ({ ...now, bore: now.bore! + wider }) },
      {
        name: "hole deeper, wider and aside",
        step: 0,
        typed: { [LENGTH]: by, ...across(wider), "right.pos.0": aside },
        next: (now) => deeper({ ...now, bore: now.bore! + wider, x: now.x! + aside }, by),
      },
      {
        name: "hole put lower, and longer",
        step: 0,
        // Its place is typed: the tool is meant to be there.
        typed: { [LENGTH]: 4, "right.pos.1": -1 },
        next: (now, { height }, before) => {
          const raised = (height - before.height) / 2;
          const over = now.over! + 1 - raised;
          return over > -0.01 ? { ...now, deep: now.deep! + 3 + raised, over } : undefined;
        },
      },
    ],
  };
}

function throughHole(roll: Dice, x: number): Thing {
  const by = signed(roll, 5);
  const sizes = { x, z: half(roll, -8, 8), bore: half(roll, 3, 7), above: half(roll, 1, 4), below: half(roll, 1, 4) };
  return {
    sizes,
    draw: ({ height }, { x, z, bore, above, below }) => [
      { mode: "cut", tool: rod(bore!, height + above! + below!), at: [x!, (above! - below!) / 2, z!] },
    ],
    edits: [
      {
        name: "through hole longer or shorter",
        step: 0,
        typed: { [LENGTH]: by },
        next: (now, { height }, before) =>
          now.above! + now.below! + by > height - before.height - 0.01 ? now : undefined,
      },
      { name: "through hole wider", step: 0, typed: across(1.5), next: (now) => ({ ...now, bore: now.bore! + 1.5 }) },
    ],
  };
}

function post(roll: Dice, x: number): Thing {
  const [by, wider, aside] = [signed(roll, 9), half(roll, 0.5, 4), signed(roll, 3)];
  const isRound = roll(2) === 0;
  const sizes = {
    x,
    z: half(roll, -6, 6),
    wide: half(roll, 5, 9),
    high: half(roll, 5, 14),
    sunk: pick(roll, [0, 0, 0.5, 3]),
  };
  const higher = (now: Sizes) => (now.high! + by > 0.05 ? { ...now, high: now.high! + by } : undefined);
  return {
    sizes,
    draw: ({ height }, { x, z, wide, high, sunk }) => {
      const long = high! + sunk!;
      const tool = isRound ? rod(wide!, long) : box(wide!, long, wide!);
      return [{ mode: "add", tool, at: [x!, height / 2 + (high! - sunk!) / 2, z!] }];
    },
    edits: [
      { name: "post higher", step: 0, typed: { [LENGTH]: by }, next: higher },
      { name: "post wider", step: 0, typed: across(wider), next: (now) => ({ ...now, wide: now.wide! + wider }) },
      {
        name: "post higher, wider and aside",
        step: 0,
        typed: { [LENGTH]: by, ...across(wider), "right.pos.0": aside },
        next: (now) => higher({ ...now, wide: now.wide! + wider, x: now.x! + aside }),
      },
    ],
  };
}

/** A bar that is level with an end of the plate, or a step that is cut there. */
function rail(roll: Dice, side: 1 | -1): Thing {
  const [by, wider] = [signed(roll, 4), signed(roll, 3)];
  const isCut = roll(2) === 0;
  const sizes = { wide: half(roll, 4, 8), high: half(roll, 5, 9), long: half(roll, 8, 20), z: half(roll, -3, 3) };
  const over = isCut ? 1 : 0;
  return {
    sizes,
    draw: ({ width, height }, { wide, high, long, z }) => [
      {
        mode: isCut ? "cut" : "add",
        tool: box(wide! + over, high! + over, long!),
        at: [side * (width / 2 + (over - wide!) / 2), height / 2 + ((isCut ? -1 : 1) * (high! - over)) / 2, z!],
      },
    ],
    edits: [
      { name: "rail higher", step: 0, typed: { [LENGTH]: by }, next: (now) => ({ ...now, high: now.high! + by }) },
      {
        name: "rail wider",
        step: 0,
        typed: { "right.source.size.0": wider },
        next: (now) => ({ ...now, wide: now.wide! + wider }),
      },
      {
        name: "rail longer",
        step: 0,
        typed: { "right.source.size.2": 3 },
        next: (now) => ({ ...now, long: now.long! + 3 }),
      },
    ],
  };
}

/** A hole from the side. */
function sideHole(roll: Dice, side: 1 | -1): Thing {
  const by = signed(roll, 5);
  const sizes = { y: half(roll, -1, 1), z: half(roll, -6, 6), deep: half(roll, 6, 10) };
  return {
    sizes,
    draw: ({ width }, { y, z, deep }) => [
      {
        mode: "cut",
        tool: rod(3, deep! + 0.01),
        at: [side * (width / 2 + (0.01 - deep!) / 2), y!, z!],
        rot: [0, 0, 90],
      },
    ],
    edits: [
      { name: "side hole deeper", step: 0, typed: { [LENGTH]: by }, next: (now) => ({ ...now, deep: now.deep! + by }) },
    ],
  };
}

/** A boss or a pocket that was drawn on the plate, with a hole in it; not always in its middle. */
function drawnWithHole(roll: Dice, x: number): Thing {
  const isPocket = roll(3) === 0;
  const [wider, aside, higher] = [half(roll, 0.5, 4), signed(roll, 4), signed(roll, 2)];
  const sizes = {
    ...{ x, z: half(roll, -6, 6), wide: half(roll, 10, 14), high: isPocket ? half(roll, 2.5, 4) : half(roll, 4, 9) },
    ...{ dx: pick(roll, [0, 0, 1.5, -2]), dz: pick(roll, [0, 0, 1]), deep: pick(roll, [2, 3]) },
  };
  const moved = (now: Sizes) => ({ ...now, x: now.x! + aside });
  const grown = (now: Sizes) => ({ ...now, wide: now.wide! + wider });
  return {
    sizes,
    draw: ({ height }, { x, z, wide, high, dx, dz, deep }) => {
      const floor = height / 2 + (isPocket ? -high! : high!);
      return [
        {
          mode: isPocket ? "cut" : "add",
          tool: box(1, 1, 1),
          at: [x!, height / 2, z!],
          sketch: { level: height / 2, width: wide!, height: high! },
        },
        { mode: "cut", tool: rod(3, deep! + 0.01), at: [x! + dx!, floor + (0.01 - deep!) / 2, z! + dz!] },
      ];
    },
    edits: [
      { name: "boss wider", step: 0, typed: { width: wider, depth: wider }, next: grown },
      { name: "boss aside", step: 0, typed: { u: aside }, next: moved },
      {
        name: "boss wider and aside",
        step: 0,
        typed: { width: wider, depth: wider, u: aside },
        next: (now) => grown(moved(now)),
      },
      {
        name: "boss higher",
        step: 0,
        typed: { height: higher },
        next: (now) => ({ ...now, high: now.high! + higher }),
      },
      {
        name: "hole in boss deeper",
        step: 1,
        typed: { [LENGTH]: -1 },
        next: (now) => ({ ...now, deep: now.deep! - 1 }),
      },
    ],
  };
}

/** The same joined: a block that stands on the plate, with a hole in it. */
function postWithHole(roll: Dice, x: number): Thing {
  const [wider, aside, higher] = [half(roll, 0.5, 4), signed(roll, 4), signed(roll, 2)];
  const isRound = roll(2) === 0;
  const sizes = {
    ...{ x, z: half(roll, -6, 6), wide: half(roll, 10, 14), high: half(roll, 4, 9) },
    ...{ dx: pick(roll, [0, 0, 1.5, -2]), dz: pick(roll, [0, 0, 1]), deep: pick(roll, [2, 3]) },
  };
  const moved = (now: Sizes) => ({ ...now, x: now.x! + aside });
  const grown = (now: Sizes) => ({ ...now, wide: now.wide! + wider });
  return {
    sizes,
    draw: ({ height }, { x, z, wide, high, dx, dz, deep }) => [
      {
        mode: "add",
        tool: isRound ? rod(wide!, high!) : box(wide!, high!, wide!),
        at: [x!, (height + high!) / 2, z!],
      },
      { mode: "cut", tool: rod(3, deep! + 0.01), at: [x! + dx!, height / 2 + high! + (0.01 - deep!) / 2, z! + dz!] },
    ],
    edits: [
      { name: "block wider", step: 0, typed: across(wider), next: grown },
      {
        name: "block wider and aside",
        step: 0,
        typed: { ...across(wider), "right.pos.0": aside },
        next: (now) => grown(moved(now)),
      },
      {
        name: "block higher",
        step: 0,
        typed: { [LENGTH]: higher },
        next: (now) => ({ ...now, high: now.high! + higher }),
      },
    ],
  };
}

/** A post or a wall across, on the floor of a hollow part. */
function onFloor(roll: Dice, x: number): Thing {
  const [by, wider] = [signed(roll, 2), half(roll, 0.5, 2)];
  const isAcross = roll(2) === 0;
  const sizes = { x, z: half(roll, -6, 6), wide: half(roll, 2, 6), high: half(roll, 3, 4) };
  return {
    sizes,
    draw: ({ height, depth, wall }, { x, z, wide, high }) => {
      const tool = isAcross ? box(wide!, high! + 0.5, depth - wall) : rod(wide!, high! + 0.5);
      return [{ mode: "add", tool, at: [x!, wall + (high! - 0.5 - height) / 2, isAcross ? 0 : z!] }];
    },
    edits: [
      {
        name: "wall on the floor higher",
        step: 0,
        typed: { [LENGTH]: by },
        next: (now) => ({ ...now, high: now.high! + by }),
      },
      {
        name: "wall on the floor thicker",
        step: 0,
        typed: isAcross ? { "right.source.size.0": wider } : across(wider),
        next: (now) => ({ ...now, wide: now.wide! + wider }),
      },
    ],
  };
}

function windowInWall(roll: Dice, x: number): Thing {
  const [by, wider] = [half(roll, 0.5, 3), signed(roll, 3)];
  const sizes = { x, wide: half(roll, 4, 9), high: half(roll, 2, 3), out: half(roll, 1, 3), within: half(roll, 1, 3) };
  return {
    sizes,
    draw: ({ depth, wall }, { x, wide, high, out, within }) => [
      {
        mode: "cut",
        tool: box(wide!, high!, wall + out! + within!),
        at: [x!, 1.5, (depth - wall + out! - within!) / 2],
      },
    ],
    edits: [
      { name: "window longer", step: 0, typed: { "right.source.size.2": by }, next: (now) => now },
      {
        name: "window wider",
        step: 0,
        typed: { "right.source.size.0": wider },
        next: (now) => ({ ...now, wide: now.wide! + wider }),
      },
    ],
  };
}

/** A block that stands on the bed beside the plate and touches it, and a hole from side to side through both. */
function besidePlate(roll: Dice, side: 1 | -1): Thing {
  const [higher, wider, longer] = [signed(roll, 1), half(roll, 0.5, 6), signed(roll, 4)];
  // What is lower than the other holds the hole.
  const isLow = roll(2) === 0;
  const high = isLow ? half(roll, 8.5, 9) : half(roll, 50, 56);
  const sizes = { wide: half(roll, 8, 20), high, long: half(roll, 16, 30), z: half(roll, -2, 2) };
  const [z, over] = [half(roll, -3, 3), half(roll, 1, 3)];
  return {
    sizes,
    draw: ({ width, height }, { wide, high, long, z: middle }) => [
      {
        mode: "add",
        tool: box(wide!, high!, long!),
        at: [(side * (width + wide!)) / 2, (high! - height) / 2, middle!],
      },
      {
        mode: "cut",
        tool: rod(3, width + wide! + 2 * over),
        at: [(side * wide!) / 2, isLow ? 2.5 - height / 2 : 1, z],
        rot: [0, 0, 90],
      },
    ],
    edits: [
      {
        name: "block beside the plate higher",
        step: 0,
        typed: { [LENGTH]: higher },
        next: (now) => ({ ...now, high: now.high! + higher }),
      },
      {
        name: "block beside the plate wider",
        step: 0,
        typed: { "right.source.size.0": wider },
        next: (now) => ({ ...now, wide: now.wide! + wider }),
      },
      {
        name: "block beside the plate longer",
        step: 0,
        typed: { "right.source.size.2": longer },
        next: (now) => ({ ...now, long: now.long! + longer }),
      },
      {
        name: "block beside the plate higher and wider",
        step: 0,
        typed: { [LENGTH]: higher, "right.source.size.0": wider },
        next: (now) => ({ ...now, high: now.high! + higher, wide: now.wide! + wider }),
      },
    ],
  };
}

/** What is as high as its neighbour goes on being so. With this, in mm, nothing is by chance. */
const ODD = 0.1;

/** Two blocks in a row beside the plate; whatever becomes of the first one, the second goes on touching it. */
function rowBesidePlate(roll: Dice, side: 1 | -1): Thing {
  const [higher, wider] = [signed(roll, 2), signed(roll, 4)];
  const sizes = {
    ...{ first: half(roll, 8, 16), high: half(roll, 4, 11) + ODD },
    ...{ second: half(roll, 8, 16), low: half(roll, 4, 11) + 2 * ODD },
    ...{ z: half(roll, -3, 3), long: half(roll, 10, 20) },
  };
  return {
    sizes,
    draw: ({ width, height }, { first, high, second, low, z, long }) => [
      {
        mode: "add",
        tool: box(first!, high!, 26),
        at: [(side * (width + first!)) / 2, (high! - height) / 2, 0],
      },
      {
        mode: "add",
        tool: box(second!, low!, long!),
        at: [side * (width / 2 + first! + second! / 2), (low! - height) / 2, z!],
      },
    ],
    edits: [
      {
        name: "first of two blocks wider",
        step: 0,
        typed: { "right.source.size.0": wider },
        next: (now) => ({ ...now, first: now.first! + wider }),
      },
      {
        name: "first of two blocks higher",
        step: 0,
        typed: { [LENGTH]: higher },
        next: (now) => ({ ...now, high: now.high! + higher }),
      },
      {
        name: "second of two blocks higher and wider",
        step: 1,
        typed: { [LENGTH]: higher, "right.source.size.0": wider },
        next: (now) => ({ ...now, low: now.low! + higher, second: now.second! + wider }),
      },
    ],
  };
}

/** A block that was turned on the bed and pushed into an end of the plate. */
function turnedBesidePlate(roll: Dice, side: 1 | -1): Thing {
  const higher = signed(roll, 3);
  const sizes = {
    wide: half(roll, 12, 18),
    high: half(roll, 5, 30) + ODD,
    z: half(roll, -4, 4),
    out: half(roll, 1, 3),
  };
  const turn = pick(roll, [20, 30, 45]);
  return {
    sizes,
    draw: ({ width, height }, { wide, high, z, out }) => [
      {
        mode: "add",
        tool: box(wide!, high!, wide!),
        at: [side * (width / 2 + out!), (high! - height) / 2, z!],
        rot: [0, turn, 0],
      },
    ],
    edits: [
      {
        name: "turned block higher",
        step: 0,
        typed: { [LENGTH]: higher },
        next: (now) => ({ ...now, high: now.high! + higher }),
      },
    ],
  };
}

/** A groove along the plate, with a tool that stands on its edge. */
function edgedGroove(roll: Dice): Thing {
  const [by, aside] = [signed(roll, 2), signed(roll, 5)];
  const sizes = { x: half(roll, -20, 20), wide: half(roll, 5, 9), over: half(roll, -1, 1) };
  return {
    sizes,
    draw: ({ height, depth }, { x, wide, over }) => [
      { mode: "cut", tool: box(wide!, wide!, depth + 4), at: [x!, height / 2 + over!, 0], rot: [0, 0, 45] },
    ],
    edits: [
      {
        name: "groove wider",
        step: 0,
        typed: { "right.source.size.0": by, [LENGTH]: by },
        next: (now) => ({ ...now, wide: now.wide! + by }),
      },
      {
        name: "groove aside",
        step: 0,
        typed: { "right.pos.0": aside },
        next: (now) => ({ ...now, x: now.x! + aside }),
      },
    ],
  };
}

/** An end of the plate that slants down, and a hole drilled into the slope from above. */
function inSlope(roll: Dice, side: 1 | -1): Thing {
  const [by, wider] = [signed(roll, 1.5), half(roll, 0.5, 2)];
  const isThrough = roll(3) === 0;
  const sizes = { bore: half(roll, 2, 3), deep: half(roll, 9, 10), z: half(roll, -8, 8), x: half(roll, 5, 6) };
  const slant = pick(roll, [15, 25]);
  const turn = (slant * Math.PI) / 180;
  return {
    sizes,
    draw: ({ width, height }, { bore, deep, z, x }) => {
      const [top, bottom] = [height / 2 + 1, isThrough ? -height / 2 - 1 : height / 2 - deep!];
      const edge = width / 2 - 12;
      return [
        {
          mode: "cut",
          tool: box(60, 20, 80),
          at: [side * (edge + 10 * Math.sin(turn)), height / 2 + 10 * Math.cos(turn), 0],
          rot: [0, 0, -side * slant],
        },
        { mode: "cut", tool: rod(bore!, top - bottom), at: [side * (width / 2 - x!), (top + bottom) / 2, z!] },
      ];
    },
    edits: [
      {
        name: "hole in a slope deeper",
        step: 1,
        typed: { [LENGTH]: isThrough ? Math.abs(by) : by },
        next: (now) => ({ ...now, deep: now.deep! + by }),
      },
      {
        name: "hole in a slope wider",
        step: 1,
        typed: across(wider),
        next: (now) => ({ ...now, bore: now.bore! + wider }),
      },
    ],
  };
}

/** Draws step by step; what the tools stand on is moved to the origin after each, as the app does. */
function drawn(oc: Kernel, { width, height, depth, wall }: Plate, tools: readonly Drawn[]): CadResult {
  const options = { normalizeResult: true };
  let known = madePart(oc, box(width, height, depth), ...(wall ? [hollow(wall)] : []));
  let shift: Vec3 = [0, 0, 0];
  for (const tool of tools) {
    known = analyzeRecipe(oc, stepOf(tool, shift)(known.root, known), options);
    shift = add(shift, known.origin);
  }
  return known;
}

const stepOf =
  ({ mode, tool, at, rot, sketch }: Drawn, shift: Vec3): Step =>
  (source, { faces }) => {
    const place = subtract(at, shift);
    if (!sketch) return (mode === "cut" ? cut : union)(source, placed(tool, place, rot));
    const face = faces.find(({ normal, center }) => normal && isSame(normal[1], 1) && isSame(center[1], place[1]))!;
    const { center, normal, middle = center, u, v } = face;
    const from = subtract(place, center);
    const along = (direction: Vec3) => from[0] * direction[0] + from[1] * direction[1] + from[2] * direction[2];
    const { width, depth = width, height } = sketch;
    const sizes = { width, depth, height, u: along(u!), v: along(v!) };
    return { kind: "feature", source, mode, profile: "rectangle", face: { center, normal: normal!, middle }, ...sizes };
  };

const ALONE = [besidePlate, inSlope, rowBesidePlate, turnedBesidePlate, edgedGroove];

interface Change {
  readonly name: string;
  readonly plate: Plate;
  readonly things: readonly (Sizes | undefined)[];
  /** What is typed, or comes of a parameter: differences by step. */
  readonly typed: ReadonlyMap<number, Sizes>;
  readonly bound: readonly string[];
}

function rolledChange(seed: number) {
  const roll = dice(seed);
  const isBesides = seed % 5 === 4;
  const wall = isBesides ? 0 : pick(roll, [0, 0, 2, 3]);
  const plate = { width: half(roll, 100, 120), height: half(roll, 12, 24), depth: half(roll, 34, 50), wall };
  const inner = wall ? [onFloor, windowInWall] : [blindHole, throughHole, post, drawnWithHole, postWithHole];
  const outer = wall ? [] : [rail, sideHole];
  const things = isBesides
    ? [pick(roll, ALONE)(roll, pick(roll, [1, -1]))]
    : [
        ...[-22, 0, 22].filter(() => roll(3) > 0).map((x) => pick(roll, inner)(roll, x)),
        ...([1, -1] as const).filter(() => outer.length && roll(2) > 0).map((side) => pick(roll, outer)(roll, side)),
      ];
  if (!things.length) things.push(pick(roll, inner)(roll, 0));
  const counts = things.map((thing) => thing.draw(plate, thing.sizes).length);
  const firstOf = (index: number) => (wall ? 2 : 1) + counts.slice(0, index).reduce((sum, count) => sum + count, 0);
  const index = roll(things.length);
  const edit = pick(roll, things[index]!.edits);
  const step = firstOf(index) + edit.step;
  const own: Change = {
    name: edit.name,
    plate,
    things: things.map(({ sizes }, each) => (each === index ? edit.next(sizes, plate, plate) : sizes)),
    typed: new Map([[step, edit.typed]]),
    bound: [],
  };
  if (isBesides && roll(3) === 0) {
    const [size, path] = pick(roll, [
      ["width", "size.0"],
      ["height", "size.1"],
      ["depth", "size.2"],
    ] as const);
    const by = half(roll, 1, 6);
    const larger = { ...plate, [size]: plate[size] + by };
    const change: Change = {
      name: `${size} of the plate`,
      plate: larger,
      things: things.map(({ sizes }) => sizes),
      typed: new Map([[0, { [path]: by }]]),
      bound: [],
    };
    return { plate, things, change };
  }
  // A third of the changes come of a parameter that the plate uses, too.
  if (roll(3) > 0) return { plate, things, change: own };
  const by = Object.values(edit.typed)[0]!;
  // Beside a wall that becomes as much thicker as the part becomes wider, the floor moves as a whole, and takes things along.
  const movesFloor = edit.name === "wall on the floor thicker";
  const size = pick(roll, [
    ...(movesFloor ? [] : (["width"] as const)),
    "height",
    "depth",
    ...(wall && wall + by > 0.5 ? (["wall"] as const) : []),
  ] as const);
  const path = { width: "size.0", height: "size.1", depth: "size.2", wall: "thickness" }[size];
  const carrier = size === "wall" ? 1 : 0;
  const larger = { ...plate, [size]: plate[size] + by };
  const change = {
    ...{ name: `${edit.name}, with the ${size} of the plate`, plate: larger },
    things: things.map(({ sizes }, each) => (each === index ? edit.next(sizes, larger, plate) : sizes)),
    typed: new Map([
      [carrier, { [path]: by }],
      [step, edit.typed],
    ]),
    bound: [`${carrier}|${path}`, ...Object.keys(edit.typed).map((each) => `${step}|${each}`)],
  };
  return { plate, things, change };
}

function changed(
  oc: Kernel,
  { root }: CadResult,
  { typed, bound }: Pick<Change, "typed" | "bound">,
  direction: 1 | -1,
) {
  const next = [...typed].reduce((tree, [index, differences]) => {
    const { node, path } = historySteps(tree)[index]!;
    const values = Object.entries(differences).map(([place, by]) => [
      place,
      Number(valueAt(node, place)) + direction * by,
    ]);
    return withValues(tree, path, Object.fromEntries(values));
  }, root);
  return analyzeRecipe(oc, next, { normalizeResult: true, revises: { before: root, bound } });
}

function unlessRefused(work: () => CadResult): CadResult | Refusal {
  try {
    return work();
  } catch (thrown) {
    if (thrown instanceof Refusal) return thrown;
    throw thrown;
  }
}

const mapped = (sizes: Sizes, change: (value: number) => number): Sizes =>
  Object.fromEntries(Object.entries(sizes).map(([name, value]) => [name, change(value)]));

const summary = (part: CadResult | Refusal, like: CadResult | Refusal) =>
  part instanceof Refusal
    ? { refusal: part.message }
    : { volume: part.volume, faces: part.faces.length, isAlike: like instanceof Refusal || apart(part, like) < 2e-3 };
const wanted = (part: CadResult | Refusal) =>
  part instanceof Refusal
    ? { refusal: expect.any(String) }
    : { volume: expect.closeTo(part.volume, 1), faces: part.faces.length, isAlike: true };

test.for(Array.from({ length: Number(CHANGES) }, (_, index) => Number(FIRST_CHANGE) + index))(
  "own numbers of a step are changed as if it had been drawn so: change %i",
  async (seed, { skip }) => {
    const { plate, things, change } = rolledChange(seed);
    const oc = await kernelFor(seed);
    const part = (on: Plate, sizes: readonly (Sizes | undefined)[]) =>
      sizes.every((each) => each !== undefined)
        ? unlessRefused(() =>
            drawn(
              oc,
              on,
              things.flatMap((thing, index) => thing.draw(on, sizes[index]!)),
            ),
          )
        : new Refusal("Nothing is left of it.");
    const old = part(
      plate,
      things.map(({ sizes }) => sizes),
    );
    if (old instanceof Refusal) return skip("No such part can be drawn.");
    const anew = part(change.plate, change.things);
    const story = `${change.name}; ${JSON.stringify({ plate, things: things.map(({ sizes }) => sizes), typed: [...change.typed] })}`;
    const next = unlessRefused(() => changed(oc, old, change, 1));
    expect(summary(next, anew), story).toEqual(wanted(anew));
    if (next instanceof Refusal || anew instanceof Refusal) return;
    // There and back again it is the old one.
    const back = unlessRefused(() => changed(oc, next, change, -1));
    expect(summary(back, old), `back: ${story}`).toEqual(wanted(old));

    // So it is in any order, with the plate changed in between.
    if (change.bound.length) return;
    const roll = dice(seed + 1e6);
    // As long as it was before, a hole doesn't go through a higher plate.
    const isThrough = change.name === "through hole longer or shorter";
    const [size, by] = [
      pick(roll, isThrough ? ["size.0", "size.2"] : ["size.0", "size.1", "size.2"]),
      pick(roll, [6, 3, -1.5]),
    ];
    const other = { typed: new Map([[0, { [size]: by }]]), bound: [] };
    const order = [
      [change, 1],
      [other, 1],
      [change, -1],
      [other, -1],
    ] as const;
    const round = unlessRefused(() => order.reduce((now, [each, way]) => changed(oc, now, each, way), old));
    expect(summary(round, old), `round by ${size} ${by}: ${story}`).toEqual(wanted(old));

    // And by way of numbers between, whatever the step does there.
    const [step, differences] = [...change.typed][0]!;
    const far = { typed: new Map([[step, mapped(differences, (value) => 3 * value)]]), bound: [] };
    const less = { typed: new Map([[step, mapped(differences, (value) => -2 * value)]]), bound: [] };
    const there = unlessRefused(() => changed(oc, old, far, 1));
    if (there instanceof Refusal) return;
    const detour = unlessRefused(() => changed(oc, there, less, 1));
    expect(summary(detour, anew), `by way of more: ${story}`).toEqual(wanted(anew));
  },
);
