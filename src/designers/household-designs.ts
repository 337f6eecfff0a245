import type { RecipeNode } from "../core/model/types.ts";
import { type DesignCollection, defineDesign, type Field, type ValuesOf } from "./design-template.ts";
import { block, cut, cylinder, join } from "./recipe-nodes.ts";

/** Each makes one part, which is called like its template. */
const single = <const Fields extends readonly Field[]>(
  name: string,
  fields: Fields,
  solid: (values: ValuesOf<Fields>) => RecipeNode,
) => defineDesign({ name, fields, build: (values) => [{ name, root: solid(values), color: "#78ac9f", x: 0 }] });

/** Hangs over the top of a door: a short leg behind it, a long one with a shelf in front. It is printed lying on its side. */
const hook = single(
  "Háček na dveře",
  [
    ["door", "Tloušťka dveří (mm)", 40, 10, 100],
    ["gap", "Vůle (mm)", 0.5, 0, 3],
    ["wall", "Tloušťka háčku (mm)", 3, 1, 10],
    ["width", "Šířka (mm)", 18, 5, 60],
  ],
  ({ door, gap, wall, width }) => {
    const span = door + gap;
    const [leg, backLeg, shelf] = [45, 18 + wall, 16 + wall];
    const top = leg + wall;
    /** From one height to another on the door, and from one depth to another through it. */
    const bar = (from: number, to: number, back: number, front: number) =>
      block([to - from, width, front - back], [(from + to - top) / 2, width / 2, (back + front) / 2]);
    const [behind, before] = [-span / 2, span / 2];
    return join(
      bar(leg, top, behind - wall, before + wall),
      bar(0, top, before, before + wall),
      bar(top - backLeg, top, behind - wall, behind),
      bar(0, wall, before, before + shelf),
      bar(0, wall + 6, before + shelf - wall, before + shelf),
    );
  },
);

const clip = single(
  "Kabelová příchytka",
  [
    ["diameter", "Průměr kabelu (mm)", 6, 2, 24],
    ["count", "Počet kabelů", 3, 1, 8, 1],
    ["gap", "Vůle na stranu (mm)", 0.3, 0, 2],
    ["wall", "Tloušťka stěny (mm)", 2, 1, 6],
  ],
  ({ diameter, count, gap, wall }) => {
    const depth = 12;
    const bore = diameter + 2 * gap;
    const pitch = bore + wall;
    const width = count * pitch + wall;
    const height = bore + 2 * wall;
    const openings = Array.from({ length: count }, (_, cable) => {
      const x = -width / 2 + wall + bore / 2 + cable * pitch;
      return [
        cylinder([bore, depth + 2, bore], [x, height / 2, 0], [90, 0, 0]),
        // Narrower than the cable, whatever its play, so that it snaps in.
        block([Math.min(0.78 * bore, 0.86 * diameter), height / 2 + 1, depth + 2], [x, 0.75 * height + 0.5, 0]),
      ];
    });
    return cut(block([width, height, depth], [0, height / 2, 0]), ...openings.flat());
  },
);

const cap = single(
  "Krytka nohy židle",
  [
    ["width", "Šířka nohy (mm)", 25, 5, 100],
    ["depth", "Hloubka nohy (mm)", 25, 5, 100],
    ["height", "Hloubka nasazení (mm)", 16, 2, 80],
    ["wall", "Tloušťka stěny a dna (mm)", 2, 1, 10],
    ["gap", "Vůle na stranu (mm)", 0.3, 0, 3],
    [
      "round",
      "Tvar nohy",
      "box",
      [
        ["box", "Hranatá"],
        ["cylinder", "Kulatá nebo oválná"],
      ],
    ],
  ],
  ({ width, depth, height, wall, gap, round }) => {
    const solid = round === "cylinder" ? cylinder : block;
    const [w, d, h] = [width + 2 * gap, depth + 2 * gap, height + wall];
    const outside = solid([w + 2 * wall, h, d + 2 * wall], [0, h / 2, 0]);
    return cut(outside, solid([w, height + 1, d], [0, wall + (height + 1) / 2, 0]));
  },
);

export const householdDesigns = { hook, clip, cap } satisfies DesignCollection;
