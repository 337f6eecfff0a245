import openLibrary from "manifold-3d";
import { Triangle, Vector3 } from "three";
import { expect, test } from "vitest";
import { geometry } from "../core/geometry/display-geometry.ts";
import { solidInside, withSolids } from "../core/geometry/solids.ts";
import { cornersOf as cornersOfSurface } from "../core/geometry/three-surface.ts";
import { sampleBody } from "../core/model/body-samples.ts";
import { decodePositions } from "../core/model/mesh-data.ts";
import { copiesShown } from "../core/model/mods-schema.ts";
import type { Body, MeshBody, Vec3 } from "../core/model/types.ts";
import { finalizeMeshBody } from "./build/mesh-part.ts";
import { type PlaneCutRequest, splitBody } from "./cut/split-body.ts";
import { cutMeshHole } from "./hole/mesh-hole.ts";

const library = await openLibrary();
library.setup();

const looseBox = (size: Vec3) => {
  const { array } = geometry(sampleBody({ size })).toNonIndexed().getAttribute("position");
  return Float32Array.from(array, (value, i) => value * size[i % 3]!);
};
const cornersOf = ({ mesh, size }: MeshBody) => decodePositions(mesh).map((value, i) => value * size[i % 3]!);
const volumeOf = (body: MeshBody) => withSolids(library, (shop) => solidInside(shop, cornersOf(body)).volume());
/** What a rod with this many sides takes away. */
const rod = (radius: number, length: number, sides: number) =>
  (sides / 2) * radius ** 2 * Math.sin((2 * Math.PI) / sides) * length;

/** A part as the editor shows it. */
const shown = (body: Body) => ({
  body,
  positions: Float32Array.from(cornersOfSurface(geometry(body), body.size)),
  copies: copiesShown(body),
});

const block = finalizeMeshBody(looseBox([20, 10, 20]), { name: "Blok", pos: [5, 5, 5], rot: [90, 0, 0] });

test("a hole is drilled through a mesh, or to a depth below its top", () => {
  const through = cutMeshHole(library, { part: shown(block), hole: { x: 3, z: 0, diameter: 5 } });
  expect(volumeOf(through)).toBeCloseTo(4000 - rod(2.5, 10, 64), 1);
  expect(through).toMatchObject({ id: block.id, pos: block.pos, rot: block.rot, size: block.size });
  expect(through.sculpted).toBeUndefined();
  const blind = cutMeshHole(library, {
    part: shown({ ...block, sculpted: true }),
    hole: { x: 0, z: 0, diameter: 5, depth: 3, top: 5 },
  });
  expect(volumeOf(blind)).toBeCloseTo(4000 - rod(2.5, 3, 64), 1);
  expect(blind.sculpted).toBe(true);
});

test.each([
  [{ x: 30, z: 0, diameter: 5 }, "Díra nezasahuje do materiálu. Posuň střed nebo zvětši průměr."],
  [{ x: 0, z: 0, diameter: 60 }, "Díra by odstranila celé těleso. Zmenši průměr."],
])("a hole that makes no sense is refused", (hole, message) => {
  expect(() => cutMeshHole(library, { part: shown(block), hole })).toThrow(message);
});

test("a part is drilled as it is shown, with its copies", () => {
  const row = { ...block, mods: { array: { count: 3, dx: 15 } } };
  const drilled = cutMeshHole(library, { part: shown(row), hole: { x: 35, z: 0, diameter: 5 } });
  expect(drilled.size[0]).toBeCloseTo(50);
  expect(volumeOf(drilled)).toBeCloseTo(50 * 10 * 20 - rod(2.5, 10, 64), 1);
  expect(drilled.mods).toBeUndefined();
});

test("a small hole counts in a large part too", () => {
  const part = shown(finalizeMeshBody(looseBox([1000, 1000, 1000]), { name: "Metr" }));
  const hole = { x: 0, z: 0, diameter: 1, depth: 10, top: 500 };
  expect(cutMeshHole(library, { part, hole }).mesh.triangles).toBeGreaterThan(12);
});

test.each<[string, (corners: Float32Array<ArrayBuffer>) => Float32Array<ArrayBuffer>]>([
  ["whose corners lie a hair apart", (corners) => corners.map((value, i) => value + 1e-5 * Math.sin(i))],
  [
    "that is inside out",
    (corners) => corners.map((_, i) => corners[i - (i % 9) + [0, 1, 2, 6, 7, 8, 3, 4, 5][i % 9]!]!),
  ],
])("a mesh %s is drilled", (_, spoiled) => {
  const body = finalizeMeshBody(spoiled(looseBox([20, 10, 20])), { name: "Cizí" });
  const drilled = cutMeshHole(library, { part: shown(body), hole: { x: 0, z: 0, diameter: 5 } });
  expect(volumeOf(drilled)).toBeCloseTo(4000 - rod(2.5, 10, 64), 0);
});

test("an open surface has no inside to drill or cut", () => {
  const open = looseBox([20, 10, 20]).slice(9);
  const body = finalizeMeshBody(open, { name: "Otevřený" });
  expect(() => cutMeshHole(library, { part: shown(body), hole: { x: 0, z: 0, diameter: 5 } })).toThrow(
    "Díra vyžaduje uzavřenou síť.",
  );
  expect(() => splitBody(library, { ...request, positions: open })).toThrow("Řez vyžaduje uzavřenou síť.");
});

const request: PlaneCutRequest = {
  positions: looseBox([20, 20, 20]),
  copies: 1,
  base: { id: "a", name: "Kostka", color: "#63b5a0", pos: [100, 10, 0] },
  normal: [0, 1, 0],
  offset: 2,
  keep: "both",
  layFlat: false,
  pins: null,
};
function areasOf(part: MeshBody): number[] {
  const corners = cornersOf(part);
  const corner = (at: number) => new Vector3().fromArray(corners, at);
  return Array.from({ length: corners.length / 9 }, (_, i) =>
    new Triangle(corner(9 * i), corner(9 * i + 3), corner(9 * i + 6)).getArea(),
  );
}

const outline = (parts: readonly Body[]) => parts.map(({ name, pos, size }) => ({ name, pos, size }));

test("a plane makes two parts that stand where they were cut", () => {
  const parts = splitBody(library, request);
  expect(outline(parts)).toEqual([
    { name: "Kostka · A", size: [20, 8, 20], pos: [100, 16, 0] },
    { name: "Kostka · B", size: [20, 12, 20], pos: [100, 6, 0] },
  ]);
  expect(parts[0]?.id).toBe("a");
  expect(splitBody(library, { ...request, keep: "1" })).toMatchObject([{ id: "a", name: "Kostka · B" }]);
  expect(() => splitBody(library, { ...request, offset: 20 })).toThrow("Rovina musí protínat materiál");
  const mirrored = splitBody(library, { ...request, base: { ...request.base, mirrorX: true } });
  expect(mirrored.map(({ mirrorX }) => mirrorX)).toEqual([true, true]);
});

test("parts laid flat rest on their cut faces, side by side", () => {
  const slanted: Vec3 = [-Math.SQRT1_2, Math.SQRT1_2, 0];
  const cut = { ...request, normal: slanted, offset: 0 };
  const [a, b] = splitBody(library, { ...cut, layFlat: true });
  const standing = splitBody(library, cut);
  for (const [i, part] of [a!, b!].entries()) {
    // By their order the colours of painted faces find their triangles.
    expect(areasOf(part)).toEqual(areasOf(standing[i]!).map((area) => expect.closeTo(area, 2)));
    expect(part.size[1]).toBeCloseTo(Math.SQRT2 * 10, 3);
    expect(part.pos[1]).toBeCloseTo(part.size[1] / 2, 6);
    // The cut face, the longest one, lies on the bed.
    const corners = cornersOf(part);
    const below = [...corners].filter((_, i) => i % 3 === 0 && corners[i + 1]! < -part.size[1] / 2 + 0.001);
    expect(Math.max(...below) - Math.min(...below)).toBeCloseTo(Math.SQRT2 * 20, 3);
  }
  expect(b!.pos[0] - b!.size[0] / 2 - (a!.pos[0] + a!.size[0] / 2)).toBeCloseTo(3, 3);
});

test("pins join the parts: holes across the cut, and a loose pin for each", () => {
  const pins = { count: 2, diameter: 3, length: 8, clearance: 0.2 };
  const [a, b, first, second] = splitBody(library, { ...request, offset: 0, pins });
  expect(volumeOf(a!)).toBeCloseTo(4000 - 2 * rod(1.7, 4.5, 32), 0);
  expect(volumeOf(b!)).toBeCloseTo(volumeOf(a!), 0);
  expect(first).toMatchObject({ name: "Kostka · kolík 1", size: [3, 8, 3], pos: [115.5, 4, 0] });
  expect(second?.pos[0]).toBeCloseTo(121.5);
  expect(() => splitBody(library, { ...request, pins: { ...pins, diameter: 18 } })).toThrow(
    "Průřez je na kolíky příliš",
  );
});

test("pins that a thin part cannot hide are shorter, or refused", () => {
  const plate = { ...request, positions: looseBox([60, 10, 40]), offset: 0 };
  const pins = { count: 2, diameter: 5, length: 12, clearance: 0.2 };
  const [a, , pin] = splitBody(library, { ...plate, pins });
  expect(pin?.size[1]).toBe(6.5);
  // The holes end inside, so no half is pierced.
  expect(volumeOf(a!)).toBeCloseTo(60 * 5 * 40 - 2 * rod(2.7, 3.75, 32), 0);
  expect(() => splitBody(library, { ...plate, positions: looseBox([60, 5, 40]), pins })).toThrow("příliš tenký");
});

test("holes for pins end inside the parts, also where a slanted cut leaves them thin", () => {
  const slanted: Vec3 = [-Math.SQRT1_2, Math.SQRT1_2, 0];
  const pins = { count: 2, diameter: 2, length: 6, clearance: 0.1 };
  const [a, b, , second] = splitBody(library, { ...request, normal: slanted, offset: 0, pins });
  expect(second?.name).toBe("Kostka · kolík 2");
  expect(volumeOf(a!) + volumeOf(b!)).toBeCloseTo(8000 - 2 * rod(1.1, 7, 32), 1);
});
