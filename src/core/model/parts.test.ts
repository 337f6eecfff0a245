import { expect, test } from "vitest";
import { sampleBody } from "./body-samples.ts";
import { CAD_ENGINE } from "./cad-schema.ts";
import { encodePositions } from "./mesh-data.ts";
import { valid } from "./parts.ts";
import type { EncodedMesh, Hole } from "./types.ts";

const box = sampleBody();

const hole: Hole = { x: 0, z: 0, diameter: 4 };

test.each<[string, object, boolean]>([
  ["a type that only a prototype has", { type: "constructor" }, false],
  ["an id of 99 characters", { id: "x".repeat(99) }, true],
  ["an id of 100 characters", { id: "x".repeat(100) }, false],
  ["a short colour", { color: "#abc" }, false],
  ["a capital colour", { color: "#ABCDEF" }, true],
  ["a thin box", { size: [0.5, 10, 10] }, false],
  ["a size in two directions", { size: [10, 10] }, false],
  ["a place written as text", { pos: ["0", 0, 0] }, false],
  ["a far place", { pos: [0, 5001, 0] }, false],
  ["a flag that is no boolean", { hidden: 1 }, false],
  ["any sculpting mark", { sculpted: "yes" }, true],
  ["wrong modifiers", { mods: { array: { count: 1e9 } } }, false],
  ["too much taper", { taper: 0.851 }, false],
  ["a list as material", { material: [] }, false],
  ["a material beyond its range", { material: { roughness: 1.1 } }, false],
  ["painted regions", { faceColors: { "m:999999": "#000000", "c:0": "#FFFFFF" } }, true],
  ["a painted region with seven digits", { faceColors: { "m:1000000": "#000000" } }, false],
  ["a sketch without an outline", { type: "extrusion" }, false],
  ["a sphere with a hole", { type: "sphere", holes: [hole] }, false],
  ["a sphere with an empty list of holes", { type: "sphere", holes: [] }, true],
  ["no holes at all", { holes: null }, true],
  ["a zero for the holes", { holes: 0 }, false],
  ["a preset without parameters", { type: "preset", preset: { shape: "heart" } }, false],
  ["a preset", { type: "preset", preset: { shape: "heart", params: {} } }, true],
  ["a mesh part without a mesh", { type: "mesh" }, false],
  ["an exact part of another kernel", { type: "cad", cad: { version: 1, engine: "other", root: solid() } }, false],
  ["an exact part", { type: "cad", size: [0.5, 1, 1], cad: { version: 1, engine: CAD_ENGINE, root: solid() } }, true],
])("a part with %s: %s", (_, change, accepted) => {
  expect(valid([{ ...box, ...change }])).toBe(accepted);
});

function solid() {
  return { kind: "primitive", type: "box", size: [1, 1, 1] };
}

test("a project holds at most 200 parts, each with an id of its own", () => {
  const parts = Array.from({ length: 201 }, (_, index) => ({ ...box, id: `part ${index}` }));
  expect(valid(parts.slice(1))).toBe(true);
  expect(valid(parts)).toBe(false);
  expect(valid([box, box])).toBe(false);
  expect(valid([null])).toBe(false);
  expect(valid(undefined)).toBe(false);
});

test("the meshes of a project share 300,000 triangles", () => {
  const mesh = (triangles: number): EncodedMesh => {
    const corners = new Float32Array(triangles * 9).fill(0.5, 3).fill(-0.5, 0, 3);
    return { encoding: "float32-le", triangles, positions: encodePositions(corners) };
  };
  const parts = (...counts: number[]) =>
    counts.map((count, index) => ({ ...box, id: `${index}`, type: "mesh", mesh: mesh(count) }));
  expect(valid(parts(200_000, 100_000))).toBe(true);
  expect(valid(parts(200_000, 100_000, 1))).toBe(false);
});
