import { defineDesign } from "../design-template.ts";
import { block, cut, join } from "../recipe-nodes.ts";
import { cutCountersunkZ } from "./screws.ts";
import { acrossCorners, cylY, cylZ, hexY, rbox, SIDES, wholeCount } from "./solids.ts";

/** How much wider the nut is than the neck. */
const NUT_PLAY = 0.45;
/** Half a wire. */
const WIRE = 1.5;

/** A body for inline clamps with a neck for the cable, a cover for their levers, and a nut for the neck. */
export const wagoFeedthrough = defineDesign({
  name: "Průchozí WAGO 221-2411 (3 díly: tělo + krytka + matice)",
  fields: [
    ["count", "Počet průběžných WAGO (221-2411)", 3, 1, 4, 1],
    [
      "gland",
      "Vývod na průchodku / kabel",
      "16",
      [
        ["12", "M12 / PG7 (Ø 12,2 mm)"],
        ["16", "M16 / PG9 (Ø 16,2 mm)"],
        ["20", "M20 / PG13,5 (Ø 20,2 mm)"],
      ],
    ],
    ["gap", "Vůle svorky (mm)", 0.25, 0, 1.2],
    ["wall", "Tloušťka stěny (mm)", 2.4, 1.6, 5],
    ["screw", "Montážní otvory příruby (mm)", 3.4, 2, 6],
  ],
  build({ count, gland, gap, wall, screw }) {
    const clamps = wholeCount(count, 1, 4, 3);
    const slot = { width: 8.1 + 2 * gap, height: 8.9 + gap, length: 35.5 + 2 * gap };
    const bore = (Number(gland) || 16) + 0.3;
    const width = Math.max(clamps * slot.width + (clamps + 1) * wall, bore + 2 * wall);
    const height = Math.max(slot.height + 2 * wall + 1.2, bore + 2 * wall);
    const pitch = slot.width + wall;
    const row = clamps * pitch - wall;
    // The wires of the outer clamps turn aside to reach the neck.
    const turn = 0.8 * Math.max(0, (row - slot.width - bore) / 2 + WIRE);
    const inside = slot.length + 2 * turn;
    const length = inside + 2 * Math.max(6 - turn, wall);
    const flange = { width: width + 2 * Math.max(screw + 8, 12), thickness: Math.max(wall + 1.4, 4) };
    const neck = { diameter: bore + 2 * wall, length: 9 };
    const [middle, back, front] = [height / 2, -length / 2, length / 2];

    const outside = join(
      block([width, height, length], [0, middle, 0]),
      block([flange.width, height, flange.thickness], [0, middle, back + flange.thickness / 2]),
      cylZ(neck.diameter, neck.length + 1, [0, middle, front + neck.length / 2 - 0.5]),
      // The nut snaps over it.
      cylZ(neck.diameter + NUT_PLAY + 0.4, 2, [0, middle, front + neck.length - 1]),
    );
    const earX = width / 2 + (flange.width - width) / 4;
    const flanged = [-earX, earX].reduce(
      (body, x) => cutCountersunkZ(body, screw, flange.thickness, [x, middle, back + flange.thickness]),
      outside,
    );
    const pockets = Array.from({ length: clamps }, (_, i) => {
      const x = (slot.width - row) / 2 + i * pitch;
      return block([slot.width, height, slot.length], [x, wall + height / 2, 0]);
    });
    // Higher than the floor of the pockets, so that the clamps stay in them.
    const turns = turn
      ? SIDES.map((side) =>
          block([row, height, turn + 1], [0, wall + 2 + height / 2, (side * (inside - turn - 1)) / 2]),
        )
      : [];
    const way = neck.length + (length - inside) / 2 + 2;
    const body = cut(
      flanged,
      ...pockets,
      ...turns,
      // The cover's rim sinks in here.
      block([row, 3.5, inside], [0, height - 0.75, 0]),
      ...SIDES.map((side) => cylZ(bore, way, [0, middle, (side * (inside + way - 1)) / 2])),
      // The collar is wider than the body is high.
      block([neck.diameter, 2, neck.length], [0, -1, front + neck.length / 2]),
    );

    const rim = wall + 2.8;
    const cover = cut(
      join(
        rbox([width + 2 * wall, wall + 0.6, inside + 5], 1, [0, (wall + 0.6) / 2, 0]),
        block([row - 0.8, rim, inside - 0.8], [0, rim / 2, 0]),
      ),
      block([Math.max(row - 4.8, 4), rim, inside - 4.8], [0, wall + rim / 2, 0]),
      block([width + 2 * wall + 2, 1.4, 8], [0, 1, 0]),
    );

    // Whole millimetres between its flats, for a spanner.
    const nutSize = acrossCorners(Math.round(neck.diameter + 6));
    const nut = cut(
      join(hexY(nutSize, 6.5, [0, 3.25, 0]), cylY(0.92 * nutSize, 2, [0, 1, 0])),
      cylY(neck.diameter + NUT_PLAY, 10.5, [0, 3.25, 0]),
    );

    const coverX = flange.width / 2 + width / 2 + 12;
    const nutX = coverX + width / 2 + nutSize / 2 + 12;
    return [
      { name: `Průchozí WAGO 221-2411 (${clamps}x)`, root: body, color: "#f97316", x: 0 },
      { name: "Krytka páček WAGO", root: cover, color: "#cbd5e1", x: coverX },
      { name: `Pojistná matice M${gland}`, root: nut, color: "#64748b", x: nutX },
    ];
  },
});
