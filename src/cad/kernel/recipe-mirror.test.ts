/*
 * Checks that the mirrored recipe describes the same solid as a mirror image made directly by the
 * kernel. `imageOf` rewrites a recipe through the analysis, and `excess` builds both recipes in
 * one scope, reflects the original's solid and joins the two to compare volumes. The sample parts
 * are mostly lopsided, so that a missed reflection can't go unnoticed. The last tests follow the
 * links back to the original faces and change both versions in step.
 */
import { expect, test } from "vitest";
import { validRecipe } from "../../core/model/cad-schema.ts";
import type { RecipeNode, Vec2, Vec3 } from "../../core/model/types.ts";
import { historySteps, withValues } from "../history/history-steps.ts";
import { mirroredBindings } from "../mirrored-recipe.ts";
import { box, cut, faceTowards, outline, placed, rod, union } from "../recipe-samples.ts";
import { withKernel } from "./kernel.ts";
import { volumeOf } from "./measures.ts";
import { fused } from "./operations.ts";
import { analyzeRecipe } from "./recipe-analyze.ts";
import { buildShape } from "./recipe-build.ts";
import { loadKernel } from "./sample-kernel.ts";
import { axes, ORIGIN } from "./wires.ts";

const oc = await loadKernel();
const imageOf = (root: RecipeNode) => analyzeRecipe(oc, root, { mirrors: true });

/** The share by which a solid grows when the kernel's own mirror image of the other one is joined to it. */
function excess(image: RecipeNode, root: RecipeNode): number {
  // Joining two equal solids adds nothing, so the ratio is 1 and the result 0; whatever sticks out
  // makes it positive. The reflection is across the plane through the origin whose normal is X, so
  // x becomes −x.
  return withKernel(oc, (scope) => {
    const how = scope.keep(new oc.gp_Trsf());
    how.SetMirror(axes(scope, ORIGIN, [1, 0, 0], [0, 1, 0]));
    const maker = scope.keep(new oc.BRepBuilderAPI_Transform(buildShape(scope, root), how, true, false));
    const shape = buildShape(scope, image);
    return volumeOf(scope, fused(scope, shape, scope.keep(maker.Shape()))) / volumeOf(scope, shape) - 1;
  });
}

const plate = box(40, 20, 30);
const wedge: RecipeNode = { kind: "preset", shape: "wedge", size: [40, 25, 30], params: {} };
/**
 * The hole is off the middle in X, so its mirror image is at −8 and can't be confused with the
 * original place. The rod is 1 longer than the plate at either end.
 */
const drilled = cut(plate, placed(rod(6, 22), [8, 0, 4]));
/**
 * No reflection maps an L with unequal arms onto itself in place, so letters left unmirrored would
 * show up in the joined volume.
 */
const L: Vec2[] = [
  [0, 0],
  [2, 0],
  [2, 1],
  [1, 1],
  [1, 4],
  [0, 4],
];
const engraved = (source: RecipeNode, direction: Vec3): RecipeNode => ({
  ...{ kind: "feature", source, face: faceTowards(analyzeRecipe(oc, source), direction), mode: "cut" },
  ...{ profile: "text", text: "L", loops: [L], width: 2, depth: 4, height: 1, u: 3, v: 1 },
});
const roundEdges = (source: RecipeNode) => analyzeRecipe(oc, source).edges.filter(({ type }) => type !== "LINE");
/**
 * The rims are read from the analysed source, as a fillet finds its edges by their stored place
 * and shape.
 */
const softened = (source: RecipeNode): RecipeNode => ({ kind: "fillet", source, radius: 1, edges: roundEdges(source) });
const cone: RecipeNode = { kind: "primitive", type: "cone", size: [40, 30, 40] };
const corners: Vec2[] = [
  [-20, -10],
  [20, -10],
  [10, 10],
  [-20, 10],
];

test.each<[string, RecipeNode]>([
  ["a wedge, engraved on its slope", engraved(wedge, [25 / Math.hypot(25, 40), 40 / Math.hypot(25, 40), 0])],
  ["an engraving on top", engraved(plate, [0, 1, 0])],
  ["an engraving on the right side", engraved(plate, [1, 0, 0])],
  ["a sketch that narrows", { kind: "sketch", profile: outline(corners, 2), height: 10, taper: 0.2 }],
  [
    "a traced part with a hole",
    { kind: "photo-profile", points: corners, height: 5, offset: 2, holes: [{ x: -10, z: 2, diameter: 4 }] },
  ],
  [
    "part of a turn",
    { kind: "revolve", profile: { start: [2, -10], segs: [{ t: "A", m: [12, 2], p: [2, 10] }] }, angle: 100 },
  ],
  [
    "a tool that was turned twice",
    cut(plate, placed(placed(wedge, [1, 2, 3], [10, 20, 30]), [25, 18, 16], [5, 40, -20])),
  ],
  ["the softened rims of a hole", softened(drilled)],
  ["a cone of which every edge was picked, its tip among them", softened(cone)],
  [
    "a softened seam that the kernel cuts elsewhere",
    softened(union(rod(20, 20), placed(rod(10, 30), [9, 0, 0], [0, 0, 90]))),
  ],
])("%s is mirrored", (_, root) => {
  const { root: image } = imageOf(root);
  expect(validRecipe(image)).toBe(true);
  // Allows less than 0.00005 of the volume, a share and not cubic millimetres, so parts of
  // different size are held to the same measure.
  expect(excess(image, root)).toBeCloseTo(0, 4);
  expect(historySteps(image).map(({ node }) => node.kind)).toEqual(historySteps(root).map(({ node }) => node.kind));
});

test("each face of the image is known as the one that it mirrors", () => {
  const { faces } = analyzeRecipe(oc, drilled);
  const image = imageOf(drilled);
  for (const [index, { center }] of image.faces.entries()) {
    // `earlierFaces` holds, at the place of each face of the image, the index of the original face
    // it stands for.
    const [x, y, z] = faces[image.earlierFaces![index]!]!.center;
    expect(center).toEqual([expect.closeTo(-x, 4), expect.closeTo(y, 4), expect.closeTo(z, 4)]);
  }
});

test("a mirrored part is changed like the original, also by its expressions", () => {
  const root = softened(drilled);
  const change = (before: RecipeNode, values: Record<string, number>) => {
    const path = historySteps(before)[1]!.path;
    // Moving the hole from 8 to 11 also moves the rims that the fillet remembers. Passing the
    // earlier recipe as `before` gives the analysis what it needs to carry those references over.
    return analyzeRecipe(oc, withValues(before, path, values), { revises: { before } }).root;
  };
  const { root: image } = imageOf(root);
  expect(excess(change(image, { "right.pos.0": -11 }), change(root, { "right.pos.0": 11 }))).toBeCloseTo(0, 4);

  // Keys join the number of a history step and the path of a value within it. Only the X position
  // changes sign; Z and the radius keep their expressions. Mirroring once more must give `a+b`
  // again and not a doubly negated form.
  const bindings = { "1|right.pos.0": "a+b", "1|right.pos.2": "c", "2|radius": "r" };
  const mirrored = mirroredBindings(root, bindings);
  expect(mirrored).toEqual({ ...bindings, "1|right.pos.0": "-(a+b)" });
  expect(mirroredBindings(image, mirrored)).toEqual(bindings);
});
