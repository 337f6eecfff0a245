import { expect, test, vi } from "vitest";
import { dot } from "../../../core/geometry/vectors.ts";
import type { CadEdge, CadResult, RecipeNode, Vec3 } from "../../../core/model/types.ts";
import { historySteps, valueAt, withValues } from "../../history/history-steps.ts";
import { box, cut, faceTowards, placed, rod, union } from "../../recipe-samples.ts";
import { KeptSolids } from "../kept-solids.ts";
import { analyzeRecipe } from "../recipe-analyze.ts";
import { loadKernel } from "../sample-kernel.ts";
import {
  changedPart,
  hollow,
  isSame,
  joined,
  madePart,
  references,
  roundUpright,
  type Step,
  sketched,
  without,
  withoutStepOf,
} from "./sample-parts.ts";

const oc = await loadKernel();

const made = (base: RecipeNode, ...steps: Step[]) => madePart(oc, base, ...steps);
const changed = (part: CadResult, step: number, values: Record<string, number>, bound?: string[]) =>
  changedPart(oc, part, step, values, bound);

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
  const part = made(box(40, 20, 30), roundUpright(4), pocket(10), (source, { edges }) => {
    const top = edges.filter(({ start, mid, end }) => [start, mid, end].every((at) => isSame(at[1], 10)));
    return { kind: "chamfer", source, radius: 1, edges: references(top) };
  });
  const { volume } = withoutStepOf(oc, part, 1);
  expect(volume).toBeCloseTo(24_000 - 80 - (140 / 2 - 4 / 3), 6);
});

test("a rounded part with tilted sides loses either step and keeps the others", () => {
  const roundAll =
    (radius: number, isMeant: (edge: CadEdge) => boolean): Step =>
    (source, { edges }) => ({ kind: "fillet", source, radius, edges: references(edges.filter(isMeant)) });
  const tilt: Step = (source, known) => ({ kind: "draft", source, angle: -5, face: faceTowards(known, [0, -1, 0]) });
  const corners = roundAll(4, ({ start, end }) => !isSame(start[1], end[1]));
  const bottom = roundAll(1, ({ start, end, type }) => type === "LINE" && isSame(start[1], -10) && isSame(end[1], -10));
  const part = made(box(60, 20, 40), tilt, corners, bottom);
  expect(measured(withoutStepOf(oc, part, 1))).toEqual(shapeOf(made(box(60, 20, 40), corners, bottom)));
  expect(measured(withoutStepOf(oc, part, 2))).toEqual(shapeOf(made(box(60, 20, 40), tilt, bottom)));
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
  expect(() => changed(blind, 0, { "size.1": 60 }, ["1|right.pos.1"])).toThrow(
    "krok 2: Odečtené těleso by po změně nedosáhlo",
  );
  const boss = made(box(40, 40, 40), (source) => union(source, placed(rod(6, 10), [5, 22, 0])));
  expect(changed(boss, 0, { "size.1": 60 })).toMatchObject({ size: [40, expect.closeTo(67), 40] });
});

test("a slanted bore keeps its opening and a groove on its corner its middle when their sizes are typed", () => {
  const along = Math.PI / 3;
  const slanted = (length: number) => {
    const inwards = 4 - length / 2;
    const at: Vec3 = [-Math.sin(along) * inwards, 10 + Math.cos(along) * inwards, 0];
    return made(box(60, 20, 40), without(rod(3, length), at, [0, 0, 60]));
  };
  expect(measured(changed(slanted(16), 1, { "right.source.size.1": 20 }))).toEqual(shapeOf(slanted(20)));
  const groove = (wide: number) => made(box(60, 20, 40), without(box(wide, wide, 50), [5, 10, 0], [0, 0, 45]));
  const wider = { "right.source.size.0": 10, "right.source.size.1": 10 };
  expect(measured(changed(groove(8), 1, wider))).toEqual(shapeOf(groove(10)));
});

test("a bore moves away from the hole that came out in it, though that one is bound to its place", () => {
  const part = made(box(60, 20, 40), without(rod(6, 22), [0, 0, 0]), without(rod(3, 30), [16, 0, 0], [0, 0, 90]));
  const bound = ["2|right.pos.0", "2|right.source.size.1"];
  const holes = Math.PI * (9 * 20 + 2.25 * 29);
  expect(changed(part, 1, { "right.pos.0": -8 }, bound).volume).toBeCloseTo(48_000 - holes, 6);
});

test("a hole that was typed so deep that it goes through is as deep again as is typed then", () => {
  const typed = (part: CadResult, length: number) => changed(part, 1, { "right.source.size.1": length });
  const blind = (depth: number) => made(box(40, 40, 40), drill([5, 20.01 - depth / 2, 0], depth));
  const through = typed(blind(10), 60);
  expect(through.volume).toBeCloseTo(64_000 - Math.PI * 9 * 40, 6);
  // Meanwhile it is one, and goes through a thicker part, too.
  expect(changed(through, 0, { "size.1": 70 }).volume).toBeCloseTo(112_000 - Math.PI * 9 * 70, 6);
  expect(measured(typed(through, 12))).toEqual(shapeOf(blind(12)));
  expect(() => typed(made(box(40, 40, 40), drill([5, 0, 0], 42)), 12)).toThrow("krok 2: Odečtené těleso by po změně");

  // What was cut from a face keeps its opening there, however deep it was.
  const slot = (height: number) => made(box(40, 20, 40), sketched("cut", [0, 1, 0], [5, 10, 0], { width: 8, height }));
  expect(measured(changed(slot(25), 1, { height: 6 }))).toEqual(shapeOf(slot(6)));
});

test.each([
  ["notch too narrow", without(box(8, 10, 14), [47, 6, 0]), { "right.source.size.0": 1 }],
  ["hole too short", without(rod(5, 8), [5, 9, 0]), { "right.source.size.1": 3 }],
  ["post too short", joined(rod(5, 8), [5, 11, 0]), { "right.source.size.1": 3 }],
])("a %s to leave anything on its part is refused, and not put deeper", (_, step, typed) => {
  expect(() => changed(made(box(100, 20, 40), step), 1, typed)).toThrow(/^krok 2: (Odečítané|Přidané) těleso/);
});

test("a hole stays where another version of the app has put it, whatever that remembers of it", () => {
  const wider = changed(made(box(40, 40, 40), drill([5, 15, 0], 12)), 0, { "size.1": 60 });
  const moved = withValues(wider.root, historySteps(wider.root)[1]!.path, { "right.pos.0": -9 });
  for (const root of [moved, { ...moved, home: { at: [5, 15, 0] } } as unknown as RecipeNode]) {
    const back = changed(analyzeRecipe(oc, root), 0, { "size.1": 40 });
    expect(valueAt(historySteps(back.root)[1]!.node, "right.pos")).toEqual([-9, expect.closeTo(15), 0]);
  }
});

test("the step that stands in the way of a change is named, a new one that fails is not", () => {
  vi.spyOn(console, "warn").mockReturnValue();
  expect(() => changed(finished, 0, { "size.2": 8 })).toThrow(
    expect.objectContaining({ message: expect.stringMatching(/^krok 2: CAD jádro operaci odmítlo/), step: 2 }),
  );
  const { root } = finished;
  const beside = cut(root, placed(rod(4, 4), [100, 0, 0]));
  expect(() => analyzeRecipe(oc, beside, { revises: { before: root } })).toThrow(/^Odečítané těleso nezasahuje/);
});

test("a groove whose height follows an expression is refused where it would become a tunnel", () => {
  const groove = without(rod(10, 60), [0, 7, 0], [90, 0, 0]);
  const ballBed = without({ kind: "primitive", type: "sphere", size: [12, 12, 12] }, [0, 7, 0]);
  for (const bed of [groove, ballBed]) {
    const part = made(box(80, 20, 40), bed);
    expect(() => changed(part, 0, { "size.1": 30 }, ["1|right.pos.1"])).toThrow("nedosáhlo na povrch dílu");
    expect(changed(part, 0, { "size.1": 18 }, ["1|right.pos.1"]).size[1]).toBeCloseTo(18);
  }
});

test("what stands on a deleted block or in a deleted pocket comes to stand on the part itself", () => {
  const on = (level: number) => [
    without(rod(4, 10), [-20, level, 0]),
    sketched("add", [0, 1, 0], [-20, level, 4], { width: 2, height: 3 }),
  ];
  const block = joined(box(12, 8, 12), [-20, 10, 0]);
  const inPocket = (level: number) => [without(rod(4, 6), [0, level, 0]), joined(rod(3, 5), [8, level + 2, 0])];
  const pocket = without(box(30, 8, 30), [4, 10, 0]);
  const plate = box(80, 20, 40);
  const withoutFirst = (part: CadResult) => withoutStepOf(oc, part, 1);
  expect(measured(withoutFirst(made(plate, pocket, ...inPocket(6))))).toEqual(shapeOf(made(plate, ...inPocket(10))));
  const [hole, pin] = on(12);
  expect(measured(withoutFirst(made(plate, block, hole!, pin!)))).toEqual(shapeOf(made(plate, ...on(10))));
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
  const narrow = changed(plate, 0, { "size.0": 34 });
  expect(measured(changed(narrow, 0, { "size.0": 40 }))).toEqual(shapeOf(plate));
  expect(placeOf(changed(narrow, 0, { "size.0": 50 }), 1)).toBe(15);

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
  const onBlock = made(box(60, 10, 40), joined(box(12, 8, 12), [10, 9, 0]), drill([11, 11, 0], 8));
  expect(placeOf(changed(onBlock, 1, { "right.source.size.0": 18, "right.pos.0": 14 }), 2)).toBe(15);
});

test("the gap of a hinge and an oil hole stay where they are when the barrel or the bore becomes wider", () => {
  const hinge = (barrel: number) =>
    made(
      box(30, 3, 50),
      joined(rod(barrel, 50), [15, 1, 0], [90, 0, 0]),
      without(box(16, 16, 17), [16.5 - barrel / 4, 0, 0]),
    );
  const oiled = (bore: number) =>
    made(
      box(50, 20, 40),
      without(rod(bore, 44), [0, 0, 0], [90, 0, 0]),
      without(rod(3, 18), [2.5, 5.67, 0], [0, 0, -30]),
    );
  for (const drawn of [hinge, oiled]) {
    const wider = changed(drawn(8), 1, { "right.source.size.0": 12, "right.source.size.2": 12 });
    expect(measured(wider)).toEqual(shapeOf(drawn(12)));
  }
});

test("a post stays where it stood when the wall beside it becomes as much thicker as the box becomes wider", () => {
  const part = (more: number) => {
    const wall = joined(box(4 + more, 5.5, 47), [0, -5.75, 0]);
    return made(box(80 + more, 20, 50), hollow(2), wall, joined(rod(4, 6.5), [20, -5.25, 0]));
  };
  const { root } = part(0);
  const wider = withValues(root, historySteps(root)[0]!.path, { "size.0": 86 });
  const next = withValues(wider, historySteps(wider)[2]!.path, { "right.source.size.0": 10 });
  const post = historySteps(analyzeRecipe(oc, next, { revises: { before: root } }).root)[3]!.node;
  expect(valueAt(post, "right.pos.0")).toBeCloseTo(20);
});

/** Parts that are drawn anew with another number must equal the changed ones. */
test.each<[string, step: number, path: string, values: readonly [number, number], drawn: (value: number) => CadResult]>(
  [
    [
      "a window stays in its wall",
      ...([1, "thickness", [2, 5]] as const),
      (wall) => made(box(80, 30, 50), hollow(wall), without(box(12, 6, 2 * Math.max(3, wall)), [0, 0, 25])),
    ],
    [
      "a hole stays where it is when another edge becomes rounder",
      ...([1, "radius", [2, 8]] as const),
      (radius) => {
        const [x, z] = [30, 20];
        const corner: Step = (source, { edges }) => {
          const found = edges.filter(({ mid }) => isSame(mid[0], x) && isSame(mid[2], z));
          return { kind: "fillet", source, radius, edges: references(found) };
        };
        return made(box(60, 10, 40), corner, sketched("cut", [0, 1, 0], [-20, 5, 5], { width: 6, height: 30 }));
      },
    ],
    [
      "a hole stays where it is when an ear becomes longer",
      ...([1, "height", [10, 20]] as const),
      (height) =>
        made(
          box(60, 10, 40),
          sketched("add", [1, 0, 0], [30, 0, 0], { width: 10, height }),
          without(rod(6, 12), [-15 - height / 2, 0, 5]),
        ),
    ],
    [
      "a half-round groove stays open",
      ...([0, "size.1", [20, 30]] as const),
      (height) => made(box(80, height, 40), without(rod(10, 60), [0, height / 2 - 3, 0], [90, 0, 0])),
    ],
    [
      "a slot and a wall that were sketched over the whole plate go on doing so",
      ...([0, "size.0", [80, 100]] as const),
      (width) =>
        made(
          box(width, 10, 40),
          sketched("cut", [0, -1, 0], [0, -5, 6], { width, depth: 5, height: 3 }),
          sketched("add", [0, 1, 0], [0, 5, -18], { width, depth: 4, height: 20 }),
        ),
    ],
    [
      "the ledge for a lid stays as deep in all walls of a smaller box",
      ...([0, "size.0", [80, 60]] as const),
      (width) => made(box(width, 20, 40), hollow(3), without(box(width - 3, 4, 37), [0, 10, 0])),
    ],
    [
      "an ear as thick as its plate stays so, with its hole",
      ...([0, "size.1", [10, 14]] as const),
      (height) => made(box(60, height, 40), joined(box(14, height, 12), [35, 0, 0]), without(rod(5, 20), [37, 0, 0])),
    ],
    [
      "a hole beside the middle of a round side keeps its depth",
      ...([0, "size.0", [40, 60]] as const),
      (width) => {
        const surface = (width / 2) * Math.sqrt(1 - (9 / 20) ** 2);
        const oval: RecipeNode = { kind: "primitive", type: "cylinder", size: [width, 30, 40] };
        return made(oval, without(rod(4, 10), [surface - 1, 4, 9], [0, 0, 90]));
      },
    ],
    [
      "a hole drilled from above into a steep slope keeps its depth",
      ...([0, "size.1", [30, 36]] as const),
      (height) => {
        // The slope begins 10 mm from the end of the top.
        const turn = Math.PI / 3;
        const [x, y] = [20 + 20 * Math.sin(turn), height / 2 + 20 * Math.cos(turn)];
        const slope = without(box(80, 40, 60), [x, y, 0], [0, 0, -60]);
        return made(box(60, height, 40), slope, without(rod(3, 20), [24, height / 2 - 5, 0]));
      },
    ],
    [
      "a groove of 45° keeps its depth",
      ...([0, "size.1", [20, 30]] as const),
      (height) => made(box(80, height, 40), without(box(9, 9, 60), [0, height / 2, 0], [0, 0, 45])),
    ],
    [
      "a slanted bore leaves no corner of its ends in a higher block",
      ...([0, "size.1", [33, 42]] as const),
      (height) => made(box(66, height, 40), without(rod(3, (height + 10) * Math.SQRT2), [0, 0, 0], [0, 0, 45])),
    ],
    [
      "a block that stands beside its plate grows upwards",
      ...([1, "right.source.size.1", [10, 25]] as const),
      (height) => made(box(80, 10, 60), joined(box(20, height, 20), [50, (height - 10) / 2, 0])),
    ],
    [
      "the middle of a slot reaches from end to end",
      ...([2, "right.pos.0", [10, 16]] as const),
      (end) => {
        const [first, last] = [-10, end].map((x) => without(rod(8, 12), [x, 0, 0]));
        return made(box(80, 10, 40), first!, last!, without(box(end + 10, 12, 8), [(end - 10) / 2, 0, 0]));
      },
    ],
    [
      "a ring becomes as high as its ear",
      ...([0, "size.1", [6, 10]] as const),
      (height) => made(rod(40, height), without(rod(30, height + 2), [0, 0, 0]), joined(box(14, 10, 10), [25, 0, 0])),
    ],
    [
      "an eye that is level with its plate takes its hole along",
      ...([0, "size.0", [60, 80]] as const),
      (width) =>
        made(
          box(width, 10, 40),
          joined(rod(20, 10), [width / 2 + 2, 0, 0]),
          without(rod(8, 12), [width / 2 - 4, 0, 0]),
        ),
    ],
    [
      "a hexagon that gets another number of sides stays round, hollow and drilled",
      ...([0, "params.sides", [6, 5]] as const),
      (sides) => {
        const base: RecipeNode = { kind: "preset", shape: "polygon", size: [40, 20, 40], params: { sides } };
        return made(base, roundUpright(3), hollow(2), drill([5, 0, 3], 22));
      },
    ],
    [
      "a hole across a blind one from the side stays where it is",
      ...([0, "size.0", [60, 70]] as const),
      (width) =>
        made(
          box(width, 30, 40),
          without(rod(8, 26), [width / 2 - 12, 0, 0], [0, 0, 90]),
          without(rod(4, 34), [15, 0, 0]),
        ),
    ],
    [
      "a blind hole in a tilted plate keeps its depth",
      ...([0, "size.1", [20, 30]] as const),
      (height) => {
        const [x, y] = [-Math.sin(Math.PI / 6), Math.cos(Math.PI / 6)].map((part) => (part * height) / 2);
        return made(placed(box(60, height, 40), [0, 0, 0], [0, 0, 30]), without(rod(5, 10), [x!, y!, 0], [0, 0, 30]));
      },
    ],
  ],
)("%s", (_, step, path, [before, after], drawn) => {
  const [old, anew] = [drawn(before), drawn(after)];
  const next = changed(old, step, { [path]: after });
  expect(measured(next)).toEqual(shapeOf(anew));
  expect(measured(changed(next, step, { [path]: before }))).toEqual(shapeOf(old));
});

test("a part that was too thin or too narrow for a hole for a while gets it back as it was", () => {
  const blind = made(box(60, 20, 40), drill([5, 5.005, 3], 10.01));
  expect(changed(blind, 0, { "size.1": 8 }).volume).toBeCloseTo(8 * (2400 - Math.PI * 9), 6);
  expect(measured(changed(changed(blind, 0, { "size.1": 8 }), 0, { "size.1": 20 }))).toEqual(shapeOf(blind));
  const plate = made(box(40, 10, 40), drill([15, 0, 0], 12));
  expect(measured(changed(changed(plate, 0, { "size.0": 28 }), 0, { "size.0": 40 }))).toEqual(shapeOf(plate));

  // A hole that the person has made deeper since then is meant to go through.
  const deeper = changed(changed(blind, 0, { "size.1": 8 }), 1, { "right.source.size.1": 30 });
  expect(changed(deeper, 0, { "size.1": 20 }).volume).toBeCloseTo(20 * (2400 - Math.PI * 9), 6);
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
