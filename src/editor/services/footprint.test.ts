import { expect, test } from "vitest";
import { box, looseTriangles, sphere } from "../../core/geometry/mesh-samples.ts";
import { triangulate } from "../../core/geometry/triangulate.ts";
import { footprintStrips, type SeenTriangles } from "./footprint.ts";

const areaOf = (triangles: SeenTriangles) =>
  footprintStrips(triangles).reduce((sum, [, , width, height]) => sum + width * height, 0);

test("the strips cover what is seen of a part from above", () => {
  const ball = sphere(96, 48, 20);
  const circle = expect.closeTo(1, 2);
  expect(areaOf({ positions: looseTriangles(ball), index: undefined }) / (Math.PI * 400)).toEqual(circle);
  const indexed = { positions: ball.verts.flat(), index: triangulate(ball).indices };
  expect(areaOf(indexed) / (Math.PI * 400)).toEqual(circle);

  const strips = footprintStrips({ positions: looseTriangles(box(40, 10, 20)), index: undefined });
  const [first, last] = [strips[0]!, strips.at(-1)!];
  expect([first[0], first[1], first[0] + first[2], last[1] + last[3]].map(Math.round)).toEqual([-20, -10, 20, 10]);
  expect(footprintStrips({ positions: [], index: undefined })).toEqual([]);
});
