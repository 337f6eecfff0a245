import { defineDesign } from "../design-template.ts";
import { block, cut, join } from "../recipe-nodes.ts";
import { wholeCount } from "./solids.ts";

const PITCH = 2.54;
/** A housing is 14 mm long; its tip stays outside, so that it goes all the way onto its pins. */
const POCKET = 12;
/** What holds the housing back on each side of the wires. */
const SHOULDER = 0.8;
/** Room for one row of wires. It is a little less than they need: the tie presses them. */
const WIRES = 1.3;
const TIE = 3.2;

/** A tray for the housing and its wires, and a lid. One cable tie around both ends of the wires holds everything together. */
export const dupontCover = defineDesign({
  name: "Krytka Dupont konektoru (2–8 pinů · s odlehčením tahu)",
  fields: [
    ["pins", "Počet pinů Dupont (2,54 mm)", 4, 2, 8, 1],
    [
      "rows",
      "Počet řad",
      "1",
      [
        ["1", "1 řada (1×N · 2,54 mm)"],
        ["2", "2 řady (2×N · 5,08 mm)"],
      ],
    ],
    ["gap", "Vůle pouzdra (mm)", 0.2, 0, 0.8],
    ["wall", "Tloušťka stěny (mm)", 1.8, 1.2, 3.5],
    ["strainLen", "Délka odlehčení kabelu (mm)", 11, 5, 22],
  ],
  build({ pins, rows, gap, wall, strainLen }) {
    const contacts = wholeCount(pins, 2, 8, 4);
    const layers = Number(rows) || 1;
    const inside = [contacts * PITCH + 2 * gap, layers * PITCH + 2 * gap] as const;
    const channel = inside[0] - 2 * SHOULDER;
    const width = inside[0] + 2 * wall;
    const height = inside[1] + 2 * wall;
    const length = POCKET + strainLen;
    const back = -length / 2;
    const shoulder = back + strainLen;

    // Around the closed cover, so that it suits both halves.
    const tieZ = back + strainLen / 2;
    const groove = cut(
      block([width + 2, height + 2, TIE], [0, height / 2, tieZ]),
      block([width - wall, height - wall, TIE + 2], [0, height / 2, tieZ]),
    );

    const deep = inside[1] + 1;
    const tray = cut(
      block([width, wall + inside[1], length], [0, (wall + inside[1]) / 2, 0]),
      block([inside[0], deep, POCKET + 1], [0, wall + deep / 2, shoulder + (POCKET + 1) / 2]),
      block([channel, deep, strainLen + 2], [0, wall + deep / 2, tieZ]),
      groove,
    );
    const tongue = inside[1] - layers * WIRES;
    const lid = cut(
      join(
        block([width, wall, length], [0, wall / 2, 0]),
        block([channel - 0.4, tongue + 0.2, strainLen], [0, wall + (tongue - 0.2) / 2, tieZ]),
      ),
      groove,
    );
    return [
      { name: `Krytka Dupont ${layers}×${contacts}`, root: tray, color: "#8b5cf6", x: 0 },
      { name: "Víčko krytky Dupont", root: lid, color: "#c4b5fd", x: width + 8 },
    ];
  },
});
