/** A toy space ship that points towards −Z. No button opens it. */
import { Refusal } from "../core/model/refusal.ts";
import type { RecipeNode, Vec2, Vec3 } from "../core/model/types.ts";
import { defineDesign, neededUnlessNo, type RecipePart } from "./design-template.ts";
import { cylinder, placed, preset } from "./recipe-nodes.ts";

const ADD_OR_NOT = [
  ["yes", "Přidat"],
  ["no", "Vynechat"],
] as const;

/**
 * Each engine is a name and a side, which multiplies its offset across the hull. The keys must
 * match the choices of the engines field, because build looks them up by its value.
 */
const ENGINES = {
  no: [],
  single: [["Motor", 0]],
  pair: [
    ["Levý motor", -1],
    ["Pravý motor", 1],
  ],
} as const;

export const shipDesign = defineDesign({
  name: "Vesmírná loď",
  fields: [
    ["length", "Délka trupu s přídí (mm)", 120, 40, 400],
    ["width", "Šířka trupu (mm)", 32, 10, 120],
    ["height", "Výška trupu (mm)", 16, 5, 60],
    ["nose", "Délka přídě v % trupu", 28, 12, 45],
    ["cockpit", "Kokpit", "yes", ADD_OR_NOT],
    ["wings", "Zrcadlená křídla", "yes", ADD_OR_NOT],
    ["span", "Rozpětí křídel (mm)", 92, 15, 350],
    [
      "engines",
      "Motory",
      "pair",
      [
        ["pair", "Zrcadlený pár"],
        ["single", "Jeden uprostřed"],
        ["no", "Vynechat"],
      ],
    ],
  ],
  sync: neededUnlessNo("wings", "span"),
  build({ length, width, height, nose, cockpit, wings, span, engines }) {
    // The limit itself is refused: a hull 32 wide needs a span above 34. Without wings the span
    // doesn't matter.
    if (wings === "yes" && span <= width + 2) {
      throw new Refusal("Rozpětí křídel musí přesahovat šířku trupu o více než 2 mm.");
    }
    const prow = (length * nose) / 100;
    const barrel = length - prow;
    const radius = 0.19 * Math.min(height, width, barrel);
    // Hull and nose meet at z = -barrel / 2 and together are centred on z = 0. With length 120 and
    // nose 28, prow is 33.6 and barrel 86.4: the hull runs from -26.4 to 60, the nose from -60 to
    // -26.4.
    const parts = [
      part("Trup", "#91a0b8", preset("rounded", { radius }, [width, height, barrel], [0, height / 2, prow / 2])),
      part("Špičatá příď", "#9caec4", preset("prow", {}, [width, height, prow], [0, height / 2, -barrel / 2])),
    ];
    if (cockpit === "yes") {
      const size: Vec3 = [0.64 * width, 0.68 * height, 0.26 * length];
      // The centre lies just under the roof, so the ellipsoid is partly sunk. At height 16 it
      // reaches from 9.6 to 20.48, 4.48 above the hull.
      const glass = placed({ kind: "primitive", type: "sphere", size }, [0, 0.94 * height, -0.1 * barrel]);
      parts.push(part("Kokpit", "#569bad", glass));
    }
    if (wings === "yes") {
      // The inner corners at 0.39 of the width lie inside the hull, whose side is at 0.5, so the
      // wings overlap it.
      const outline: readonly Vec2[] = [
        [0.39 * width, -0.18 * length],
        [span / 2, 0.26 * length],
        [0.44 * span, 0.34 * length],
        [0.39 * width, 0.22 * length],
      ];
      const wing = (side: number) => {
        const points = outline.map(([x, z]): Vec2 => [side * x, z]);
        return placed({ kind: "photo-profile", points, height: Math.max(1.2, 0.18 * height) }, [0, 0.44 * height, 0]);
      };
      parts.push(part("Levé křídlo", "#7892ad", wing(-1)), part("Pravé křídlo", "#7892ad", wing(1)));
    }
    const diameter = Math.min(0.38 * width, 0.95 * height);
    for (const [name, side] of ENGINES[engines]) {
      // The quarter turn lays the cylinder along Z. At length 120 it spans 40.2 to 70.2, so 10.2
      // sticks out behind the stern at 60.
      const place: Vec3 = [side * 0.32 * width, 0.53 * height, 0.46 * length];
      parts.push(part(name, "#b88562", cylinder([diameter, 0.25 * length, diameter], place, [90, 0, 0])));
    }
    return parts;
  },
});

/**
 * With x at 0 for each part, the pieces stay assembled as one ship.
 */
const part = (name: string, color: string, root: RecipeNode): RecipePart => ({ name, root, color, x: 0 });
