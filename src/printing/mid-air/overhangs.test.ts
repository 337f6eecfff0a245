import openLibrary from "manifold-3d";
import { BoxGeometry, CylinderGeometry } from "three";
import { expect, test } from "vitest";
import { buildMesh } from "../mesh-slicing.ts";
import { firstOverhang } from "./overhangs.ts";

const library = await openLibrary();
library.setup();

const box = (width: number, height: number, depth: number, x = 0, y = 0) =>
  new BoxGeometry(width, height, depth).translate(x, y + height / 2, 0);
const posts = (apart: number) => [-1, 1].map((side) => box(20, 40, 20, side * (apart / 2 + 10)));
const funnel = (lean: number) => [new CylinderGeometry(8 + 20 * lean, 8, 20, 48).translate(0, 10, 0)];

test.each([
  ["a shelf of 3 mm", [box(20, 60, 20), box(3, 5, 20, 11.5, 30)], undefined],
  ["a shelf of 8 mm", [box(20, 60, 20), box(8, 5, 20, 14, 30)], 30],
  ["a bridge of 25 mm", [...posts(25), box(65, 5, 10, 0, 40)], undefined],
  ["a bridge of 50 mm", [...posts(50), box(90, 5, 10, 0, 40)], 40],
  ["two arms that don't meet", [...posts(25), box(12, 5, 10, -6.5, 30), box(12, 5, 10, 6.5, 30)], 30],
  ["a funnel of 45°", funnel(1), undefined],
  ["a funnel of 70°", funnel(2.7), 3],
])("%s", (_, parts, height) => {
  const meshes = parts.map((part) => buildMesh(part.toNonIndexed().getAttribute("position").array));
  // Turned a little: bridges are found in any direction.
  const found = [0, 0.2].map((angle) => {
    const turned = parts.map((part) => part.clone().rotateY(angle).toNonIndexed().getAttribute("position").array);
    return firstOverhang(library, angle ? turned.map(buildMesh) : meshes, 0);
  });
  for (const each of found) {
    if (height === undefined) expect(each).toBeUndefined();
    else expect(Math.abs(each! - height)).toBeLessThan(1);
  }
});
