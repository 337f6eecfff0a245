import { expect, test } from "vitest";
import { openPlaces } from "./places.ts";

test("callers take turns, however much each of them asks", async () => {
  const enter = openPlaces(1);
  const served: string[] = [];
  await Promise.all(
    ["a1", "a2", "a3", "b1", "b2", "c1"].map(async (name) => {
      const leave = await enter(name.slice(0, 1));
      served.push(name);
      leave();
    }),
  );
  expect(served, "a1 was in before anybody waited").toEqual(["a1", "a2", "b1", "c1", "a3", "b2"]);
});
