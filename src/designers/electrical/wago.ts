import { defineDesign } from "../design-template.ts";
import { block, cut } from "../recipe-nodes.ts";
import { addEars } from "./screws.ts";
import { wholeCount } from "./solids.ts";

/** Of one clamp, along the row. */
const WAGO_WIDTHS: Readonly<Record<string, number>> = { "221-2": 13.1, "221-3": 18.7, "221-5": 29.9, "222-3": 17 };

/** A row of pockets that are open at the top, with room for the wires in front and a window behind. */
export const wago = defineDesign({
  name: "Držák WAGO svorek (221/222)",
  fields: [
    [
      "series",
      "Typ WAGO svorky",
      "221-3",
      [
        ["221-2", "WAGO 221-412 (2-pólová · 13,1 mm)"],
        ["221-3", "WAGO 221-413 (3-pólová · 18,7 mm)"],
        ["221-5", "WAGO 221-415 (5-pólová · 29,9 mm)"],
        ["222-3", "WAGO 222-413 (starší šedá · 17 mm)"],
      ],
    ],
    ["count", "Počet svorek vedle sebe", 3, 1, 6, 1],
    ["gap", "Vůle (mm)", 0.25, 0, 1.5],
    ["wall", "Tloušťka stěny (mm)", 2.4, 1.4, 5],
    ["screw", "Otvor na šroub (mm)", 3.4, 2, 6],
  ],
  build({ series, count, gap, wall, screw }) {
    const clamps = wholeCount(count, 1, 6, 1);
    const isOld = series === "222-3";
    const slot = {
      width: (WAGO_WIDTHS[series] ?? 18.7) + 2 * gap,
      depth: (isOld ? 20.5 : 18.6) + 2 * gap,
      height: (isOld ? 14.5 : 8.4) + gap,
    };
    const width = clamps * slot.width + (clamps + 1) * wall;
    const depth = slot.depth + 2 * wall;
    const height = wall + slot.height + 1.6;

    const earDepth = Math.min(depth - 2, Math.max(screw + 8.6, 13.5));
    const reach = Math.max(0.85 * earDepth, 11);
    const earHeight = Math.max(wall + 1.6, 4);
    const body = addEars(block([width, height, depth], [0, height / 2, 0]), {
      wall: width / 2,
      reach,
      height: earHeight,
      depth: earDepth,
      screw,
      rib: { width: Math.min(0.42 * reach, 4.6), height: Math.max(height - earHeight - 1.5, 3) },
    });

    const tall = slot.height + 5;
    const openings = Array.from({ length: clamps }, (_, i) => {
      const x = -width / 2 + wall + slot.width / 2 + i * (slot.width + wall);
      const window = [Math.max(0.55 * slot.width, 5), Math.max(0.52 * slot.height, 3.6)] as const;
      return [
        block([slot.width, tall, slot.depth], [x, wall + tall / 2, 0]),
        block([slot.width - 2, tall, wall + 2.4], [x, wall + tall / 2, (depth - wall) / 2]),
        block([...window, wall + 2.4], [x, wall + 0.48 * slot.height, (wall - depth) / 2]),
      ];
    });
    const name = `Držák WAGO ${series} (${clamps}x)`;
    return [{ name, root: cut(body, ...openings.flat()), color: "#f97316", x: 0 }];
  },
});
