import { expect, test } from "vitest";
import type { Vec3 } from "../../core/model/types.ts";
import { AXES, TRANSFORMS, type TransformInput, type TransformKind, withKey } from "./transform-rules.ts";

const INPUT: TransformInput = {
  pivot: [1, 0, 0],
  center: [100, 100],
  start: [200, 100],
  pointer: [200, 100],
  dragged: [1.4, 2.6, 0],
  axis: undefined,
  towardsCamera: [0, 0, 1],
  typed: "",
  snap: false,
};

const CASES: [kind: TransformKind, given: Partial<TransformInput>, reading: string, moved: Vec3][] = [
  ["move", {}, "Posun X 1.40 · Y 2.60 · Z 0.00 mm", [4.4, 2.6, 0]],
  ["move", { snap: true }, "Posun X 1.00 · Y 3.00 · Z 0.00 mm", [4, 3, 0]],
  ["move", { axis: AXES.y }, "Posun 2.60 mm", [3, 2.6, 0]],
  ["move", { typed: "2" }, "Posun X 2.00 · Y 0.00 · Z 0.00 mm", [5, 0, 0]],
  ["move", { typed: "2.5", axis: AXES.y, snap: true }, "Posun 2.50 mm", [3, 2.5, 0]],
  ["move", { typed: "5.", axis: AXES.y }, "Posun 2.60 mm", [3, 2.6, 0]],
  ["scale", {}, "Měřítko 1.000× (100 %)", [3, 0, 0]],
  ["scale", { pointer: [100, 254], snap: true }, "Měřítko 1.500× (150 %)", [4, 0, 0]],
  ["scale", { typed: "-2" }, "Měřítko -2.000× (-200 %)", [-3, 0, 0]],
  ["scale", { typed: "3", axis: AXES.y }, "Měřítko 3.000× (300 %)", [3, 0, 0]],
  ["rotate", { pointer: [100, 20] }, "Otočení 90.0°", [1, 2, 0]],
  ["rotate", { pointer: [180, 20], snap: true }, "Otočení 45.0°", [1 + Math.SQRT2, Math.SQRT2, 0]],
  ["rotate", { typed: "90", axis: AXES.y }, "Otočení 90.0°", [1, 0, -2]],
];

test.each(CASES)("%s %o", (kind, given, reading, moved) => {
  const transform = TRANSFORMS[kind]({ ...INPUT, ...given });
  expect(transform.reading).toBe(reading);
  transform.move([3, 0, 0]).forEach((value, axis) => {
    expect(value).toBeCloseTo(moved[axis]!);
  });
});

test("the minus key turns a typed number around, and a comma is a decimal point", () => {
  const type = (keys: string[]) => keys.reduce((text, key) => withKey(text, key) ?? text, "");
  expect(type(["1", "2", "-", "Shift", "5", "Backspace"])).toBe("-12");
  expect(type(["-", "1", "-", ",", "5"])).toBe("1.5");
});
