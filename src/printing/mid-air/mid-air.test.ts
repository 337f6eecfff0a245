import openLibrary from "manifold-3d";
import { BoxGeometry, type BufferGeometry, ConeGeometry, CylinderGeometry, SphereGeometry, TorusGeometry } from "three";
import { expect, test } from "vitest";
import { partsInAir } from "./mid-air.ts";

const library = await openLibrary();
library.setup();

const soup = (geometry: BufferGeometry) => [...geometry.toNonIndexed().getAttribute("position").array];
/** Stands in its place on the height `y`. */
const box = (y: number, { x = 0, width = 20, height = 20 } = {}) =>
  soup(new BoxGeometry(width, height, width).translate(x, y + height / 2, 0));

test.each([
  ["one on the bed", [box(0)], []],
  ["one that touches its neighbour's side only", [box(0), box(2.6, { x: 20 })], [[1, 2.6, true]]],
  ["one on top of another", [box(0), box(20)], []],
  ["a lid that is larger than its box", [box(0), box(20, { width: 40, height: 2 })], []],
  ["a lid that hovers", [box(0), box(21, { height: 2 })], [[1, 21, true]]],
  ["an arm that reaches into a column", [box(0, { height: 60 }), box(30, { x: 19 })], []],
  ["a ball on the bed", [soup(new SphereGeometry(10, 48, 24).translate(0, 10, 0))], []],
  [
    "a tip that hangs from a roof",
    [
      [
        ...box(0, { height: 40 }),
        ...box(30, { x: 20, height: 10 }),
        ...soup(new ConeGeometry(4, 15, 24).rotateX(Math.PI).translate(24, 25, 0)),
      ],
    ],
    [[0, 17.5, false]],
  ],
  ["raised letters that touch a wall", [box(0, { height: 40 }), box(10, { x: 10.5, width: 1 })], []],
  [
    "a beam that touches two posts",
    [box(0, { height: 40 }), box(0, { x: 60, height: 40 }), box(30, { x: 30, width: 40 })],
    [],
  ],
  ["a foot that ends a hair above the bed", [[...box(0), ...box(0.4, { x: 30 })]], []],
  ["a thin plate beside the rest of its part", [[...box(0), ...box(10, { x: 30, height: 0.4 })]], [[0, 10, false]]],
  [
    "a spire whose tip ends just above a step",
    [[...box(0), ...box(20.4, { x: 19 }), ...soup(new ConeGeometry(0.2, 2, 24).translate(-5, 19.92, 0))]],
    [],
  ],
  ["a ring that stands upright", [soup(new TorusGeometry(10, 3, 24, 48).translate(0, 13, 0))], []],
  [
    "a pin with play in its bearing",
    [
      soup(new BoxGeometry(20, 20, 10).translate(0, 10, 0)),
      soup(new CylinderGeometry(3, 3, 30, 48).rotateX(Math.PI / 2).translate(0, 23.3, 0)),
    ],
    [],
  ],
])("%s", (_, parts, expected) => {
  const found = partsInAir(library, parts, 0);
  expect(found.map(({ part, height, isWhole }) => [part, Number(height.toFixed(1)), isWhole])).toEqual(expected);
});
