import type { Box3, BufferAttribute } from "three";
import { expect, test } from "vitest";
import { fromTriangles, volume } from "../../core/geometry/mesh-ops.ts";
import type { Body, CadFace } from "../../core/model/types.ts";
import { preciseBox } from "./bounds.ts";
import { centimetre as box, createSampleScene, exactCube } from "./sample-scene.ts";
import { worldCorners } from "./world-triangles.ts";

const numbers = ({ min, max }: Box3) =>
  [...min.toArray(), ...max.toArray()].map((value) => Math.round(value * 1e4) / 1e4);

test("whatever did not change is neither built nor replaced", () => {
  const { meshes, show, change } = createSampleScene();
  const sphere = { type: "sphere", taper: 0.2 } as const;
  show(box("a", sphere), box("b", sphere));
  const [a, b] = meshes.all().map((mesh) => ({ mesh, geometry: mesh.geometry, material: mesh.material }));
  change("a", { color: "#123456", pos: [9, 9, 9], size: [20, 20, 20] });
  expect(meshes.of("a")).toBe(a?.mesh);
  expect(a?.mesh.position.x).toBe(9);
  expect(a?.mesh.material).not.toBe(a?.material);
  expect(b?.mesh.material).toBe(b?.material);
  expect(b?.mesh.geometry).toBe(b?.geometry);
  const built = a?.mesh.geometry;
  change("a", { color: "#654321" });
  expect(a?.mesh.geometry).toBe(built);
});

test("a live mirror shows the exact mirror image, and its faces look outward", () => {
  const { meshes, show } = createSampleScene();
  const pose = { size: [20, 5, 8], pos: [30, 15, 3], rot: [10, 20, 30], mirrorX: true } as const;
  show(box("a", { type: "preset", preset: { shape: "wedge", params: {} }, ...pose }));
  const [own, twin] = meshes.all();
  if (!own || !twin) throw new Error("A twin is missing.");
  expect(twin.userData).toMatchObject({ id: "a", mirroredTwin: true, pending: false });
  const [minX, minY, minZ, maxX, maxY, maxZ] = numbers(preciseBox(own)) as [
    number,
    number,
    number,
    number,
    number,
    number,
  ];
  expect(numbers(preciseBox(twin))).toEqual([-maxX, minY, minZ, -minX, maxY, maxZ]);
  expect(volume(fromTriangles(worldCorners(twin), 1e-6))).toBeCloseTo((20 * 5 * 8) / 2, 1);
});

test("an exact result never hides a taper, and comes back when that is gone", () => {
  const { meshes, exact, show, change } = createSampleScene();
  exact.set("a", exactCube());
  show(box("a", { taper: 0.5, faceColors: { "c:0": "#ff0000" } }));
  expect(meshes.of("a")?.userData).toMatchObject({ pending: false, result: undefined });
  change("a", { taper: 0 });
  expect(meshes.of("a")?.userData.result).toBeDefined();
  expect(numbers(preciseBox(meshes.all()[0]!))).toEqual([-5, 0, -5, 5, 10, 5]);
});

test.each<[string, Partial<Body>]>([
  ["a taper", { taper: 0.5 }],
  ["a twist", { mods: { twist: 90 } }],
  ["smoothing", { mods: { subdiv: 1 } }],
  ["all at once, in a row", { taper: 0.2, mods: { subdiv: 2, bend: 40, array: { count: 3, dx: 15, dy: 0, dz: 0 } } }],
])("a painted face keeps its colour under %s", (_, change) => {
  const { meshes, exact, show } = createSampleScene();
  const faces = [0, 1, 2, 3, 4, 5].map((index) => ({ index, id: 200 + index }) as CadFace);
  exact.set("exact", { ...exactCube(), faces });
  // The third side of a cube is its top.
  show(
    box("exact", { ...change, faceColors: { "c:2": "#ff0000" } }),
    box("plain", { ...change, faceColors: { "m:4": "#ff0000" } }),
  );
  for (const { geometry, userData } of meshes.all()) {
    const { color } = geometry.attributes;
    const isRed = (triangle: number) => color!.getX(3 * triangle) === 1 && color!.getY(3 * triangle) === 0;
    const painted = Array.from({ length: color!.count / 3 }, (_, triangle) => triangle).filter(isRed);
    expect((6 * painted.length) / (color!.count / 3), userData.id).toBeCloseTo(1, 5);
  }
});

test("parts wait for their exact surface only when they can have one", () => {
  const { meshes, show } = createSampleScene();
  const painted = { faceColors: { "c:0": "#ff0000" } };
  show(box("box", painted), box("hull", { ...painted, type: "preset", preset: { shape: "hull", params: {} } }));
  expect(meshes.all().map(({ userData }) => userData.pending)).toEqual([true, false]);
});

test("the overhang view judges by the lowest point, however the parts are turned", () => {
  const { meshes, show } = createSampleScene({ overhang: true });
  show(box("laid flat", { size: [10, 100, 10], pos: [0, 5, 0], rot: [90, 0, 0] }));
  expect(meshes.overhangs()).toMatchObject({ criticalPercent: 0 });
  show(box("on edge", { size: [100, 5, 100], pos: [0, 50, 0], rot: [0, 0, 90] }), box("hanging", { pos: [40, 30, 0] }));
  expect(meshes.overhangs()).toMatchObject({ criticalPercent: 8 });
  for (const below of [box("a"), box("a mirror image", { pos: [-20, 5, 0], mirrorX: true })]) {
    show(below, box("b", { pos: [2 - below.pos[0], 15, 0] }));
    expect(meshes.overhangs()).toMatchObject({ criticalPercent: 0 });
  }
});

test("the overhang view looks again only at parts that a moved one may carry", () => {
  const { meshes, show, change } = createSampleScene({ overhang: true });
  show(box("moved"), box("far away", { pos: [50, 5, 0] }), box("above", { pos: [0, 15, 0] }));
  const shown = () => ["far away", "above"].map((id) => meshes.of(id)!.geometry);
  const paintings = () => shown().map((part) => (part.getAttribute("color") as BufferAttribute).version);
  const before = shown();
  const [far, above] = paintings();
  change("moved", { pos: [8, 5, 0] });
  expect(paintings()).toEqual([far, above! + 1]);
  expect(shown()).toEqual(before);
});
