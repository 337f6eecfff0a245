import { nutPocket } from "../../core/model/screw-holes.ts";
import { defineDesign } from "../design-template.ts";
import { block, cut, join, wedge } from "../recipe-nodes.ts";
import { acrossCorners, cylY, hexY } from "./solids.ts";

/** A rail's edges are sheet of this thickness. */
const SHEET = 1;
/** How far the sprung hook reaches over the rail: as much as it has to give way. */
const BITE = 1;
/** Between the spring and what it moves. */
const SLIT = 1;
/** Where the spring begins, clear of the largest nut. */
const SPRING_Z = 7.6;

/** A plate with a fixed hook behind and a sprung one in front; the edges of the rail lie on a step below each. */
export const dinClip = defineDesign({
  name: "Držák na DIN lištu 35 mm (EN 60715 · s kapsami na matice)",
  fields: [
    ["width", "Šířka držáku (mm)", 26, 14, 120],
    ["thick", "Tloušťka těla (mm)", 5.2, 3.6, 10],
    ["gap", "Vůle na lištu (mm)", 0.3, 0, 1.2],
    ["holePitch", "Rozteč otvorů (mm)", 14, 0, 100],
    ["screw", "Průměr otvoru (mm)", 3.4, 2, 6],
  ],
  build({ width, thick, gap, holePitch, screw }) {
    const rail = 35 + 2 * gap;
    const height = thick + 8.8;
    const [back, front] = [-rail / 2 - 2.6, rail / 2 + 2.6];
    const end = rail / 2 + 7;
    const step = height - 3 - SHEET - gap;
    // A wider spring would be too soft.
    const sprung = Math.min(width, 34);
    const tab = Math.min(width - 2, 14);
    const tip = 35 - rail / 2 - BITE;
    const lip = front + 1.3 - tip;
    const clip = cut(
      join(
        // The fixed part with its hook and step.
        block([width, thick, SPRING_Z + end], [0, thick / 2, (SPRING_Z - end) / 2]),
        block([width, height, 5.2], [0, height / 2, back]),
        block([width, step, 6], [0, step / 2, 2 - rail / 2]),
        block([width - 0.6, 3, 7.6], [0, height - 1.5, back + 2.4]),
        // The part that gives way.
        block([sprung, thick, end - SPRING_Z + 1], [0, thick / 2, (end + SPRING_Z - 1) / 2]),
        block([sprung, height, 4.6], [0, height / 2, front]),
        block([sprung, step, 6], [0, step / 2, rail / 2 - 2]),
        block([sprung - 0.6, 2.8, lip], [0, height - 1.4, tip + lip / 2]),
        // Leads the rail in.
        wedge([3, 2.4, sprung - 1.2], [0, height + 0.9, tip + 1.5], [0, 90, 0]),
        // Pulled outwards with a screwdriver, the tab lets the rail go.
        block([tab, 3.4, 7], [0, 1.7, front + 4.4]),
      ),
      block([Math.max(tab - 4.4, 4.5), 6, 3.4], [0, 2, front + 4.8]),
    );
    // A strip of the plate that hangs on the fixed part at one end and carries the hook at the other.
    const joint = 2;
    const spring = Math.max(0.9, (sprung - 2 * joint) / 14);
    const slits = [-1, 1].map((side) =>
      block([sprung, thick + 2, SLIT], [side * joint, thick / 2, SPRING_Z + (SLIT + (side + 1) * (SLIT + spring)) / 2]),
    );

    const nut = { size: acrossCorners(nutPocket(screw)), depth: Math.min(2.6, 0.48 * thick) };
    const isPair = holePitch > 0 && holePitch < width - nut.size - 2;
    const holes = (isPair ? [-holePitch / 2, holePitch / 2] : [0]).flatMap((x) => [
      cylY(screw, thick + 4, [x, thick / 2, 0]),
      hexY(nut.size, nut.depth + 0.8, [x, thick - nut.depth / 2 + 0.4, 0]),
    ]);
    return [{ name: `Držák DIN 35 mm (${width} mm)`, root: cut(clip, ...slits, ...holes), color: "#60a5fa", x: 0 }];
  },
});
