import { expect, test } from "vitest";
import { sampleBody } from "./body-samples.ts";
import { cadBody, localRecipe, recipeKey, validRecipe } from "./cad-schema.ts";
import type { Body, RecipeNode } from "./types.ts";

const block: RecipeNode = { kind: "primitive", type: "box", size: [10, 10, 10] };
const face = { center: [0, 5, 0], normal: [0, 1, 0] };
const edge = { type: "LINE", start: [0, 0, 0], end: [1, 0, 0], mid: [0.5, 0, 0], length: 1 };
const triangle = [
  [0, 0],
  [10, 0],
  [10, 10],
];
const profile = {
  start: [0, 0],
  segs: [
    { t: "L", p: [5, 0] },
    { t: "A", p: [5, 5], m: [6, 2] },
  ],
};
const text = { kind: "feature", source: block, mode: "cut", profile: "text", text: "Ahoj", loops: [triangle] };
const engraved = { ...text, face, width: 5, depth: 5, height: 1, u: 0, v: 0 };

test.each<[string, object, boolean]>([
  ["no known kind", { kind: "toString" }, false],
  ["a preset", { kind: "preset", shape: "heart", size: [10, 10, 10], params: {} }, true],
  ["a ship part", { kind: "preset", shape: "blade", size: [10, 10, 10], params: {} }, false],
  ["a photo outline", { kind: "photo-profile", points: triangle, height: 5, offset: 0.3 }, true],
  [
    "a photo outline with a hole outside",
    { kind: "photo-profile", points: triangle, height: 5, holes: [{ x: 50, z: 0, diameter: 2 }] },
    false,
  ],
  ["a sketched primitive without outline", { ...block, type: "extrusion" }, false],
  ["a box with an outline", { ...block, profile: "circle" }, true],
  ["a turn beyond a full one", { kind: "transform", source: block, pos: [0, 0, 0], rot: [0, 361, 0] }, false],
  ["a hole that remembers its side", { kind: "boolean", op: "cut", left: block, right: block, opens: ["+y"] }, true],
  ["a hole that remembers nonsense", { kind: "boolean", op: "cut", left: block, right: block, opens: ["up"] }, false],
  ["a union without its right side", { kind: "boolean", op: "union", left: block }, false],
  ["a fillet", { kind: "fillet", source: block, radius: 1, edges: [edge] }, true],
  ["a fillet without edges", { kind: "fillet", source: block, radius: 1, edges: [] }, false],
  ["a sketch", { kind: "sketch", profile, height: 5 }, true],
  [
    "a sketch with an arc that lacks its middle",
    { kind: "sketch", profile: { ...profile, segs: [{ t: "A", p: [5, 5] }] }, height: 5 },
    false,
  ],
  ["a turned profile", { kind: "revolve", profile, angle: 360 }, true],
  [
    "a turned profile that bulges over its axis",
    { kind: "revolve", profile: { ...profile, segs: [{ t: "A", p: [5, 5], m: [-0.01, 2] }] }, angle: 90 },
    false,
  ],
  ["a loft", { kind: "loft", bottom: { shape: "rect", w: 5 }, top: { shape: "polygon", w: 5, n: 3 }, height: 5 }, true],
  [
    "a loft to a polygon without corners",
    { kind: "loft", bottom: { shape: "rect", w: 5 }, top: { shape: "polygon", w: 5 }, height: 5 },
    false,
  ],
  ["a draft", { kind: "draft", source: block, angle: -0.1, face }, true],
  ["a draft without an angle worth it", { kind: "draft", source: block, angle: 0.05, face }, false],
  [
    "a nearly unit normal",
    { kind: "shell", source: block, thickness: 1, face: { ...face, normal: [0, 1.00005, 0] } },
    true,
  ],
  [
    "a normal too long",
    { kind: "shell", source: block, thickness: 1, face: { ...face, normal: [0, 1.0002, 0] } },
    false,
  ],
  ["an engraved text", engraved, true],
  ["an engraved text of 41 characters", { ...engraved, text: "x".repeat(41) }, false],
  ["too many glyph points", { ...engraved, loops: [Array(40_001).fill([0, 0])] }, false],
])("%s: %s", (_, node, accepted) => expect(validRecipe(node)).toBe(accepted));

const moved = (source: RecipeNode): RecipeNode => ({ kind: "transform", source, pos: [0, 0, 0], rot: [0, 0, 0] });
const chain = (length: number): RecipeNode => (length > 1 ? moved(chain(length - 1)) : block);
const tree = (leaves: number): RecipeNode =>
  leaves > 1
    ? { kind: "boolean", op: "union", left: tree(Math.ceil(leaves / 2)), right: tree(Math.floor(leaves / 2)) }
    : block;

test("a recipe is at most 81 nodes deep and has at most 256 nodes", () => {
  expect(validRecipe(chain(81))).toBe(true);
  expect(validRecipe(chain(82))).toBe(false);
  expect(validRecipe(moved(tree(128)))).toBe(true);
  expect(validRecipe(tree(129))).toBe(false);
});

const cylinder = sampleBody({ type: "cylinder", size: [10, 10, 10] });

test("the recipe of a part tells its shape and neither its place nor its looks", () => {
  const other = sampleBody({ ...cylinder, id: "b", pos: [50, 5, 0], holes: [], taper: 0.5, smooth: true });
  expect(localRecipe(other)).toEqual({ kind: "primitive", type: "cylinder", size: [10, 10, 10] });
  expect(recipeKey(other)).toBe(recipeKey(cylinder));
  const spike: Body = { ...cylinder, type: "preset", preset: { shape: "spike", params: {} } };
  expect(recipeKey(spike)).toBe("mesh:a");
  expect(() => localRecipe(spike)).toThrow("Díly lodí (trup, čepel, hrot) jsou síťové tvary.");
});

test("an exact part keeps who it was, with sizes that a project accepts", () => {
  const source = { ...cylinder, reference: false, locked: true, bindings: { "0|size.0": "a*2" } };
  const body = cadBody(source, { root: block, origin: [1, 2, 3], size: [10.0000004, 5, 1000.000001] }, "x".repeat(120));
  expect(body).toEqual({
    ...{ id: "a", type: "cad", name: "x".repeat(100), color: "#63b5a0" },
    ...{ size: [10, 5, 1000], pos: [1, 2, 3], rot: [0, 0, 0] },
    ...{ reference: false, locked: true, bindings: { "0|size.0": "a*2" } },
    cad: { version: 1, engine: "opencascade-8.0.0", root: block },
  });
});
