import { expect, test } from "vitest";
import { hasLiveMods, modsError } from "./mods-schema.ts";

test.each([
  [undefined, ""],
  [null, "Neplatné modifikátory."],
  [[], "Neplatné modifikátory."],
  [{ twist: -720, bend: 180, noise: -20, subdiv: 2, array: { count: 20, dx: -1000 } }, ""],
  [{ twist: 721 }, "Modifikátor je mimo povolený rozsah."],
  [{ noise: "5" }, "Modifikátor je mimo povolený rozsah."],
  [{ subdiv: 1.5 }, "Vyhlazení může mít 0 až 2 úrovně."],
  [{ array: null }, "Pole může mít 1 až 20 kopií."],
  [{ array: { count: 1e9 } }, "Pole může mít 1 až 20 kopií."],
  [{ array: { count: 2, dz: 1001 } }, "Rozestup pole je mimo rozsah."],
])("modifiers %j are answered with «%s»", (mods, error) => expect(modsError(mods)).toBe(error));

test("zeros and an array of one copy are no modifiers", () => {
  expect(hasLiveMods({ twist: 0, subdiv: 0, array: { count: 1, dx: 5 } })).toBe(false);
  expect(hasLiveMods({ twist: -15 })).toBe(true);
  expect(hasLiveMods({ array: { count: 2 } })).toBe(true);
});
