import { czechNumber } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { defineDesign } from "../design-template.ts";
import { block, cut, join, wedge } from "../recipe-nodes.ts";
import { SIDES, wholeCount } from "./solids.ts";

/** What stands between two grooves. */
const BETWEEN_WIRES = 0.8;
/** How far the clamp presses the wires together. */
const PRESS = 0.2;
/** The hooks of the clamp: their height, how deep below the top of the base they catch, and how far they reach in. */
const HOOK = 1.1;
const HOOK_DEPTH = 2.7;
const NOTCH = 0.8;

/** The strip lies behind, the wires in front; they meet over a bay for the soldering iron. */
export const ledSolderingJig = defineDesign({
  name: "Pájecí přípravek na LED pásky (8–12 mm + svorka drátků)",
  fields: [
    [
      "stripW",
      "Šířka LED pásku",
      "10",
      [
        ["8", "8 mm LED pásek"],
        ["10", "10 mm LED pásek (WS2812B / RGB)"],
        ["12", "12 mm LED pásek (RGBW / RGBCCT)"],
      ],
    ],
    ["pins", "Počet vodičů / pinů", 3, 2, 6, 1],
    ["wireDia", "Průměr drátku s izolací (mm)", 1.8, 0.8, 3.5],
    ["gap", "Vůle pásku (mm)", 0.25, 0, 1],
    ["baseH", "Výška základny (mm)", 11, 7, 20],
  ],
  build({ stripW, pins, wireDia, gap, baseH }) {
    const strip = (Number(stripW) || 10) + 2 * gap;
    const wires = wholeCount(pins, 2, 6, 3);
    const width = Math.max(strip + 18, 30);
    const zone = 24;
    const stripZ = -19;
    const wireZ = 19;

    const grooved = cut(
      join(block([width, baseH, 62], [0, baseH / 2, 0]), block([width + 8, 3.2, 54], [0, 1.6, 0])),
      block([strip, 3.2, zone + 2.5], [0, baseH - 1.1, stripZ - 0.6]),
    );
    // What the windows leave of each bar holds the edges of the strip down.
    const bridged = [-11.5, -25.5].reduce((base, z) => {
      const bar = block([width - 2, 2.4, 4.4], [0, baseH + 1, z]);
      return cut(join(base, bar), block([strip - 1.8, 4.2, 6], [0, baseH + 1, z]));
    }, grooved);

    const padSpan = strip - 2.4;
    const pitch = padSpan / (wires - 1);
    const widest = Math.floor(10 * (pitch - BETWEEN_WIRES)) / 10;
    if (wireDia > widest) {
      throw new Refusal(`Tolik vodičů se vedle sebe vejde jen s průměrem do ${czechNumber(widest)} mm.`);
    }
    const groove = { width: Math.min(wireDia + 0.25, pitch - BETWEEN_WIRES), depth: 0.7 * wireDia };
    const clampZ = wireZ + 2;
    const base = cut(
      bridged,
      block([strip + 6, 5.2, 14], [0, baseH - 2.1, 0]),
      // Lets the heat out.
      block([width + 4, 3.6, 10], [0, baseH - 1.4, 0]),
      // The wires stand out of their grooves, so that the clamp presses them.
      ...Array.from({ length: wires }, (_, i) =>
        block(
          [groove.width, groove.depth + 1, zone + 2.5],
          [i * pitch - padSpan / 2, baseH + (1 - groove.depth) / 2, wireZ + 0.6],
        ),
      ),
      // The clamp's legs snap in here.
      ...SIDES.map((side) =>
        block([2 * NOTCH, HOOK + 0.3, 7.6], [(side * width) / 2, baseH - HOOK_DEPTH - HOOK / 2, clampZ]),
      ),
    );

    // Upside down: its legs and the pad between them stand on the roof.
    const roof = 3.2;
    const pad = 1.5;
    const proud = wireDia - groove.depth - PRESS;
    const tip = roof + pad + proud + HOOK_DEPTH + HOOK;
    const clampWidth = width + 4;
    const clamp = join(
      block([clampWidth, roof, 7.2], [0, roof / 2, 0]),
      block([strip - 1, pad + 1, 5.8], [0, roof + (pad - 1) / 2, 0]),
      ...SIDES.flatMap((side) => [
        block([1.7, tip - 1, 7.2], [side * (clampWidth / 2 - 0.85), (tip + 1) / 2, 0]),
        // Sloping on the side that is printed last, which is also the one that slides over the base.
        wedge(
          [NOTCH + 0.5, HOOK, 7.2],
          [side * (width / 2 + 0.3 - NOTCH / 2 + 0.25), tip - HOOK / 2, 0],
          [0, side > 0 ? 180 : 0, 0],
        ),
      ]),
    );
    return [
      { name: `Pájecí přípravek LED ${stripW}mm (${wires}p)`, root: base, color: "#ec4899", x: 0 },
      { name: "Přítlačná svorka vodičů", root: clamp, color: "#f472b6", x: width / 2 + clampWidth / 2 + 10 },
    ];
  },
});
