/*
 * Holds the catalogue of preset shapes to its own rules: the defaults must pass, a value at a
 * limit must get the right answer, and parts and outlines must come out with the promised place
 * and extent. Messages are compared word for word, so a changed wording has to be changed here
 * too.
 */
import { expect, test } from "vitest";
import { PRESETS, presetBody, presetDefaults, presetError, profileCommands } from "./preset-schema.ts";

test("every shape of the catalogue is valid with its own defaults", () => {
  expect(PRESETS.map(({ id, size }) => presetError(id, size, presetDefaults(id)))).toEqual(PRESETS.map(() => ""));
});

// A tube 20 mm deep needs a wall below 20 / 2 − 0.001 = 9.999, so 9.998 passes and 9.999 doesn't.
test.each([
  ["constructor", [40, 8, 40], {}, "Zadej rozměry od 1 do 1 000 mm."],
  ["anything", null, null, "Neplatné parametry tvaru."],
  ["star", [40, 8, 40], { points: 12, inner: 0.8 }, ""],
  ["star", [40, 8, 40], { points: 4.5, inner: 0.8 }, "Hvězda má 3 až 12 cípů a poměr vnitřního poloměru 0,2 až 0,8."],
  ["tube", [30, 40, 20], { wall: 9.998 }, ""],
  ["tube", [30, 40, 20], { wall: 9.999 }, "Stěna musí být alespoň 0,1 mm a menší než polovina průměru."],
  ["rounded", [40, 8, 40], { radius: 4 }, "Poloměr musí být alespoň 0,1 mm a menší než polovina nejmenšího rozměru."],
  ["torus", [40, 8, 40], { tube: 8 }, ""],
  ["torus", [40, 9, 40], { tube: 8 }, "Prstenec má kruhový průměr a průřez menší než polovina vnějšího průměru."],
  [
    "hull",
    [30, 14, 90],
    { ...presetDefaults("hull"), nose: undefined },
    "Příď 0,05–0,9, špička 0–1, záď 0,1–1 a hřbet 0,3–2.",
  ],
])("%s of size %j with %j is answered with «%s»", (id, size, params, error) => {
  expect(presetError(id, size, params)).toBe(error);
});

test("a preset part stands on the bed under its catalogue name, and a wrong one is not made", () => {
  const body = presetBody("spike", [8, 8, 40], presetDefaults("spike"), "");
  expect(body).toMatchObject({ type: "preset", name: "Hrot", pos: [0, 4, 0], preset: { shape: "spike" } });
  expect(() => presetBody("polygon", [40, 8, 40], { sides: 2 })).toThrow("Mnohoúhelník má 3 až 12 stran.");
});

test("a star fills its square and points to −Z", () => {
  const points = profileCommands("star", { points: 5, inner: 0.4 }).map((command) => command.slice(-2) as number[]);
  expect(points).toHaveLength(10);
  // Unfitted, the five tips reach from −1 to only about 0.81 along the second axis; without the
  // stretching to the full square, the star would be shallower than its size says.
  for (const axis of [0, 1]) {
    const along = points.map((point) => point[axis] ?? 0);
    expect(Math.min(...along)).toBeCloseTo(-0.5, 12);
    expect(Math.max(...along)).toBeCloseTo(0.5, 12);
  }
  expect(points[0]?.[0]).toBeCloseTo(0, 12);
  expect(points[0]?.[1]).toBeCloseTo(-0.5, 12);
});
