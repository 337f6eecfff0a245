import { expect, test } from "vitest";
import { add, dot, scaled, subtract, turned, unit } from "../../core/geometry/vectors.ts";
import { withAxis } from "../../core/model/axes.ts";
import { placedRecipe } from "../../core/model/cad-schema.ts";
import type { CadFace, RecipeNode, Vec3 } from "../../core/model/types.ts";
import { historySteps, withValues } from "../history/history-steps.ts";
import { isSeenReversed, readNumber } from "../history/typed-numbers.ts";
import { analyzeRecipe } from "../kernel/recipe-analyze.ts";
import { loadKernel } from "../kernel/sample-kernel.ts";
import { drawnAsSeen, faceBasis, isNear, mergedMoves, middleOffset, seenFace } from "../recipe-frames.ts";
import { box } from "../recipe-samples.ts";

const oc = await loadKernel();
const normalizeResult = true;
const block = box(60, 40, 50);
const wedge: RecipeNode = { kind: "preset", shape: "wedge", size: [60, 40, 50], params: {} };

const NOWHERE: Vec3 = [0, 0, 0];
const looksTo = (front: Vec3, normal: Vec3) => dot(normal, front) > 0.9999;

test.each<[string, RecipeNode, Vec3, Vec3, Vec3, Vec3]>([
  ["the front", block, [0, 0, 0], [0, 0, 1], [1, 0, 0], [0, 1, 0]],
  ["the back", block, [0, 0, 0], [0, 0, -1], [-1, 0, 0], [0, 1, 0]],
  ["the right side", block, [0, 0, 0], [1, 0, 0], [0, 0, -1], [0, 1, 0]],
  ["the left side", block, [0, 0, 0], [-1, 0, 0], [0, 0, 1], [0, 1, 0]],
  ["the top", block, [0, 0, 0], [0, 1, 0], [1, 0, 0], [0, 0, -1]],
  ["the underside", block, [0, 0, 0], [0, -1, 0], [1, 0, 0], [0, 0, 1]],
  ["a slope", wedge, [0, 0, 0], unit([40, 60, 0]), [0, 0, -1], unit([-60, 40, 0])],
  ["the front of a part on its head", block, [0, 0, 180], [0, 0, 1], [1, 0, 0], [0, 1, 0]],
  ["the back of a part on its head", block, [0, 0, 180], [0, 0, -1], [-1, 0, 0], [0, 1, 0]],
  ["the top of a part on its side", block, [0, 0, 90], [0, 1, 0], [1, 0, 0], [0, 0, -1]],
])("on %s a slot lies as far to the right and up as was typed, also when the part changes", (...given) => {
  const [, part, rot, front, right, up] = given;
  const at = { pos: [0, 0, 0], rot } as const;
  const known = analyzeRecipe(oc, part);
  const { center, normal, middle } = known.faces.find((each) => looksTo(front, turned(each.normal ?? NOWHERE, rot)))!;
  const face = { center, normal: normal!, middle: middle! };
  const root = drawnAsSeen(part, face, seenFace(face.normal, at), (source, there) => {
    const start = middleOffset(there);
    const sizes = { width: 12, depth: 4, height: 3, u: start.u + 7, v: start.v + 5 };
    return { kind: "feature", mode: "cut", profile: "rectangle", source, face: there, ...sizes };
  });
  const made = analyzeRecipe(oc, placedRecipe(at, root), { normalizeResult });
  const larger = withValues(made.root, historySteps(made.root)[0]!.path, { "size.0": 90, "size.1": 60, "size.2": 58 });
  const changed = analyzeRecipe(oc, larger, { normalizeResult, revises: { before: made.root } });
  for (const { faces, root } of [made, changed]) {
    const depth = ({ center }: CadFace) => dot(center, front);
    const [floor, rim] = faces
      .filter((each) => looksTo(front, each.normal ?? NOWHERE))
      .sort((a, b) => depth(a) - depth(b));
    const from = subtract(floor!.center, rim!.middle!);
    expect([right, up, front].map((direction) => dot(from, direction))).toEqual(
      [7, 5, -3].map((each) => expect.closeTo(each, 6)),
    );
    const step = historySteps(root)[1]!.node;
    const seen = (path: string) => (isSeenReversed(step, path) ? -1 : 1) * readNumber(step, path)!;
    expect(["u", "v"].map(seen)).toEqual([7, 5]);
  }
});

test("on the sides of an upright part a text reads upright, and is a single one of the steps that may be nested", () => {
  for (const normal of [0, 1, 2].flatMap((axis) => [withAxis(NOWHERE, axis, 1), withAxis(NOWHERE, axis, -1)])) {
    const [right, up] = seenFace(normal, { rot: NOWHERE });
    const face = { center: scaled(normal, 25), normal, middle: scaled(normal, 25) };
    const text = { profile: "text", text: "L", loops: [[[4, 9]]], width: 8, depth: 18, height: 1, u: 0, v: 0 } as const;
    const step = drawnAsSeen(block, face, [right, up, normal], (source, there) => {
      return { kind: "feature", mode: "add", source, face: there, ...text };
    });
    const { u, v } = faceBasis(normal);
    const [x, y] = (step as typeof step & typeof text).loops[0][0];
    expect(step.kind).toBe("feature");
    expect(isNear(add(scaled(u, x), scaled(v, y)), add(scaled(right, 4), scaled(up, 9)))).toBe(true);
  }
});

test.each<[Vec3]>([[[-1, 3, 0]], [[2, 1, 0]], [[1, 2, 3]]])(
  "sketches on opposite sides that look to %j and away from it need no turn of the part between them",
  (direction) => {
    const sides = [1, -1, 1].map((sign) => unit(scaled(direction, sign)));
    const root = sides.reduce<RecipeNode>((part, normal) => {
      const face = { center: scaled(normal, 25), normal, middle: scaled(normal, 25) };
      return drawnAsSeen(part, face, seenFace(normal, { rot: NOWHERE }), (source, there) => {
        const sizes = { width: 12, depth: 4, height: 3, u: 7, v: 5 };
        return { kind: "feature", mode: "cut", profile: "rectangle", source, face: there, ...sizes };
      });
    }, block);
    const feature = (source: object) => ({ kind: "feature", source });
    expect(mergedMoves(root)).toMatchObject({ kind: "transform", source: feature(feature(feature({}))) });
  },
);
