import { defineDesign } from "../design-template.ts";
import { block, cut, join, wedge } from "../recipe-nodes.ts";
import { cylY, hexY } from "./solids.ts";

/** A plate with a fixed hook behind and a sprung one in front; the rail sits between them on its upper face. */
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
    const tab = Math.min(width - 2, 14);
    const clip = cut(
      join(
        block([width, thick, rail + 14], [0, thick / 2, 0]),
        block([width, height, 5.2], [0, height / 2, back]),
        block([width - 0.6, 3, 7.6], [0, height - 1.5, back + 2.4]),
        block([width, height, 4.6], [0, height / 2, front]),
        block([width - 0.6, 2.8, 6.6], [0, height - 1.4, front - 2]),
        // Leads the rail in.
        wedge([3, 2.4, width - 1.2], [0, height + 0.9, front - 1.2], [0, 90, 0]),
        // Pressed down with a screwdriver, the tab lets the rail go.
        block([tab, 3.4, 7], [0, 1.7, front + 4.4]),
      ),
      block([Math.max(tab - 4.4, 4.5), 6, 3.4], [0, 2, front + 4.8]),
    );

    const nut = { size: 1.9 * screw + 0.4, depth: Math.min(2.6, 0.48 * thick) };
    const isPair = holePitch > 0 && holePitch < width - nut.size - 2;
    const holes = (isPair ? [-holePitch / 2, holePitch / 2] : [0]).flatMap((x) => [
      cylY(screw, thick + 4, [x, thick / 2, 0]),
      hexY(nut.size, nut.depth + 0.8, [x, thick - nut.depth / 2 + 0.4, 0]),
    ]);
    return [{ name: `Držák DIN 35 mm (${width} mm)`, root: cut(clip, ...holes), color: "#60a5fa", x: 0 }];
  },
});
