/*
 * Runs the STL parser on a box of 20 by 10 by 40 and on damaged or degenerate files. The good box
 * must give one mesh whichever way it is written. The refused files each pin the message of one
 * check.
 */
import { describe, expect, test } from "vitest";
import { prepareSTLBody } from "../../core/model/mesh-data.ts";
import { binarySTL, boxTriangles, facet, type Triangle, textSTL } from "./sample-stl.ts";
import { parseSTL } from "./stl.ts";

const box = boxTriangles([10, -5, 0], [30, 5, 40]);
/**
 * The parser refuses fewer than 84 bytes before it looks at the content, so spaces bring a short
 * text such as "solidus" as far as the check meant for it.
 */
const bytes = (text: string) => new TextEncoder().encode(text.padEnd(84)).buffer;

test("both kinds of file give the same mesh, which fills the unit box", () => {
  const binary = parseSTL(binarySTL(box, "solid, it says"));
  expect(binary).toMatchObject({ format: "binary", rawSize: [20, 10, 40], discarded: 0 });
  expect(parseSTL(bytes(`\uFEFF\n  ${textSTL(box)}`))).toEqual({ ...binary, format: "ascii" });
  // A lone byte f8 is invalid UTF-8, which forces the second decoding as latin1.
  const named = Uint8Array.from(textSTL(box, "K\xf8\xed\x9e"), (letter) => letter.charCodeAt(0));
  expect(parseSTL(named.buffer)).toEqual({ ...binary, format: "ascii" });
  expect([...binary.coordinates.slice(0, 3)]).toEqual([-0.5, -0.5, -0.5]);
  // In centimetres, the 40 along the file's z becomes the height of 400, and the centre lies at
  // half of it, 200.
  expect(prepareSTLBody(binary, { unit: "cm" })).toMatchObject({ size: [200, 400, 100], pos: [0, 200, 0] });
});

test("only triangles without any area are left out", () => {
  const line: Triangle = [box[0]![0], box[0]![0], box[0]![1]];
  // Its cross product is 20 * 1e-30, tiny but not zero, so it stays: 12 triangles of the box and
  // this one make 13.
  const sliver: Triangle = [
    [10, 0, 0],
    [30, 0, 0],
    [30, 1e-30, 0],
  ];
  const parsed = parseSTL(binarySTL([line, ...box, sliver]));
  expect(parsed).toMatchObject({ discarded: 1, coordinates: { length: 13 * 9 } });
});

describe("what is no usable STL is refused with the reason", () => {
  const flat = box.slice(0, 2);
  const text = textSTL(box);
  // The cut-off file no longer fits its triangle count and is tried as text; the 1s, stored as 00
  // 00 80 3f, break UTF-8 there. A lost vertex leaves 35 instead of 36, while a lost number keeps
  // the count and ends as NaN. 1e40 overflows to Infinity in a Float32Array. 200,001 facets have
  // 600,003 vertices, over the 600,000 words that are counted.
  const cases: [string, ArrayBuffer, string][] = [
    ["too short", new ArrayBuffer(83), "Vyber platné STL do 25 MB."],
    ["too long", new ArrayBuffer(25_000_001), "Vyber platné STL do 25 MB."],
    ["empty", binarySTL([]), "STL může mít nejvýše 200 000 trojúhelníků."],
    [
      "cut off",
      binarySTL([
        [
          [1, 1, 1],
          [-2, 1, 1],
          [1, 3, 1],
        ],
        ...box,
      ]).slice(0, -1),
      "STL je poškozené nebo má neplatnou délku.",
    ],
    ["another text", bytes("solidus"), "Soubor není platné binární ani textové STL."],
    [
      "a missing vertex",
      bytes(text.replace(/vertex.*\n/, "")),
      "STL má neúplné trojúhelníky nebo překračuje limit 200 000 trojúhelníků.",
    ],
    [
      "a missing number",
      bytes(text.replace(/vertex (\S+) .*\n/, "vertex $1\n")),
      "STL obsahuje neplatné souřadnice nebo neúplné trojúhelníky.",
    ],
    [
      "a number out of range",
      bytes(text.replace("vertex 10", "vertex 1e40")),
      "STL obsahuje neplatné souřadnice nebo neúplné trojúhelníky.",
    ],
    [
      "far too many facets",
      bytes(
        `solid\n${`${facet([
          [0, 0, 0],
          [0, 0, 0],
          [0, 0, 0],
        ])}\n`.repeat(200_001)}endsolid`,
      ),
      "STL je příliš podrobné. Zjednoduš síť před importem.",
    ],
    [
      "only lines",
      binarySTL([
        [
          [0, 0, 0],
          [1, 1, 1],
          [2, 2, 2],
        ],
      ]),
      "STL neobsahuje žádný platný trojúhelník.",
    ],
    ["flat", binarySTL(flat), "STL je rovinná síť bez prostorové výšky. Vlož prostorový díl."],
  ];
  test.each(cases)("%s", (_, file, message) => {
    expect(() => parseSTL(file)).toThrow(message);
  });
});
