import type { RecipeNode } from "../../core/model/types.ts";
import { defineDesign } from "../design-template.ts";
import { block, cut, join } from "../recipe-nodes.ts";
import { cutCountersunkY } from "./screws.ts";
import { corners, cylY, hexY } from "./solids.ts";

/** What a connector needs: its opening, the height of the boss around that, and the flat that keeps a round one from turning. */
type CutOut = { readonly collar: number } & (
  | { readonly diameter: number; readonly flat: number }
  | { readonly width: number; readonly height: number }
);

const GX16 = { diameter: 16.2, collar: 9.5, flat: 1.4 };
const PANEL_CONNECTORS: Readonly<Record<string, CutOut>> = {
  usbc: { width: 9.2, height: 3.6, collar: 6.5 },
  dc5521: { diameter: 11.2, collar: 8, flat: 1.1 },
  gx16: GX16,
  gx12: { diameter: 12.2, collar: 8, flat: 1.2 },
  rj45: { width: 16, height: 16.5, collar: 9.5 },
  rocker: { width: 19.2, height: 13, collar: 7.5 },
  banana: { diameter: 8.2, collar: 7.5, flat: 0.9 },
};

/** A plate with four screws and a boss that guides the connector. A frame too small for its connector is made larger. */
export const panelMount = defineDesign({
  name: "Panelový rámeček konektoru (USB-C / DC / GX16 / RJ45)",
  fields: [
    [
      "connector",
      "Typ konektoru",
      "gx16",
      [
        ["gx16", "GX16 letecký konektor (Ø 16,2 mm + D-ploška)"],
        ["gx12", "GX12 letecký konektor (Ø 12,2 mm + D-ploška)"],
        ["dc5521", "DC napájecí zdířka 5,5×2,1 (Ø 11,2 mm + D-ploška)"],
        ["usbc", "USB-C panelový výřez (9,2 × 3,6 mm)"],
        ["rj45", "RJ45 Ethernet / Keystone (16 × 16,5 mm)"],
        ["rocker", "Kolébkový vypínač KCD1 (19,2 × 13 mm)"],
        ["banana", "Banánková zdířka 4 mm (Ø 8,2 mm + D-ploška)"],
      ],
    ],
    ["width", "Šířka rámečku (mm)", 46, 26, 120],
    ["depth", "Výška rámečku (mm)", 34, 22, 120],
    ["thick", "Tloušťka čela (mm)", 3.6, 2, 8],
    ["screw", "Montážní otvory (mm)", 3.3, 2, 6],
    ["gap", "Vůle výřezu (mm)", 0.25, 0, 1.2],
  ],
  build({ connector, width, depth, thick, screw, gap }) {
    const spec = PANEL_CONNECTORS[connector] ?? GX16;
    const [across, along] = "diameter" in spec ? [spec.diameter, spec.diameter] : [spec.width, spec.height];
    const [w, d] = [Math.max(width, across + 2 * screw + 14), Math.max(depth, along + 12)];
    const collar = Math.min(spec.collar, 8);
    const bossHeight = 0.55 * collar;

    const plate = block([w, thick, d], [0, thick / 2, 0]);
    const opened = "diameter" in spec ? roundOpening(spec.diameter + 2 * gap, spec.flat) : squareOpening();

    const inset = Math.max(screw + 2.4, 5.2);
    const root = corners(w / 2 - inset, d / 2 - inset).reduce(
      (frame, [x, z]) => cutCountersunkY(frame, screw, thick, [x, thick, z], { room: bossHeight }),
      opened,
    );
    return [{ name: `Panelový rámeček ${connector.toUpperCase()}`, root, color: "#38bdf8", x: 0 }];

    function roundOpening(hole: number, flat: number): RecipeNode {
      const height = thick + bossHeight;
      const flatHeight = thick + 0.52 * collar;
      return join(
        cut(
          join(plate, hexY(hole + 6.4, height, [0, height / 2, 0])),
          cylY(hole, thick + collar + 4, [0, (thick + collar) / 2, 0]),
        ),
        block([0.72 * hole, flatHeight, flat + 1.4], [0, flatHeight / 2, (hole - flat) / 2 + 0.5]),
      );
    }

    function squareOpening(): RecipeNode {
      const height = thick + bossHeight;
      const [x, z] = [across + 2 * gap, along + 2 * gap];
      return cut(
        join(plate, block([x + 5.2, height, z + 5.2], [0, height / 2, 0])),
        block([x, thick + collar + 4, z], [0, (thick + collar) / 2, 0]),
      );
    }
  },
});
