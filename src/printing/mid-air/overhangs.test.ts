import openLibrary from "manifold-3d";
import { BoxGeometry, type BufferGeometry, CylinderGeometry } from "three";
import { expect, test } from "vitest";
import { buildMesh } from "../mesh-slicing.ts";
import { overhangsOf } from "./overhangs.ts";

const library = await openLibrary();
library.setup();

const box = (width: number, height: number, depth: number, x = 0, y = 0) =>
  new BoxGeometry(width, height, depth).translate(x, y + height / 2, 0);
const posts = (apart: number) => [-1, 1].map((side) => box(20, 40, 20, side * (apart / 2 + 10)));
const rod = (low: number, high: number, height: number, y = 0) =>
  new CylinderGeometry(high, low, height, 48).translate(0, y + height / 2, 0);
const table = (apart: number) => [
  ...posts(apart).flatMap((post) => [-1, 1].map((side) => post.clone().translate(0, 0, side * (apart / 2 + 10)))),
  box(apart + 40, 3, apart + 40, 0, 40),
];
/** The fourth side of six, with two triangles, looks down. */
function withoutUnderside(shape: BufferGeometry): BufferGeometry {
  return shape.setIndex([...shape.getIndex()!.array].filter((_, i) => Math.floor(i / 6) !== 3));
}
/** Closed, with a wall of 2 mm. */
const hollow = (width: number) => [box(width, 80, 80), box(width - 4, 76, 76, 0, 2).scale(-1, 1, 1)];

test.each([
  ["a tower", [box(40, 100, 40)], "none"],
  ["a tower with a shelf of 30 mm", [box(40, 100, 40), box(30, 5, 40, 35, 60)], 60],
  ["the same shelf without its underside", [box(40, 100, 40), withoutUnderside(box(30, 5, 40, 35, 60))], 60],
  ["a tower with a shelf of 3 mm", [box(40, 100, 40), box(3, 5, 40, 21.5, 60)], "small"],
  ["a tower with a thin shelf", [box(40, 100, 40), box(30, 0.4, 40, 35, 60.2)], 61],
  ["a closed box", hollow(80), 78],
  ["a narrow closed box", hollow(24), "small"],
  ["a bridge of 25 mm", [...posts(25), box(65, 5, 10, 0, 40)], "small"],
  ["a bridge of 50 mm", [...posts(50), box(90, 5, 10, 0, 40)], 40],
  ["a slab on four legs that are 20 mm apart", table(20), "small"],
  ["a slab on four legs that are 35 mm apart", table(35), 40],
  ["two arms that don't meet", [...posts(25), box(12, 5, 10, -6.5, 30), box(12, 5, 10, 6.5, 30)], 30],
  ["a bolt on its tip", [rod(4, 4, 30), rod(6.5, 6.5, 5, 30)], "small"],
  ["a post on a plate", [box(40, 5, 40), box(10, 30, 10, 0, 5)], "none"],
  ["a funnel of 45°", [rod(8, 28, 20)], "none"],
  ["a funnel of 70°", [rod(8, 62, 20)], 3],
])("%s", (_, parts, expected) => {
  // Turned a little: bridges are found in any direction.
  for (const angle of [0, 0.2]) {
    const turned = parts.map((part) => part.clone().rotateY(angle).toNonIndexed().getAttribute("position").array);
    const found = overhangsOf(library, turned.map(buildMesh), 0);
    expect(typeof found === "number" ? Math.round(found) : found).toBe(expected);
  }
});
