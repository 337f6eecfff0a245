/*
 * Builds one solid from a flat comb and an upright foot behind it, in the position in which it is
 * printed. The slots are cut from the joined body first, then two countersunk screw holes from the
 * foot.
 */
import { defineDesign } from "../design-template.ts";
import { block, cut, join } from "../recipe-nodes.ts";
import { cutCountersunkZ } from "./screws.ts";
import { cylY, wholeCount } from "./solids.ts";

/** The end of a slot is narrower, so that a cable stays in. */
const MOUTH = 4;

/** Lying teeth with cables between them, and an upright foot that is screwed to a wall or a desk. */
export const cableComb = defineDesign({
  name: "Hřebenový organizér vodičů / kabelů (L-patka)",
  fields: [
    ["slots", "Počet drážek na kabely", 6, 3, 12, 1],
    ["slotW", "Šířka drážky pro kabel (mm)", 5.5, 2.5, 16],
    ["toothW", "Šířka zubu (mm)", 6.5, 4, 14],
    ["length", "Délka zubů (mm)", 34, 18, 70],
    ["thick", "Tloušťka hřebene (mm)", 5.4, 3.2, 12],
    ["screw", "Otvory na vruty (mm)", 4.2, 2.5, 6.5],
  ],
  build({ slots, slotW, toothW, length, thick, screw }) {
    const cables = wholeCount(slots, 3, 12, 6);
    const pitch = slotW + toothW;
    const width = cables * pitch + toothW;
    const footHeight = thick + screw + 8;
    const tall = thick + 2;
    const openings = Array.from({ length: cables }, (_, i) => {
      const x = (i - (cables - 1) / 2) * pitch;
      // The slot is a round end, a straight part and a mouth. At the defaults the straight part is
      // 34 - 4 - 2.75 = 27.25 long and ends at z = 30; the mouth, 4.4 wide instead of 5.5, runs
      // from 29 to 35, so the cuts overlap and leave no skin between them.
      const straight = length - MOUTH - slotW / 2;
      return [
        cylY(slotW, tall, [x, thick / 2, slotW / 2]),
        block([slotW, tall, straight], [x, thick / 2, slotW / 2 + straight / 2]),
        block([0.8 * slotW, tall, MOUTH + 2], [x, thick / 2, length - MOUTH / 2]),
      ];
    });
    const comb = cut(
      join(
        block([width, thick, length + thick], [0, thick / 2, (length - thick) / 2]),
        block([width, footHeight, thick], [0, footHeight / 2, -thick / 2]),
      ),
      ...openings.flat(),
    );
    // Halfway between the top of the comb and the top of the foot, so the heads stay clear of the
    // teeth.
    const root = [-width / 4, width / 4].reduce(
      (body, x) => cutCountersunkZ(body, screw, thick, [x, (thick + footHeight) / 2, 0]),
      comb,
    );
    return [{ name: `Kabelový hřeben (${cables}x)`, root, color: "#14b8a6", x: 0 }];
  },
});
