import { Refusal } from "../../core/model/refusal.ts";
import { defineDesign, type RecipePart } from "../design-template.ts";
import { block, cut, join } from "../recipe-nodes.ts";
import { cylY, hexY, SIDES, wholeCount } from "./solids.ts";

const PITCH = 2.54;
/** The least that can be printed between two holes. */
const WALL = 0.44;

/** Two halves that magnets pull together; a key lets them meet in one way only. */
export const magneticConnector = defineDesign({
  name: "Magnetický pogo-pin konektor (2–6 pinů · s klíčem)",
  fields: [
    ["pins", "Počet pinů (rozteč 2,54 mm)", 3, 2, 6, 1],
    [
      "magnet",
      "Velikost neodymových magnetů",
      "6x3",
      [
        ["5x2", "Ø 5 × 2 mm"],
        ["5x3", "Ø 5 × 3 mm"],
        ["6x2", "Ø 6 × 2 mm"],
        ["6x3", "Ø 6 × 3 mm"],
        ["8x2", "Ø 8 × 2 mm"],
        ["8x3", "Ø 8 × 3 mm"],
        ["10x2", "Ø 10 × 2 mm"],
        ["10x3", "Ø 10 × 3 mm"],
      ],
    ],
    ["pinDia", "Průměr pogo-pinu / kontaktu (mm)", 1.7, 1, 3.2],
    ["gap", "Vůle pro magnety a zámek (mm)", 0.2, 0, 0.8],
    [
      "parts",
      "Vygenerovat díly",
      "pair",
      [
        ["pair", "Pár (Samec + Samice se samo-centrovacím klíčem)"],
        ["male", "Jen Samec"],
        ["female", "Jen Samice"],
      ],
    ],
  ],
  build({ pins, magnet, pinDia, gap, parts }) {
    if (pinDia + gap > PITCH - WALL) {
      throw new Refusal("Piny by se slily do jednoho otvoru. Průměr pinu s vůlí smí být nejvýš 2,1 mm.");
    }
    if (gap > 0.4) throw new Refusal("Zámek by prorazil stěnu konektoru. Vůle smí být nejvýš 0,4 mm.");
    const contacts = wholeCount(pins, 2, 6, 3);
    const [magnetDiameter, magnetThickness] = (magnet || "6x3").split("x").map(Number) as [number, number];
    const row = (contacts - 1) * PITCH;
    const pinSpan = row + pinDia + 4.4;
    const pocket = { diameter: magnetDiameter + 2 * gap, depth: magnetThickness + gap };
    const width = pinSpan + 2 * (pocket.diameter + 2.2) + 5.2;
    const depth = Math.max(pocket.diameter + 5.6, 11.2);
    const height = Math.max(pocket.depth + 7.2, 11.5);
    const core = Math.max(width - depth, 8);
    const middle = height / 2;

    const outside = join(
      block([core, height, depth], [0, middle, 0]),
      ...SIDES.map((side) => cylY(depth, height, [(side * core) / 2, middle, 0])),
    );
    const gripped = [0.34, 0.58].reduce((body, share) => {
      const groove = (across: number) => block([0.72 * core, 1.1, across], [0, share * height, 0]);
      return join(cut(body, groove(depth + 2)), groove(depth - 1.4));
    }, outside);
    const magnetX = pinSpan / 2 + pocket.diameter / 2 + 1.6;
    const half = cut(
      gripped,
      ...Array.from({ length: contacts }, (_, i) => cylY(pinDia + gap, height + 4, [i * PITCH - row / 2, middle, 0])),
      ...SIDES.flatMap((side) => [
        cylY(pocket.diameter, pocket.depth + 1, [side * magnetX, height - pocket.depth / 2 + 0.5, 0]),
        // For pushing the magnet out again.
        cylY(2, height + 2, [side * magnetX, middle, 0]),
      ]),
      block([pinSpan + 3, 4, 0.62 * depth], [0, 1.6, 0]),
      block([0.72 * pinSpan, 3.6, depth / 2 + 2], [0, 1.5, -depth / 4 - 1]),
    );

    const keyZ = depth / 2 - 2.6;
    const male = (x: number): RecipePart => ({
      name: `Magnetický konektor ${contacts}p (Samec)`,
      root: join(half, hexY(3.6, 2.9, [0, height + 0.95, keyZ])),
      color: "#0ea5e9",
      x,
    });
    const female = (x: number): RecipePart => ({
      name: `Magnetický konektor ${contacts}p (Samice)`,
      root: cut(half, hexY(3.6 + 2.4 * gap, 3.4, [0, height - 0.75, keyZ])),
      color: "#14b8a6",
      x,
    });
    if (parts === "male") return [male(0)];
    if (parts === "female") return [female(0)];
    const spread = width + 10;
    return [male(-spread / 2), female(spread / 2)];
  },
});
