/*
 * Checks which time and filament `readSlicerFile` finds in sliced files, and which files it
 * refuses. The tests build their files in memory: G-code as plain text, 3MF packages as zip
 * archives with the entries that a case needs. Both go through `read`, so the name alone tells the
 * reader what it is given. Durations also have a table of their own, straight against
 * `parseDuration`.
 */
import { strToU8, zipSync } from "fflate";
import { describe, expect, test } from "vitest";
import type { SlicerFileInfo } from "../printing-interface.ts";
import { parseDuration } from "./gcode-info.ts";
import { readSlicerFile } from "./slicer-file.ts";

const read = (name: string, ...content: BlobPart[]) => readSlicerFile(new File(content, name));

/**
 * An expected filament whose type and colour are unknown unless `more` gives them.
 */
const filament = (grams: number, more: Partial<SlicerFileInfo["filaments"][number]> = {}) => ({
  grams,
  type: "",
  color: "",
  ...more,
});

describe("G-code", () => {
  // Where only a length or volume is given, the expected figures fit a filament of 1.75 mm and
  // 1.24 g/cm³: 1.2 m are 2.89 cm³ or 3.6 g, and 3700 mm³ are 1.538 m or 4.6 g.
  test.each<[string, string, Partial<SlicerFileInfo>]>([
    [
      "keys in any case, of which the first counts",
      "; Filament Used [g] = 5\n; filament used [g] = 7\n; estimated printing time (normal mode) = 1d 2h 3m 4s",
      { seconds: 93_784, filaments: [filament(5)] },
    ],
    [
      "several materials, of which one isn't used",
      "; filament used [g] = 12.5, 0, 3.2\r\n; filament_type = pla;PETG;PLA\r\n; filament_colour = #FFF;#000;#F00",
      { filaments: [filament(12.5, { type: "PLA", color: "#FFF" }), filament(3.2, { type: "PLA", color: "#F00" })] },
    ],
    [
      "only a length",
      ";TIME:5400\n;Filament used: 1.2m",
      { seconds: 5400, filaments: [filament(3.6, { meters: 1.2 })] },
    ],
    [
      "a length in another unit, with its volume",
      ";TIME:5400\n;filament used = 1539.0mm (3.7cm3)",
      { filaments: [filament(4.6, { meters: 1.539 })] },
    ],
    ["only a volume", ";TIME:5400\n;Filament used: 3700mm3", { filaments: [filament(4.6, { meters: 1.538 })] }],
    [
      "a total weight",
      "; total filament length [mm] : 27546.21\n; total filament weight [g] : 82.16\n; total estimated time: 1h5m",
      { seconds: 3900, filaments: [filament(82.16)] },
    ],
    ["a weight with its unit", "; filament weight = 12.5g\n; build time: 1 hours 2 minutes", { seconds: 3720 }],
    [
      "two times in one line",
      "; model printing time: 59m 30s; total estimated time: 1h 5m 2s\n; filament used [mm] = 1000",
      { seconds: 3902, filaments: [filament(3, { meters: 1 })] },
    ],
  ])("%s", async (_, text, info) => {
    // Keys that a row leaves out aren't compared, so the weight with its unit is only checked for
    // its time. Lists must have the same length, though: an unused material may not show up.
    expect(await read("print.gcode", text)).toMatchObject({ source: "gcode", ...info });
  });

  test("the figures are found at the end of a long file", async () => {
    // About 5.4 MB of moves stand before the only figure.
    const moves = "G1 X1 Y1 E1 F1200\n".repeat(300_000);
    expect(await read("print.gcode", moves, "; filament used [g] = 8")).toMatchObject({ filaments: [filament(8)] });
  });

  test("a file without figures is refused", async () => {
    // The lines of a million characters would also expose a pattern that backtracks, as the test
    // would run out of time.
    for (const text of ["", "G28\n;LAYER:0", `;${" ".repeat(1e6)}`, `; print time = ${"1".repeat(1e6)}`])
      await expect(read("print.gcode", text)).rejects.toThrow("V souboru nejsou údaje ze sliceru");
  });
});

// A day counts 86,400 seconds, so "1d1h5m7s" is 86,400 + 3600 + 300 + 7. A number without a unit
// is no duration.
test.each([
  ["2h 03m", 7380],
  ["1d1h5m7s", 90_307],
  ["2 hod 5 min", 7500],
  ["12.5h", 45_000],
  ["1 hour 1 second", 3601],
  ["120", undefined],
])("the duration %s", (text, seconds) => expect(parseDuration(text)).toBe(seconds));

describe("a sliced 3MF package", () => {
  const plate = (seconds: number, ...filaments: string[]) =>
    `<plate><metadata key="index" value="1"/><metadata key="prediction" value="${seconds}"/>${filaments.join("")}</plate>`;
  // Each use has a length of 1.5 m, even one that weighs nothing.
  const used = (grams: number, id = 1) =>
    `<filament id="${id}" type="PLA" color="#FFF" used_m="1.5" used_g="${grams}" />`;
  const packed = (files: Record<string, string>) =>
    zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])));

  test("adds up its plates", async () => {
    const info = packed({
      "Metadata/slice_info.config": `<config>${plate(3600, used(4.1))}${plate(1800, used(2.2), used(0, 2))}`,
    });
    // The weights 4.1 and 2.2 g add up to 6.3 g and their lengths to 3 m. The second filament,
    // with 0 g, adds neither an entry nor its 1.5 m.
    expect(await read("box.gcode.3MF", info)).toEqual({
      seconds: 5400,
      filaments: [{ grams: 6.3, meters: 3, type: "PLA", color: "#FFF" }],
      source: "3mf",
    });
  });

  test("is read from its G-code when its own figures are empty", async () => {
    const files = {
      "Metadata/slice_info.config": plate(0, used(0)),
      "Metadata/plate_1.gcode": "; filament used [g] = 3",
    };
    // The figures come from the G-code inside, yet the source stays the package.
    expect(await read("box.3mf", packed(files))).toMatchObject({ filaments: [filament(3)], source: "3mf" });
  });

  test("is refused when it isn't sliced, or damaged", async () => {
    await expect(read("box.3mf", packed({ "3D/3dmodel.model": "<model/>" }))).rejects.toThrow("není naslicovaný");
    await expect(read("box.3mf", "; filament used [g] = 3")).rejects.toThrow("nejde otevřít");
    const damaged = packed({ "Metadata/slice_info.config": plate(3600, used(4.1)).repeat(9) });
    // Flips one bit. The zip's entry header takes 30 bytes and the name 26, so byte 100 lies
    // within the compressed data, and the archive still looks whole from outside.
    damaged[100]! ^= 1;
    await expect(read("box.3mf", damaged)).rejects.toThrow("nejde otevřít");
  });
});
