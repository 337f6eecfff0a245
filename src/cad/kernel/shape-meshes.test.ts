import { expect, test } from "vitest";
import { enclosureOf } from "../../core/geometry/enclosure.ts";
import { cross, dot, subtract } from "../../core/geometry/vectors.ts";
import { perAxis } from "../../core/model/axes.ts";
import type { CadResult, RecipeNode } from "../../core/model/types.ts";
import { box, cut, placed, rod } from "../recipe-samples.ts";
import { withKernel } from "./kernel.ts";
import { meshOf } from "./mesh-extract.ts";
import { buildShape } from "./recipe-build.ts";
import { loadKernel } from "./sample-kernel.ts";
import { meshesOf } from "./shape-meshes.ts";

const oc = await loadKernel();

type Mesh = CadResult["mesh"];
const valuesAt = (values: Float32Array, vertex: number) => perAxis((axis) => values[3 * vertex + axis]!);

/** The area of every face as its normals see it: triangles that are turned over or lie across one another change it. */
const areas = ({ faceGroups, triangles, vertices, normals }: Mesh) =>
  Object.fromEntries(
    faceGroups.map(({ faceId, start, count }) => {
      const corner = (i: number) => valuesAt(vertices, triangles[i]!);
      let area = 0;
      for (let i = start; i < start + count; i += 3) {
        const across = cross(subtract(corner(i + 1), corner(i)), subtract(corner(i + 2), corner(i)));
        area += dot(across, valuesAt(normals, triangles[i]!)) / 2;
      }
      return [faceId, area];
    }),
  );

function drilled(random: () => number): RecipeNode {
  const plate = box(60, 8, 40);
  const tub = cut(plate, placed(box(54, 8, 34), [0, 3, 0]));
  const part = Array.from({ length: 5 }).reduce<RecipeNode>(
    (rest) => {
      const tool = random() < 0.6 ? rod(1 + 6 * random(), 60) : box(1 + 6 * random(), 60, 1 + 6 * random());
      return cut(rest, placed(tool, [40 * random() - 20, 0, 24 * random() - 12], [20 * random(), 90 * random(), 0]));
    },
    random() < 0.5 ? plate : tub,
  );
  return placed(part, [300 * random(), 0, 0], [360 * random(), 360 * random(), 0]);
}

test("the triangles of a drilled part are closed, and every face has the area that the kernel itself gives it", () => {
  let seed = 1;
  const random = () => {
    seed = (seed * 48271) % 2147483647;
    return seed / 2147483647;
  };
  // A bore as thick as its plate slits it, and the slit ends within the face.
  const slit = cut(cut(box(60, 6, 40), rod(4, 8)), placed(rod(6, 60), [12, 0, -20], [90, 0, 0]));
  // Here straight pieces as long as elsewhere would cross.
  const thinWall = cut(rod(60, 5), placed(placed(rod(20, 9), [19.995, 0, 0]), [0, 0, 0], [0, 4.3, 0]));
  for (const part of [slit, thinWall, ...Array.from({ length: 6 }, () => drilled(random))]) {
    withKernel(oc, (scope) => {
      const shape = buildShape(scope, part);
      const fineness = { tolerance: 0.025, angle: 0.3 };
      const { mesh } = meshesOf(scope, shape, fineness);
      const corners = Float64Array.from([...mesh.triangles].flatMap((vertex) => valuesAt(mesh.vertices, vertex)));
      expect(enclosureOf(corners).isClosed, JSON.stringify(part)).toBe(true);
      const expected = Object.entries(areas(meshOf(scope, shape, fineness)));
      expect(areas(mesh), JSON.stringify(part)).toEqual(
        Object.fromEntries(expected.map(([face, area]) => [face, expect.closeTo(area, 2)])),
      );
    });
  }
});
