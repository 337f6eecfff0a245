import { defineDesign } from "../design-template.ts";
import { block, cut, join } from "../recipe-nodes.ts";
import { rbox, wholeCount } from "./solids.ts";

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
    const groove = [Math.min(wireDia + 0.25, Math.max(pitch - 0.9, 1.1)), wireDia + 1.8, zone + 2.5] as const;
    const base = cut(
      bridged,
      block([strip + 6, 5.2, 14], [0, baseH - 2.1, 0]),
      // Lets the heat out.
      block([width + 4, 3.6, 10], [0, baseH - 1.4, 0]),
      ...Array.from({ length: wires }, (_, i) =>
        block(groove, [i * pitch - padSpan / 2, baseH - (wireDia + 0.7) / 2, wireZ + 0.6]),
      ),
      block([width + 4, 3, 7.6], [0, baseH - 4.2, wireZ + 2]),
    );

    const clampWidth = width + 4;
    const clamp = join(
      cut(rbox([clampWidth, 8.4, 7.2], 1.1, [0, 4.2, 0]), block([width + 0.6, 5.6, 9.2], [0, 2.4, 0])),
      block([strip - 1, 2.2, 5.8], [0, 4.8, 0]),
    );
    return [
      { name: `Pájecí přípravek LED ${stripW}mm (${wires}p)`, root: base, color: "#ec4899", x: 0 },
      { name: "Přítlačná svorka vodičů", root: clamp, color: "#f472b6", x: width / 2 + clampWidth / 2 + 10 },
    ];
  },
});
