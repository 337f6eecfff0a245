import { expect, test } from "vitest";
import { decodePositions, encodePositions, prepareSTLBody } from "./mesh-data.ts";
import type { EncodedMesh } from "./types.ts";

/** Two of its corners span the unit box. */
const SPANNING = [-0.5, -0.5, -0.5, 0.5, 0.5, 0.5, 0.25, -0.125, 0];

function mesh(values: readonly number[], change: Partial<EncodedMesh> = {}): EncodedMesh {
  return { encoding: "float32-le", triangles: values.length / 9, positions: encodePositions(values), ...change };
}

test("coordinates survive the text, which is plain little-endian base64", () => {
  expect(encodePositions([0.5])).toBe("AAAAPw==");
  const encoded = mesh(SPANNING);
  expect([...decodePositions(encoded)]).toEqual(SPANNING);
  expect(decodePositions({ ...encoded })).toBe(decodePositions(encoded));
});

const HEADER = "Neplatná geometrie importované sítě.";
const VALUES = "Síť obsahuje neplatné souřadnice.";
const ENVELOPE = "Síť nemá platnou normalizovanou obálku.";
const text = mesh(SPANNING).positions;

test.each([
  ["no mesh", null, HEADER],
  ["padding", mesh(SPANNING, { positions: `${text.slice(0, -1)}=` }), HEADER],
  ["a character outside the alphabet", mesh(SPANNING, { positions: `č${text.slice(1)}` }), HEADER],
  ["more triangles than the text holds", mesh(SPANNING, { triangles: 2 }), HEADER],
  ["a count written as text", mesh(SPANNING, { triangles: "1" as unknown as number }), HEADER],
  ["too many triangles", mesh(SPANNING, { triangles: 200_001, positions: text.repeat(200_001) }), HEADER],
  ["a corner outside the box", mesh([0.5001, ...SPANNING.slice(1)]), VALUES],
  ["a coordinate that is no number", mesh([...SPANNING.slice(0, 8), Number.NaN]), VALUES],
  ["a mesh without thickness", mesh([-0.5, 0, -0.5, 0.5, 0, 0.5, 0, 0, 0]), ENVELOPE],
  ["a mesh that doesn't reach an end", mesh([-0.49989, ...SPANNING.slice(1)]), ENVELOPE],
])("%s is refused", (_, wrong, message) => expect(() => decodePositions(wrong)).toThrow(message));

test("an imported file stands on the bed in millimetres, its height along Y", () => {
  const body = prepareSTLBody(
    { coordinates: Float32Array.from(SPANNING), rawSize: [1, 2, 3] },
    { name: "  ", unit: "in" },
  );
  expect(body.name).toBe("Import STL");
  expect(body.size[0]).toBeCloseTo(25.4);
  expect(body.size[1]).toBeCloseTo(76.2);
  expect(body.size[2]).toBeCloseTo(50.8);
  expect(body.pos[1]).toBeCloseTo(38.1);
  expect([...decodePositions(body.mesh).slice(6)]).toEqual([0.25, 0, 0.125]);
});

test.each([
  [{ scale: 0 }, "Zkontroluj jednotky a měřítko importu."],
  [{ unit: "toString" as "mm" }, "Zkontroluj jednotky a měřítko importu."],
  [{ scale: 0.0004 }, "Rozměry musí být od 0,001 do 1 000 mm. Uprav jednotky nebo měřítko."],
])("an import with %j is refused", (options, message) => {
  expect(() => prepareSTLBody({ coordinates: Float32Array.from(SPANNING), rawSize: [1, 2, 3] }, options)).toThrow(
    message,
  );
});
