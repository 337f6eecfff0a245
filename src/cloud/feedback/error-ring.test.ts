import { expect, test } from "vitest";
import { loggedText, remember, rememberedErrors } from "./error-ring.ts";

test("the last thirty errors are remembered, repetitions in a row as one", () => {
  for (let n = 0; n <= 30; n++) remember("error", `Chyba ${n}`);
  remember("console", "Chyba 30");
  remember("error", "");
  const errors = rememberedErrors();
  expect([errors.length, errors[0]?.text]).toEqual([30, "Chyba 1"]);
  expect(errors.at(-1)).toMatchObject({ kind: "error", text: "Chyba 30", count: 2 });
});

test("a logged message says what its parts say", () => {
  const circle: Record<string, unknown> = {};
  circle.self = circle;
  expect(loggedText(["Nejde", new Error("uložit"), { id: 1 }, undefined, circle])).toBe(
    'Nejde uložit {"id":1} undefined [object Object]',
  );
});
