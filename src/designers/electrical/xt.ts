import { defineDesign, type RecipePart } from "../design-template.ts";
import { block, cut, join, wedge } from "../recipe-nodes.ts";
import { addEars, headDiameter } from "./screws.ts";
import { SIDES } from "./solids.ts";

/** A connector's body: its cross-section, its length, and the legs of the two cut corners of a D-shaped one. */
const XT_SPECS = {
  xt30: { label: "XT30", w: 10.2, h: 5.2, d: 12.5, chamfer: 1.8 },
  xt60: { label: "XT60", w: 15.8, h: 8.1, d: 16, chamfer: 2.8 },
  xt90: { label: "XT90", w: 21.2, h: 10.5, d: 20.5, chamfer: 3.6 },
  anderson: { label: "Anderson Powerpole 30A", w: 16, h: 8, d: 22, chamfer: 0 },
} as const;

const STOP = 2.2;
/** How deep the filled corners sink into the wall. */
const BITE = 0.4;

/** An upright sleeve with ears: the connector is pushed in from below up to a stop, which lets the cable through. */
export const xt = defineDesign({
  name: "Držák XT30 / XT60 / XT90 (D-profil · Samice/Samec)",
  fields: [
    [
      "type",
      "Typ konektoru",
      "xt60",
      [
        ["xt30", "XT30 (10,2 × 5,2 mm · zkosený D-profil)"],
        ["xt60", "XT60 (15,8 × 8,1 mm · zkosený D-profil)"],
        ["xt90", "XT90 (21,2 × 10,5 mm · zkosený D-profil)"],
        ["anderson", "Anderson Powerpole 30A (16 × 8 mm)"],
      ],
    ],
    [
      "gender",
      "Provedení (samice / samec)",
      "pair",
      [
        ["pair", "Pár (Samice + Samec vedle sebe)"],
        ["female", "Samice (Female — napájecí vstup)"],
        ["male", "Samec (Male — delší límec pro piny)"],
      ],
    ],
    ["gap", "Vůle na stranu (mm)", 0.2, 0, 1.2],
    ["wall", "Tloušťka objímky (mm)", 2.4, 1.5, 5],
    ["flange", "Šířka uší příruby (mm)", 10.5, 7, 20],
    ["screw", "Otvor na šroub (mm)", 3.3, 2, 6],
  ],
  build({ type, gender, gap, wall, flange, screw }) {
    const spec = XT_SPECS[type] ?? XT_SPECS.xt60;

    const plate = Math.max(wall + 1.2, 3.6);
    const earDepth = spec.h + 2 * gap + 2 * wall + 1;
    // On a shorter ear the head would cut through the sleeve.
    const reach = Math.max(flange, (earDepth + headDiameter(screw)) / 2 + 1 - wall);

    function holder(isMale: boolean, x: number): RecipePart {
      // The male one is a little larger and longer, for the pins.
      const extra = isMale ? 0.15 : 0;
      const inside = [spec.w + 2 * gap + extra, spec.h + 2 * gap + extra] as const;
      const length = spec.d + (isMale ? 2.4 : 0);
      const [width, depth] = [inside[0] + 2 * wall, inside[1] + 2 * wall];
      const ribHeight = Math.min(length - plate - 1.5, 7.2);
      const sleeve = addEars(block([width, length, depth], [0, length / 2, 0]), {
        wall: width / 2,
        reach,
        height: plate,
        depth: earDepth + extra,
        screw,
        ...(ribHeight >= 2.2 && { rib: { width: Math.min(0.42 * reach, 4.4), height: ribHeight } }),
      });
      const room = length - STOP;
      const hollow = cut(sleeve, block([inside[0], room + 1.2, inside[1]], [0, room / 2 - 0.5, 0]));
      // It goes in one way only.
      const leg = spec.chamfer + 2 * BITE;
      const fillers = (spec.chamfer ? SIDES : []).map((side) => {
        const center = [
          inside[0] / 2 + BITE - leg / 2,
          room / 2 + 0.5,
          side * (inside[1] / 2 + BITE - leg / 2),
        ] as const;
        return wedge([leg, leg, room - 0.6], center, [90, 0, side > 0 ? 180 : 90]);
      });
      const opening = [Math.max(inside[0] - 2.6, 4.2), STOP + 3.2, Math.max(inside[1] - 2, 3.2)] as const;
      return {
        name: `Držák ${spec.label} (${isMale ? "Samec" : "Samice"})`,
        root: cut(join(hollow, ...fillers), block(opening, [0, length - STOP / 2, 0])),
        color: isMale ? "#f59e0b" : "#eab308",
        x,
      };
    }

    if (gender === "female" || gender === "male") return [holder(gender === "male", 0)];
    const spread = spec.w + 2 * wall + 2 * reach + 12;
    return [holder(false, -spread / 2), holder(true, spread / 2)];
  },
});
