import { expect, test } from "vitest";
import { dot } from "../../core/geometry/vectors.ts";
import type { CadEdge, CadResult, EdgeReference, RecipeNode, Vec3 } from "../../core/model/types.ts";
import { historySteps, valueAt, withoutStep, withValues } from "../history/history-steps.ts";
import { box, cut, faceTowards, placed, rod, union } from "../recipe-samples.ts";
import { KeptSolids } from "./kept-solids.ts";
import { analyzeRecipe } from "./recipe-analyze.ts";
import { loadKernel } from "./sample-kernel.ts";

const oc = await loadKernel();

type Step = (source: RecipeNode, known: CadResult) => RecipeNode;

/** The part as the exact tools make it: every step refers to the solid of the one before, and moves that to the origin. */
const made = (base: RecipeNode, ...steps: Step[]): CadResult =>
  steps.reduce(
    (known, step) => analyzeRecipe(oc, step(known.root, known), { normalizeResult: true }),
    analyzeRecipe(oc, base),
  );

const references = (edges: readonly CadEdge[]): EdgeReference[] =>
  edges.map(({ type, start, end, mid, length }) => ({ type, start, end, mid, length }));
const isSame = (a: number, b: number) => Math.abs(a - b) < 1e-6;

const roundUpright =
  (radius: number): Step =>
  (source, { edges }) => {
    const upright = edges.filter(({ start, end }) => isSame(start[0], end[0]) && isSame(start[2], end[2]));
    return { kind: "fillet", source, radius, edges: references(upright) };
  };
const hollow =
  (thickness: number): Step =>
  (source, known) => ({ kind: "shell", source, thickness, face: faceTowards(known, [0, 1, 0]) });
const pocket =
  (width: number, at: Vec3 = [0, 0, 1]): Step =>
  (source, known) => {
    const sizes = { width, depth: 8, height: 1, u: 4, v: 0 };
    return { kind: "feature", source, mode: "cut", profile: "rectangle", face: faceTowards(known, at), ...sizes };
  };
/** The longest edge of the opening lies outside; those that go on from it smoothly are bevelled with it. */
const bevelRim =
  (radius: number): Step =>
  (source, { edges, size }) => {
    const rim = edges.filter(({ start, mid, end }) => [start, mid, end].every((at) => isSame(at[1], size[1] / 2)));
    const [longest] = rim.toSorted((a, b) => b.length - a.length);
    return { kind: "chamfer", source, radius, edges: references([longest!]) };
  };

function enclosure({ size = [80, 30, 50] as [number, number, number], radius = 6, wall = 2, width = 20 } = {}) {
  return made(box(...size), roundUpright(radius), hollow(wall), pocket(width), bevelRim(0.5));
}

const finished = enclosure();

/** What must be the same as in a part that is drawn anew. */
const shapeOf = ({ size, volume, faces, edges, solidCount }: CadResult) => ({
  size: size.map((length) => expect.closeTo(length, 4)),
  volume: expect.closeTo(volume, 2),
  counts: [faces.length, edges.length, solidCount],
});
const measured = ({ size, volume, faces, edges, solidCount }: CadResult) => ({
  size,
  volume,
  counts: [faces.length, edges.length, solidCount],
});

function changed({ root }: CadResult, step: number, values: Record<string, number>, bound: string[] = []): CadResult {
  const next = withValues(root, historySteps(root)[step]!.path, values);
  return analyzeRecipe(oc, next, { normalizeResult: true, revises: { before: root, bound } });
}

test.each<[string, step: number, values: Record<string, number>, anew: Parameters<typeof enclosure>[0]]>([
  ["larger", 0, { "size.0": 110, "size.1": 45, "size.2": 70 }, { size: [110, 45, 70] }],
  ["smaller", 0, { "size.0": 60, "size.1": 20, "size.2": 40 }, { size: [60, 20, 40] }],
  ["rounder than its wall is thick", 1, { radius: 12 }, { radius: 12 }],
  ["with corners that are sharp inside", 1, { radius: 1 }, { radius: 1 }],
  ["with a thicker wall", 2, { thickness: 3 }, { wall: 3 }],
  ["with a wider pocket", 3, { width: 30 }, { width: 30 }],
])("a finished enclosure becomes %s, as if it had been drawn so", (_, step, values, anew) => {
  expect(measured(changed(finished, step, values))).toEqual(shapeOf(enclosure(anew)));
});

test("a step that goes takes only its own edges along", () => {
  const { root } = made(box(40, 20, 30), roundUpright(4), pocket(10), (source, { edges }) => {
    const top = edges.filter(({ start, mid, end }) => [start, mid, end].every((at) => isSame(at[1], 10)));
    return { kind: "chamfer", source, radius: 1, edges: references(top) };
  });
  const sharp = withoutStep(root, historySteps(root)[1]!.path);
  const { volume } = analyzeRecipe(oc, sharp, { normalizeResult: true, revises: { before: root, removed: 1 } });
  expect(volume).toBeCloseTo(24_000 - 80 - (140 / 2 - 4 / 3), 6);
});

test("a rounded part with tilted sides loses either step and keeps the others", () => {
  const roundAll =
    (radius: number, isMeant: (edge: CadEdge) => boolean): Step =>
    (source, { edges }) => ({ kind: "fillet", source, radius, edges: references(edges.filter(isMeant)) });
  const tilt: Step = (source, known) => ({ kind: "draft", source, angle: -5, face: faceTowards(known, [0, -1, 0]) });
  const corners = roundAll(4, ({ start, end }) => !isSame(start[1], end[1]));
  const bottom = roundAll(1, ({ start, end, type }) => type === "LINE" && isSame(start[1], -10) && isSame(end[1], -10));
  const { root } = made(box(60, 20, 40), tilt, corners, bottom);
  const without = (step: number) => {
    const next = withoutStep(root, historySteps(root)[step]!.path);
    return analyzeRecipe(oc, next, { normalizeResult: true, revises: { before: root, removed: step } });
  };
  expect(measured(without(1))).toEqual(shapeOf(made(box(60, 20, 40), corners, bottom)));
  expect(measured(without(2))).toEqual(shapeOf(made(box(60, 20, 40), tilt, bottom)));
});

const drill =
  (pos: Vec3, depth: number): Step =>
  (source) =>
    cut(source, placed(rod(6, depth), pos));

test("a hole keeps its depth or goes through, whatever becomes of its part", () => {
  const area = Math.PI * 9;
  const blind = made(box(40, 40, 40), drill([5, 15.005, 0], 10.01));
  expect(changed(blind, 0, { "size.1": 60 }).volume).toBeCloseTo(96_000 - area * 10, 6);
  const through = made(box(40, 40, 40), drill([5, 0, 0], 42));
  expect(changed(through, 0, { "size.1": 60 }).volume).toBeCloseTo(96_000 - area * 60, 6);
  const inBall = made({ kind: "primitive", type: "sphere", size: [40, 40, 40] }, drill([0, 15.005, 0], 10.01));
  expect(changed(inBall, 0, { "size.0": 60, "size.1": 60, "size.2": 60 })).toMatchObject({ solidCount: 1 });

  // Its place follows an expression, and leaves it inside.
  expect(() => changed(blind, 0, { "size.1": 60 }, ["1|right.pos.1"])).toThrow("nedosáhlo na povrch dílu");
  const boss = made(box(40, 40, 40), (source) => union(source, placed(rod(6, 10), [5, 22, 0])));
  expect(changed(boss, 0, { "size.1": 60 })).toMatchObject({ size: [40, expect.closeTo(67), 40] });
});

test("a sketch inside a hollow part and a post through its wall stay where they are when the part changes", () => {
  const onFloor: Step = (source, { faces }) => {
    const [back] = faces.filter(({ normal }) => normal?.[2] === 1).toSorted((a, b) => a.center[2] - b.center[2]);
    const { center, normal } = back!;
    const sizes = { width: 5, depth: 5, height: 6, u: 0, v: 0 };
    return { kind: "feature", source, mode: "add", profile: "rectangle", face: { center, normal: normal! }, ...sizes };
  };
  const post: Step = (source) => union(source, placed(rod(7, 10), [6, 16, 1]));
  const open: Step = (source, known) => ({ kind: "shell", source, thickness: 2, face: faceTowards(known, [-1, 0, 0]) });
  const ridge: Step = (source, { edges }) => {
    const over = edges.filter(({ mid, length }) => isSame(length, 50) && mid[0] < 0 && mid[1] > 0);
    return { kind: "fillet", source, radius: 3, edges: references(over) };
  };
  const part = (width: number) => made(box(width, 26, 50), post, ridge, open, onFloor);
  expect(measured(changed(part(32), 0, { "size.0": 29 }))).toEqual(shapeOf(part(29)));

  const through = made(box(40, 40, 40), hollow(2), (source) => union(source, placed(rod(6, 20), [0, -20, 5])));
  expect(changed(through, 1, { thickness: 3 }).size).toEqual(shapeOf(through).size);
});

test("a hole stays on its face, whatever lies beside it", () => {
  const placeOf = ({ root }: CadResult, step: number) => valueAt(historySteps(root)[step]!.node, "right.pos.0");
  const keyhole = made(box(40, 10, 40), drill([0, 0, 0], 12), drill([4.5, 0, 0], 12));
  expect(placeOf(changed(keyhole, 1, { "right.source.size.0": 8, "right.source.size.2": 8 }), 2)).toBe(4.5);

  // Too narrow a part is only tried out: the side that it breaks through doesn't take the hole along.
  const plate = made(box(40, 10, 40), drill([15, 0, 0], 12));
  const back = changed(changed(plate, 0, { "size.0": 34 }), 0, { "size.0": 40 });
  expect(measured(back)).toEqual(shapeOf(plate));

  const block: Step = (source, known) => {
    const sizes = { width: 12, depth: 12, height: 10, u: 10, v: 0 };
    return {
      kind: "feature",
      source,
      mode: "add",
      profile: "rectangle",
      face: faceTowards(known, [0, 1, 0]),
      ...sizes,
    };
  };
  expect(placeOf(changed(made(box(60, 10, 40), block, drill([10, 6, 0], 8.01)), 1, { u: 16 }), 2)).toBe(16);
});

test("a wall becomes thicker than its corners are round, and thin again, under a post on the pierced floor", () => {
  const post =
    (wall: number): Step =>
    (source) =>
      union(source, placed(rod(5, 6), [25, -12.25 + wall, 2]));
  const part = (wall: number) => made(box(80, 30, 50), roundUpright(3), drill([0, 0, 0], 32), hollow(wall), post(wall));
  const [thin, thick] = [part(2), part(4)];
  expect(measured(changed(thin, 3, { thickness: 4 }))).toEqual(shapeOf(thick));
  expect(measured(changed(thick, 3, { thickness: 2 }))).toEqual(shapeOf(thin));
});

test("painted faces are told from the new ones", () => {
  const known = analyzeRecipe(oc, box(40, 20, 30));
  const top = known.faces.findIndex(({ normal }) => normal?.[1] === 1);
  const step = roundUpright(4)(known.root, known);
  const { faces, earlierFaces } = analyzeRecipe(oc, step, { revises: { before: known.root } });
  expect(earlierFaces?.filter((face) => face !== undefined)).toHaveLength(6);
  expect(faces[earlierFaces!.indexOf(top)]?.normal?.[1]).toBe(1);

  // Solids that the kernel still has must not change what is told.
  const kept = new KeptSolids();
  const drilled = { ...known.root, holes: [{ x: 5, z: 0, diameter: 6 }] } as RecipeNode;
  const next = analyzeRecipe(oc, drilled, { revises: { before: known.root } }, kept);
  expect(next.earlierFaces?.filter((face) => face === undefined)).toHaveLength(1);
  const rounded = roundUpright(4)(structuredClone(drilled), next);
  const last = analyzeRecipe(oc, rounded, { revises: { before: drilled } }, kept);
  const sameSide = (face: number | undefined, index: number) =>
    face === undefined ||
    !next.faces[face]?.normal ||
    isSame(dot(next.faces[face].normal, last.faces[index]!.normal!), 1);
  expect(last.earlierFaces?.every(sameSide)).toBe(true);
});
