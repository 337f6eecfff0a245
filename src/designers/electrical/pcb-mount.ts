import { defineDesign } from "../design-template.ts";
import { block, cut, join } from "../recipe-nodes.ts";
import { addEars } from "./screws.ts";
import { corners, cylY } from "./solids.ts";

/** The holes of a board: their distances along X and Z, and their diameter. */
const PCB_PRESETS: Readonly<Record<string, { readonly px: number; readonly py: number; readonly hole: number }>> = {
  esp32: { px: 46, py: 23, hole: 2.7 },
  arduino: { px: 50.8, py: 48.3, hole: 3.1 },
  rpi: { px: 58, py: 49, hole: 2.7 },
  stepdown: { px: 38, py: 16, hole: 3 },
};

/** A base on two ears with a post for each hole of the board. */
export const pcbMount = defineDesign({
  name: "Držák desky PCB (ESP32 / Arduino / RPi · s uchy)",
  fields: [
    [
      "preset",
      "Předvolba desky",
      "esp32",
      [
        ["esp32", "ESP32 DevKit (46 × 23 mm)"],
        ["arduino", "Arduino Uno (50,8 × 48,3 mm)"],
        ["rpi", "Raspberry Pi (58 × 49 mm)"],
        ["stepdown", "Step-Down LM2596 / relé (38 × 16 mm)"],
        ["custom", "Vlastní rozteč X × Y"],
      ],
    ],
    ["pitchX", "Vlastní rozteč X (mm)", 50, 14, 200],
    ["pitchY", "Vlastní rozteč Y (mm)", 35, 14, 200],
    ["standoffH", "Výška sloupků (mm)", 8, 3, 25],
    ["screw", "Otvor ve sloupku (mm)", 2.8, 1.8, 5],
    ["baseT", "Tloušťka základny (mm)", 2.8, 1.8, 6],
  ],
  build({ preset, pitchX, pitchY, standoffH, screw, baseT }) {
    const { px, py, hole } = PCB_PRESETS[preset] ?? { px: pitchX, py: pitchY, hole: screw };
    const post = hole + 3.8;
    const [width, depth] = [px + post + 6, py + post + 6];
    const base = addEars(block([width, baseT, depth], [0, baseT / 2, 0]), {
      wall: width / 2,
      reach: 11,
      height: baseT,
      depth: Math.min(depth - 4, 13),
      screw: 3.4,
    });
    const hasWindow = px > 24 && py > 18;
    const windowed = hasWindow
      ? cut(base, block([px - post - 2.5, baseT + 4, py - post - 2.5], [0, baseT / 2, 0]))
      : base;
    const root = corners(px / 2, py / 2).reduce(
      (mount, [x, z]) =>
        cut(
          join(mount, cylY(post, standoffH + 0.5, [x, baseT + standoffH / 2 - 0.25, z])),
          cylY(hole, standoffH + baseT + 4, [x, (standoffH + baseT) / 2, z]),
        ),
      windowed,
    );
    return [{ name: `Držák PCB (${px}×${py} mm)`, root, color: "#10b981", x: 0 }];
  },
});
