/*
 * Builds a coupler for two conduits and the open ring that locks it, side by side for printing.
 * All diameters grow from the conduit's size: bore, then outside, then ring, so a change of
 * clearance or wall carries through to both parts. The style only decides whether the coupler also
 * gets a foot for screws.
 */
import { defineDesign } from "../design-template.ts";
import { block, cone, cut, join } from "../recipe-nodes.ts";
import { corbelled } from "../standing-outline.ts";
import { cutCountersunkZ } from "./screws.ts";
import { cylY, tubeY } from "./solids.ts";

/** Two corrugated conduits meet at a stop in the middle; a ring is pushed over the slit coupler and holds them. */
export const conduitConnector = defineDesign({
  name: "Spojka na husí krk / chráničku (DN16–DN32 + zámek)",
  fields: [
    [
      "dn",
      "Velikost husího krku (chráničky)",
      "20",
      [
        ["16", "DN16 (vnější Ø 16 mm)"],
        ["20", "DN20 (vnější Ø 20 mm)"],
        ["25", "DN25 (vnější Ø 25 mm)"],
        ["32", "DN32 (vnější Ø 32 mm)"],
      ],
    ],
    [
      "style",
      "Typ spojky",
      "clamp",
      [
        ["clamp", "Se stěnovou patkou na vruty (zápustné díry)"],
        ["inline", "Přímá volná spojka + pojistný kroužek"],
      ],
    ],
    ["length", "Celková délka spojky (mm)", 48, 28, 90],
    ["wall", "Tloušťka stěny (mm)", 2.8, 1.8, 6],
    ["gap", "Vůle pro zasunutí (mm)", 0.35, 0, 1.5],
  ],
  build({ dn, style, length, wall, gap }) {
    const inner = (Number(dn) || 20) + 2 * gap;
    const outer = inner + 2 * wall;
    const middle = length / 2;
    // Each socket ends 1.6 before the middle, which leaves a stop 3.2 thick. For a length of 48
    // the sockets reach from the ends to 22.4 and 25.6.
    const socket = middle - 1.6;
    const bored = cut(
      join(
        cylY(outer, length, [0, middle, 0]),
        corbelled({ shape: "oct", size: outer + 4 }, middle - 5, 2, middle + 5),
        cylY(outer + 2, 3, [0, 1.5, 0]),
        cylY(outer + 2, 3, [0, length - 1.5, 0]),
      ),
      cylY(inner - 3, length + 4, [0, middle, 0]),
      cylY(inner, socket + 1, [0, socket / 2 - 0.5, 0]),
      // The stop grows out of the wall on a slope, or its underside would be printed in mid-air.
      cone([inner, inner / 2, inner], [0, socket + inner / 4, 0]),
      cylY(inner, socket + 1, [0, length - socket / 2 + 0.5, 0]),
    );
    // They snap into the grooves of the conduit.
    const rings = [0.24, 0.76].map((share) => tubeY(inner + 0.6, 1.05, 1.8, [0, share * length, 0]));
    // Runs from the axis out through the front only, so the back wall stays whole and the coupler
    // can spring.
    const slit = block([2, length + 4, outer / 2 + 4], [0, middle, outer / 4 + 2]);
    let coupler = cut(join(bored, ...rings), slit);
    if (style === "clamp") {
      const foot = { height: Math.min(0.42 * length, 18), depth: Math.max(wall + 2, 4.8) };
      // The foot sinks 1.5 into the round back; merely touching, it would hang on a line.
      const z = -outer / 2 - foot.depth / 2 + 1.5;
      coupler = join(coupler, block([outer + 24, foot.height, foot.depth], [0, foot.height / 2, z]));
      for (const x of [-outer / 2 - 6.5, outer / 2 + 6.5]) {
        coupler = cutCountersunkZ(coupler, 4.2, foot.depth, [x, foot.height / 2, z + foot.depth / 2]);
      }
    }

    // It has room between the middle and the end, also on a short coupler.
    const lock = { inner: outer + 0.45, outer: outer + 5.65, height: Math.min(9, length / 2 - 8.5) };
    const lockMiddle = lock.height / 2;
    // The last cut opens the front by 0.58 of the inner diameter, about 15.5 of 26.75 at the
    // defaults. The bar across the ring is bored through with it, so only a grip on each side
    // remains.
    const ring = cut(
      join(
        tubeY(lock.outer, 2.6, lock.height, [0, lockMiddle, 0]),
        block([lock.outer + 8, lock.height, 4], [0, lockMiddle, 0]),
      ),
      cylY(lock.inner, lock.height + 4, [0, lockMiddle, 0]),
      block([0.58 * lock.inner, lock.height + 4, lock.outer / 2 + 2], [0, lockMiddle, lock.outer / 4 + 1]),
    );
    return [
      { name: `Spojka husí krk DN${dn}`, root: coupler, color: "#38bdf8", x: 0 },
      { name: `Pojistný zámek DN${dn}`, root: ring, color: "#0284c7", x: outer + 18 },
    ];
  },
});
