/*
 * Checks that triangles turned into a mesh part stay where they stood, and that the part gets the
 * right size, look and limits. The base part is both turned and shifted, so an offset that is
 * lost, or added without the turn, shows up. The expected places are worked out with three.js,
 * apart from the code under test.
 */
import { Euler, Vector3 } from "three";
import { expect, test } from "vitest";
import { decodePositions } from "../model/mesh-data.ts";
import type { Body } from "../model/types.ts";
import { sculptMeshBody } from "./mesh-body.ts";
import { box } from "./mesh-samples.ts";
import { triangulate } from "./triangulate.ts";

const base: Body = {
  id: "a",
  type: "box",
  name: "Díl",
  color: "#112233",
  size: [1, 1, 1],
  pos: [100, 20, -3],
  rot: [10, 20, 30],
};

/** A box with its lowest corner at (5, 6, 7), and a vertex far away that no triangle uses. */
function edited() {
  const mesh = box(4, 2, 8);
  // The middle comes to lie at (7, 7, 11), so the position of the part has to change. If the stray
  // vertex counted, the width would be 895 mm, which is wrong but not refused.
  const position = [...mesh.verts.flatMap(([x, y, z]) => [x + 7, y + 7, z + 11]), 900, 900, 900];
  return { position, index: triangulate(mesh).indices };
}

test("the new part stands where its triangles stood, whatever vertices lie about", () => {
  const { position, index } = edited();
  const body = sculptMeshBody({ position, index }, base);
  expect(body.size).toEqual([4, 2, 8]);
  const unit = decodePositions(body.mesh);
  const turn = new Euler(...base.rot.map((angle) => (angle * Math.PI) / 180));
  // The part has no index: corner k of its positions belongs to vertex index[k] of the source.
  index.forEach((vertex, corner) => {
    const before = new Vector3()
      .fromArray(position, 3 * vertex)
      .applyEuler(turn)
      .add(new Vector3(...base.pos));
    const after = new Vector3().fromArray(unit, 3 * corner).multiply(new Vector3(...body.size));
    expect(
      after
        .applyEuler(turn)
        .add(new Vector3(...body.pos))
        .distanceTo(before),
    ).toBeLessThan(1e-5);
  });
});

test("it keeps what marks the part and drops what shaped it", () => {
  // What is taken out here is derived from the triangles. `reference` has to survive although it
  // is false.
  const { mesh, size, pos, ...kept } = sculptMeshBody(edited(), {
    ...base,
    reference: false,
    mirrorX: true,
    material: { metalness: 1 },
    hidden: true,
    taper: 0.5,
    faceColors: { "m:1": "#000000" },
  } as Body);
  expect(kept).toEqual({
    id: "a",
    type: "mesh",
    name: "Díl",
    color: "#112233",
    rot: [10, 20, 30],
    sculpted: true,
    reference: false,
    mirrorX: true,
    hidden: true,
    material: { metalness: 1 },
  });
});

test.each([
  ["a flat sheet", [0, 0, 0, 1, 0, 0, 0, 1, 0]],
  ["more than a metre", [0, 0, 0, 1001, 1, 0, 0, 1, 1]],
  ["no number", [0, 0, Number.NaN, 1, 1, 0, 0, 1, 1]],
])("%s is refused", (_, position) => {
  // A NaN extent fails both comparisons with the limits, so the check has to demand sizes within
  // them instead of looking for one outside.
  expect(() => sculptMeshBody({ position, index: [0, 1, 2] }, base)).toThrow(
    "Rozměry tvarovaného dílu musí zůstat mezi 0,001 a 1 000 mm.",
  );
});
