/*
 * Checks the ways a body's position, rotation or size can change: by a typed value, by a drag and
 * by alignment to another box. Results are compared by value, but where nothing changes the very
 * same object has to come back. Refusals are matched by their message, so the wording and the
 * number format in it are part of what is tested.
 */
import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import { encodePositions } from "../../core/model/mesh-data.ts";
import type { Body } from "../../core/model/types.ts";
import { entryText } from "./display-units.ts";
import {
  type Anchor,
  alignedBody,
  type Change,
  centredBody,
  transformedBody,
  withTransforms,
} from "./transform-rules.ts";

const box = sampleBody({ size: [40, 30, 20], pos: [0, 20, 0], faceColors: { "c:1": "#ffffff" } });
/**
 * The hole reaches x = 17.5, within the half width of 20 but outside the 15 that a width of 30
 * would leave.
 */
const drilled = sampleBody({ ...box, holes: [{ x: 15, z: 0, diameter: 5 }] });
const positions = encodePositions(Float32Array.of(0.5, -0.5, -0.5, -0.5, 0.5, -0.5, -0.5, -0.5, 0.5));
/**
 * Spreading `box` gives the mesh the same id, so a lookup by id treats both alike.
 */
const mesh: Body = {
  ...box,
  type: "mesh",
  size: [10, 20, 30],
  mesh: { encoding: "float32-le", triangles: 1, positions },
};

test("a typed value changes what it names", () => {
  expect(transformedBody(box, { mode: "pos", axis: 2, value: 1.23456789 })).toEqual({ ...box, pos: [0, 20, 1.234568] });
  const wider = transformedBody(box, { mode: "size", axis: 0, value: 50 });
  expect(wider.size).toEqual([50, 30, 20]);
  expect(wider.faceColors).toEqual(box.faceColors);
});

test("a mesh keeps its proportions when it should", () => {
  const change = { mode: "size", axis: 0, value: 20 } as const;
  // The typed 20 is twice the old width of 10, and that factor goes to the other two lengths as
  // well.
  expect(transformedBody(mesh, { ...change, proportional: true }).size).toEqual([20, 40, 60]);
  expect(transformedBody(mesh, change).size).toEqual([20, 20, 30]);
});

// A row has to pass the checks that come before the one it aims at: kind of part, then range, then
// the scaled lengths, then holes. The tall mesh passes with its typed 30, but the factor of 3
// takes its height of 500 to 1500.
test.each<[body: Body | undefined, change: Change, refusal: string]>([
  [undefined, { mode: "pos", axis: 0, value: 1 }, "Zadej platnou hodnotu a vyber osu."],
  [box, { mode: "pos", axis: 0, value: Number.NaN }, "Pozice musí být od −5 000 do 5 000 mm."],
  [box, { mode: "pos", axis: 0, value: 5001 }, "Pozice musí být od −5 000 do 5 000 mm."],
  [box, { mode: "rot", axis: 0, value: 365 }, "Úhel musí být od −360 do 360°."],
  [box, { mode: "size", axis: 0, value: 0.5 }, "Rozměry musí být od 1 do 1 000 mm."],
  [mesh, { mode: "size", axis: 0, value: 0 }, "Rozměry musí být od 0,001 do 1 000 mm."],
  [
    { ...mesh, size: [10, 500, 30] },
    { mode: "size", axis: 0, value: 30, proportional: true },
    "Změnou měřítka by rozměry překročily rozsah 0,001 až 1 000 mm.",
  ],
  [drilled, { mode: "size", axis: 0, value: 30 }, "Díra musí zůstat uvnitř tělesa s okrajem alespoň 0,1 mm."],
  [
    sampleBody({ ...box, type: "cad" }),
    { mode: "size", axis: 0, value: 30 },
    "Rozměry CAD dílu měň modelovací operací.",
  ],
  [
    sampleBody({ ...box, type: "preset" }),
    { mode: "size", axis: 0, value: 30 },
    "Rozměry tohoto tvaru změň v jeho parametrech.",
  ],
])("refusal %#", (body, change, refusal) => {
  expect(() => transformedBody(body, change)).toThrow(refusal);
});

test("a drag that ends where it began leaves the list as it is", () => {
  const bodies = [box, mesh];
  // The vector is a fresh array with equal numbers, so equality is judged by value while the list
  // is kept by reference.
  expect(withTransforms(bodies, "pos", new Map([["a", [...box.pos]]]))).toBe(bodies);
  expect(withTransforms(bodies, "pos", new Map([["gone", [1, 2, 3]]]))).toBe(bodies);
});

test("parts are aligned by their boxes, along the chosen axes only", () => {
  const own = { min: [-20, 5, -10], max: [20, 35, 10] } as const;
  const target = { min: [100, 0, 100], max: [110, 50, 160] } as const;
  // Y is not among the axes, so it stays at 20 although the boxes differ there.
  const placed = (anchor: Anchor) => alignedBody(box, own, target, anchor, [0, 2]).pos;
  expect(placed("center")).toEqual([105, 20, 130]);
  expect(placed("min")).toEqual([120, 20, 110]);
  expect(placed("max")).toEqual([90, 20, 150]);
  // The own box begins 20 before its centre in X, so it touches the target's end at 110 from 130.
  expect(placed("touch-max")).toEqual([130, 20, 170]);
  expect(placed("touch-min")).toEqual([80, 20, 90]);
  expect(centredBody({ ...box, pos: [7, 20, 0] }, { min: [0, 0, 0], max: [20, 9, 4] }).pos).toEqual([-3, 20, -2]);
  // Touching the far end would put the centre at x = 5020.
  const far = { min: [4990, 0, 0], max: [5000, 1, 1] } as const;
  expect(() => alignedBody(box, own, far, "touch-max", [0])).toThrow("Zarovnání přesahuje povolený rozsah polohy.");
});

test("limits are named in the unit that is typed in, and what inches miss by their decimals is within them", () => {
  const width = (value: number) => ({ mode: "size", axis: 0, value }) as const;
  // Rounding to six decimals already brings this to 1000 before the range is checked.
  expect(transformedBody(box, width(1000.0000004), "in").size).toEqual([1000, 30, 20]);
  expect(transformedBody(box, width(40))).toBe(box);
  // The value stays in millimetres; only the limits in the message are divided by 10.
  expect(() => transformedBody(box, width(0.5), "cm")).toThrow("Rozměry musí být od 0,1 do 100 cm.");
  expect([entryText(4, 1), entryText(33.333, 1), entryText(0.0012, 1), entryText(0, 1)]).toEqual([
    "4",
    "33.3",
    "0.0012",
    "0",
  ]);
});
