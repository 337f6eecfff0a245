import openLibrary from "manifold-3d";
import { BoxGeometry, type BufferGeometry, ConeGeometry, CylinderGeometry, Matrix4, SphereGeometry } from "three";
import { expect, test } from "vitest";
import { buildMesh } from "../mesh-slicing.ts";
import { badStarts } from "./mid-air.ts";

const library = await openLibrary();
library.setup();

const soup = (geometry: BufferGeometry) => [...geometry.toNonIndexed().getAttribute("position").array];
/** Stands in its place on the height `y`. */
const box = (y: number, { x = 0, width = 20, height = 20 } = {}) =>
  soup(new BoxGeometry(width, height, width).translate(x, y + height / 2, 0));
const ball = (y: number, x = 0) => soup(new SphereGeometry(10, 48, 24).translate(x, y, 0));
const cone = (radius: number, sides = 48) => new ConeGeometry(radius, 20, sides);
/** Begins as a point of the wall at x = 10, and reaches 16 mm out of it at the top. */
const bracket = soup(
  cone(8 * Math.SQRT2, 4)
    .rotateY(Math.PI / 4)
    .rotateX(Math.PI)
    .applyMatrix4(new Matrix4().makeShear(0, 0, 0.4, 0, 0, 0))
    .translate(14, 25, 0),
);

test.each([
  ["one on the bed", [box(0)], []],
  ["one that touches its neighbour's side only", [box(0), box(2.6, { x: 20 })], [[1, 2.6, "in-air"]]],
  ["one on top of another", [box(0), box(20)], []],
  ["a lid that is larger than its box", [box(0), box(20, { width: 40, height: 2 })], []],
  ["a lid that hovers", [box(0), box(21, { height: 2 })], [[1, 21, "in-air"]]],
  ["an arm that reaches into a column", [box(0, { height: 60 }), box(30, { x: 19 })], []],
  ["a ball on the bed", [ball(10)], [[0, 0, "on-tip"]]],
  ["a ball that is sunk into a plate", [box(0, { width: 30, height: 5 }), ball(14)], []],
  ["balls that grow into one another", [ball(10), ball(10, 8)], [0, 1].map((part) => [part, 0, "on-tip"])],
  ["a cone turned over", [soup(cone(10).rotateX(Math.PI).translate(0, 10, 0))], [[0, 0, "on-tip"]]],
  [
    "a cone turned over on a plate",
    [box(0, { width: 30, height: 5 }), soup(cone(10).rotateX(Math.PI).translate(0, 15, 0))],
    [[1, 5, "on-tip"]],
  ],
  [
    "a box on its edge",
    [soup(new BoxGeometry(10, 10, 60).rotateZ(Math.PI / 4).translate(0, Math.SQRT1_2 * 10, 0))],
    [[0, 0, "on-tip"]],
  ],
  ["a round bar that lies", [soup(new CylinderGeometry(5, 5, 60, 48).rotateX(Math.PI / 2).translate(0, 5, 0))], []],
  [
    "a box on low feet",
    [[...box(1.5, { width: 80 }), ...[-30, 30].flatMap((x) => box(0, { x, width: 10, height: 1.5 }))]],
    [],
  ],
  [
    "a tip that hangs from a roof",
    [
      [
        ...box(0, { height: 40 }),
        ...box(30, { x: 20, height: 10 }),
        ...soup(new ConeGeometry(4, 15, 24).rotateX(Math.PI).translate(24, 25, 0)),
      ],
    ],
    [[0, 17.5, "place-in-air"]],
  ],
  ["raised letters that touch a wall", [box(0, { height: 40 }), box(10, { x: 10.5, width: 1 })], []],
  [
    "a beam that touches two posts",
    [box(0, { height: 40 }), box(0, { x: 60, height: 40 }), box(30, { x: 30, width: 40 })],
    [],
  ],
  ["a foot that ends a hair above the bed", [[...box(0), ...box(0.4, { x: 30 })]], []],
  [
    "a thin plate beside the rest of its part",
    [[...box(0), ...box(10, { x: 30, height: 0.4 })]],
    [[0, 10, "place-in-air"]],
  ],
  [
    "a spire whose tip ends just above a step",
    [[...box(0), ...box(20.4, { x: 19 }), ...soup(new ConeGeometry(0.2, 2, 24).translate(-5, 19.92, 0))]],
    [],
  ],
  ["a bracket that grows out of a wall", [box(0, { height: 40 }), bracket], []],
  [
    "a pin with play in its bearing",
    [
      soup(new BoxGeometry(20, 20, 10).translate(0, 10, 0)),
      soup(new CylinderGeometry(3, 3, 30, 48).rotateX(Math.PI / 2).translate(0, 23.3, 0)),
    ],
    [],
  ],
])("%s", (_, parts, expected) => {
  const found = badStarts(library, parts.map(buildMesh), 0);
  expect(found.map(({ part, height, kind }) => [part, Number(height.toFixed(1)), kind])).toEqual(expected);
});
