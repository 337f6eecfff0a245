/*
 * Builds a flanged sleeve for a hole in a desk, printed with the flange down. The outside is
 * joined first and bored in one go, and the side slot is cut last, so it passes through flange,
 * ribs and sleeve alike.
 */
import { Refusal } from "../../core/model/refusal.ts";
import { defineDesign } from "../design-template.ts";
import { block, cut, join } from "../recipe-nodes.ts";
import { cylY } from "./solids.ts";

/** Lies on its rim; the sleeve goes through the desk. */
export const grommet = defineDesign({
  name: "Kabelová průchodka do stolu / panelu (s žebry)",
  fields: [
    ["holeDia", "Průměr otvoru v desce (mm)", 40, 14, 100],
    ["deskT", "Tloušťka desky (mm)", 18, 2, 50],
    ["flangeW", "Šířka horního lemu (mm)", 7, 3.5, 20],
    ["wall", "Tloušťka stěny (mm)", 2.4, 1.5, 6],
    [
      "slot",
      "Boční drážka pro protažení kabelu",
      "yes",
      [
        ["yes", "Ano (protažení bez odpojení)"],
        ["no", "Ne (plný kroužek)"],
      ],
    ],
  ],
  build({ holeDia, deskT, flangeW, wall, slot }) {
    const sleeve = holeDia - 0.4;
    // With a 40 mm hole and a 2.4 mm wall: 39.6 - 4.8 = 34.8.
    const bore = sleeve - 2 * wall;
    if (bore < 6) throw new Refusal("Vnitřní otvor průchodky je příliš malý.");
    const rim = { diameter: holeDia + 2 * flangeW, height: Math.max(wall + 0.8, 3.2) };
    const height = rim.height + deskT;
    /** They hold it in the desk; a thin one has no room for them. */
    const ribs =
      deskT < 8 ? [] : [0.45, 0.78].map((share) => cylY(sleeve + 1, 1.8, [0, rim.height + share * deskT, 0]));
    // The flange is two discs, the upper one 2.2 smaller, which gives its edge a step.
    const ring = cut(
      join(
        cylY(rim.diameter, 0.55 * rim.height, [0, 0.275 * rim.height, 0]),
        cylY(rim.diameter - 2.2, rim.height, [0, rim.height / 2, 0]),
        cylY(sleeve, height, [0, height / 2, 0]),
        ...ribs,
      ),
      cylY(bore, height + 4, [0, height / 2, 0]),
    );
    // Kept between 6 and 16. The bore is at least 6 here, so the slot is never wider than the
    // bore.
    const slotWidth = Math.min(Math.max(0.42 * bore, 6), 16);
    // Begins at the axis and ends beyond the flange, so only one side is opened.
    const opening = block([slotWidth, height + 4, rim.diameter], [0, height / 2, rim.diameter / 2]);
    const root = slot === "yes" ? cut(ring, opening) : ring;
    return [{ name: `Průchodka Ø${holeDia} mm`, root, color: "#94a3b8", x: 0 }];
  },
});
