/*
 * Checks that a bend is refused once more angle or more height makes it too tight, unless the part
 * was already like that.
 */
import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import { refuseBroken } from "./sound-parts.ts";

test("a part is bent, or grows, only as far as its inner side has room", () => {
  // Half the height times the angle in radians is 19.9 here, just under the width of 20; 58° gives
  // 20.2, and a height of 41 gives 20.4.
  const bent = sampleBody({ size: [20, 40, 10], mods: { bend: -57 } });
  const [further, taller] = [
    { ...bent, mods: { bend: -58 } },
    { ...bent, size: [20, 41, 10] as const },
  ];
  expect(() => refuseBroken([bent], [])).not.toThrow();
  for (const knot of [further, taller]) {
    expect(() => refuseBroken([knot], [bent])).toThrow("procházel sám sebou");
    // Whoever has one already can still change the rest.
    expect(() => refuseBroken([{ ...knot, name: "Háček" }], [knot])).not.toThrow();
  }
});
