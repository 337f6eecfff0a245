/*
 * Builds its inputs in memory and checks the way from raw bytes to finished lines. Text, tables
 * and saved pages go through extractInvoiceFileText as a real file would, while the steps for
 * photos, scans and PDFs are called one by one on drawn sheets or hand-made pieces. The expected
 * numbers follow from the constants of those steps, so a changed limit or margin shows up here.
 * The tests share helpers but no state, and can run in any order.
 */
import { deflateSync } from "node:zlib";
import { expect, test } from "vitest";
import { readSlicerFile } from "../../../printing/slicer/slicer-file.ts";
import { detectMagicType } from "./document-kind.ts";
import { extractInvoiceFileText } from "./document-text.ts";
import { enhanceForOcr, ocrSize, textPart } from "./ocr-picture.ts";
import { textOfPieces } from "./page-pieces.ts";
import { tiltOf } from "./page-tilt.ts";
import { groupPdfTextItemsIntoLines } from "./pdf-lines.ts";
import { extractPdfFallbackText } from "./pdf-strings.ts";
import { extractPrintLogFile } from "./print-log-file.ts";
import { wipeRuledLines } from "./ruled-lines.ts";
import { unreadParts } from "./unread-parts.ts";

/**
 * One byte for each character, so that a test can spell raw bytes as \x escapes. Codes above 255
 * would wrap round; a string handed straight to File becomes UTF-8 instead.
 */
const bytes = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0));

// The first bytes outrank name and type: a PNG called faktura.pdf is an image. Only where the
// bytes say nothing, as in the empty file, does the name or type decide.
test.each([
  ["%PDF-1.7", "x.txt", "", "pdf"],
  ["\x89PNG\r\n\x1a\n", "faktura.pdf", "application/pdf", "image"],
  ["RIFF\n\x01\x02\x03WEBPVP8", "", "", "image"],
  ["BMW", "auta.txt", "text/plain", "image"],
  ["<p>", "E-MAIL.HTM", "", "html"],
  ["\0\0\0\x18ftyp", "IMG_1.HEIC", "", "image"],
  ["", "x.csv", "text/csv", "table"],
])("the content %j named %s (%s) is %s", (content, name, type, kind) => {
  expect(detectMagicType(bytes(content), { name, type })).toBe(kind);
});

test("saved pages give a line for each row; files that are no text are refused", async () => {
  const html = `<style>td { color: red }</style><table><tr><td>PLA</td><td>2&nbsp;ks</td></tr><tr><td>1&amp;quot;</td></tr></table>
    <script>let price = "</p>";</script>`;
  const text = await extractInvoiceFileText(new File([html], "objednavka.html"));
  // Blanks are folded and trimmed first, so only the words and the number of line breaks are
  // compared.
  expect(text.split("\n").map((line) => line.replace(/\s+/g, " ").trim())).toEqual(["PLA 2 ks", '1"', "", ""]);
  // The byte order mark goes and the tab between the cells stays.
  expect(await extractInvoiceFileText(new File(["\ufeffPLA\tčerná"], "a.csv"))).toBe("PLA\tčerná");
  // An empty file is readable text without content, not a refused one.
  expect(await extractInvoiceFileText(new File([], "a.txt"))).toBe("");
  const zip = new File([bytes("PK\x03\x04\x14\0\0\0\x08\0\xff\xfe\x01\x02")], "a.docx");
  await expect(extractInvoiceFileText(zip)).rejects.toThrow(
    "Tento soubor není čitelný text, PDF ani podporovaná fotka.",
  );
});

test("the letters of older programs and the signs of saved mails are read as they were meant", async () => {
  const read = (content: BlobPart, name: string) => extractInvoiceFileText(new File([content], name));
  // In windows-1250 the byte E8 is č and 80 is €. Neither byte is valid UTF-8 where it stands
  // here, so the older letters have to be recognised from the content.
  expect(await read(bytes("PETG \xe8ern\xe1 1 kg;2;1298,00 K\xe8\nPLA;1;18,90 \x80"), "faktura.csv")).toBe(
    "PETG černá 1 kg\t2\t1298,00 Kč\nPLA\t1\t18,90 €",
  );
  // FF FE announces UTF-16 with the low byte first: 50 00 is P and 0D 01 is č.
  expect(await read(bytes("\xff\xfeP\0\x0d\x01"), "faktura.txt")).toBe("Pč");
  // One damaged letter among sound ones.
  expect(await read(bytes("\xff PETG \xc4\x8dern\xc3\xa1 1 kg"), "faktura.txt")).toBe("\ufffd PETG černá 1 kg");
  expect(await read("b&iacute;l&aacute; 449&nbsp;K&#269; = 18 &#x20AC; &euro;", "mail.html")).toBe(
    "bílá 449 Kč = 18 € €",
  );
});

test("files of tables give their cells, whatever stands between them", async () => {
  const read = (content: string) => extractInvoiceFileText(new File([content], "order.csv"));
  // A comma inside quotes belongs to the cell, and a doubled quote gives one: the name ends in
  // 1.75".
  expect(await read('Goods,Pieces,Total\n"PLA, black 1.75""",2,"1,033.98"')).toBe(
    'Goods\tPieces\tTotal\nPLA, black 1.75"\t2\t1,033.98',
  );
  // Decimal commas must not split 898,00 where semicolons part the cells. A line without
  // separators stays whole, and an empty cell keeps its place as two tabs in a row.
  expect(await read("Faktura 12\nPLA;2 ks;898,00\nCelkem;;898,00")).toBe(
    "Faktura 12\nPLA\t2 ks\t898,00\nCelkem\t\t898,00",
  );
});

test("pieces of a page become the lines that a person sees", () => {
  const item = (str: string, x: number, y: number, width = 10, height = 10) => ({
    str,
    width,
    transform: [height, 0, 0, height, x, y],
  });
  const items = [
    item("699,00", 300, 700),
    item("Prusament", 20, 703, 50),
    item("PLA", 73, 703, 20),
    item("12", 200, 701, 10),
    item("ks", 212, 701),
    item("   ", 230, 701),
    item("Celkem", 20, 690),
    item("12", 200, 690.5),
    item("ks", 213, 690.5),
  ];
  // Heights 703 to 700 are one row, as letters of height 10 may differ by 4.8. In the first row
  // "12" ends at 210 and "ks" begins at 212, a gap under 2.2, so no blank; in the second it begins
  // at 213 and gets one.
  expect(groupPdfTextItemsIntoLines(items)).toBe("Prusament PLA 12ks 699,00\nCelkem 12 ks");
});

test("photos are read at a size that the recognition likes, dark on light", () => {
  const sizes = [ocrSize(1000, 600), ocrSize(600, 400), ocrSize(4000, 3000), ocrSize(1600, 1200)];
  // 1000 grows to 1500; 600 would need 2.5 times but stops at double; 4000 shrinks to 2000; 1600
  // lies between the limits and stays.
  expect(sizes).toEqual([
    [1500, 900],
    [1200, 800],
    [2000, 1500],
    [1600, 1200],
  ]);
  // Alpha starts at 9 to show that it is set to 255.
  const grey = (...levels: number[]) => Uint8ClampedArray.from(levels.flatMap((level) => [level, level, level, 9]));
  // The mean is 64, under the limit of 115, so the picture counts as dark and is inverted: 30
  // becomes white and 200 black.
  const dark = grey(30, 30, 30, 30, 200);
  enhanceForOcr(dark);
  expect(dark).toEqual(Uint8ClampedArray.from([255, 255, 255, 255, 0].flatMap((level) => [level, level, level, 255])));
});

/** A white sheet with dark boxes on it: left, top, width, height. */
function sheet(width: number, height: number, boxes: readonly (readonly number[])[], slope = 0) {
  // Boxes darken the three colours and leave alpha at 255. A slope moves each column up or down
  // around the middle. Nothing is clipped, so boxes have to stay inside the sheet.
  const data = new Uint8ClampedArray(width * height * 4).fill(255);
  for (const [left = 0, top = 0, wide = 0, high = 0] of boxes) {
    for (let x = left; x < left + wide; x++) {
      const shift = Math.round((x - width / 2) * slope);
      for (let y = top + shift; y < top + shift + high; y++) data.fill(0, (y * width + x) * 4, (y * width + x) * 4 + 3);
    }
  }
  return { width, height, data };
}
const isDark = ({ data, width }: ReturnType<typeof sheet>, x: number, y: number) => data[(y * width + x) * 4] === 0;

test("the lines of a table and the desk go from its picture, letters stay", () => {
  // In order: the desk along the left edge, a ruled line across, one down, then the stem and the
  // arm of a letter.
  const picture = sheet(1000, 600, [
    [0, 0, 40, 600],
    [100, 100, 800, 2],
    [100, 100, 2, 200],
    [300, 140, 9, 60],
    [309, 140, 40, 9],
  ]);
  wipeRuledLines(picture);
  expect([isDark(picture, 20, 300), isDark(picture, 500, 100), isDark(picture, 100, 250)]).toEqual([
    false,
    false,
    false,
  ]);
  expect([isDark(picture, 304, 190), isDark(picture, 340, 144)]).toEqual([true, true]);
  // The letter covers columns 300 to 348 and rows 140 to 199, widened by a margin of 30. Any rest
  // of the desk or the lines would stretch this part.
  expect(textPart(picture)).toEqual({ left: 270, top: 110, width: 108, height: 119, zoom: 2 });
});

test("a digit that recognition has passed over is found, and lines that a camera saw from the side stay lines", () => {
  const picture = sheet(400, 100, [
    [20, 40, 60, 20],
    [200, 40, 8, 20],
    [300, 44, 60, 20],
  ]);
  const word = (text: string, x0: number, base: number) => ({
    text,
    base,
    box: { x0, y0: base - 20, x1: x0 + 60, y1: base },
  });
  const read = [word("PLA", 20, 60), word("699,00", 300, 64)];
  const boxes = read.map(({ box }) => box);
  // Both words cover their dark boxes exactly, so only the narrow one at 200 is left over.
  expect(unreadParts(picture, boxes, 20)).toEqual([{ x0: 200, y0: 40, x1: 208, y1: 60 }]);
  const slanted = Array.from({ length: 6 }, (_, i) => [
    word(`a${i}`, i * 70, 60 + i * 5),
    word(`b${i}`, i * 70, 95 + i * 5),
  ]);
  // Each piece lies 5 lower than the last, within the 8 allowed for letters 20 high. Measured from
  // the first piece, the last would be 25 lower and fall out of its line.
  expect(textOfPieces(slanted.flat())).toBe("a0 a1 a2 a3 a4 a5\nb0 b1 b2 b3 b4 b5");
});

test("a page that was held askew is found to be", () => {
  const lines = Array.from({ length: 12 }, (_, line) =>
    Array.from({ length: 40 }, (_, letter) => [60 + letter * 12, 80 + line * 24, 7, 9]),
  ).flat();
  for (const degrees of [0, 2.5, -4]) {
    const { width, height, data } = sheet(600, 500, lines, Math.tan((degrees * Math.PI) / 180));
    const levels = Uint8Array.from({ length: width * height }, (_, i) => data[i * 4] ?? 0);
    // With no decimals asked for, the angle may be off by less than half a degree.
    expect(tiltOf({ width, height, levels })).toBeCloseTo(degrees, 0);
  }
});

test("without its reader a PDF still gives the texts that it holds as they are", async () => {
  // Strings shown alone come before lists, so the order differs from the page. The latin1 text
  // keeps one character for each byte, which bytes() turns back.
  const page = deflateSync("BT [(Prusa) -20 (ment PLA)] TJ (2 ks \\(skladem\\)) Tj ET").toString("latin1");
  const picture = deflateSync("no (text) Tj here").toString("latin1");
  // The second stream has no BT and is left out; the last never ends, and the search has to stop
  // there.
  const file = `%PDF-1.4\n1 0 obj\n(Faktura 12) Tj\nstream\n${page}\nendstream\nstream\r\n${picture}\r\nendstream\nstream\n[[[(`;
  expect(await extractPdfFallbackText(bytes(file))).toBe("Faktura 12\n2 ks (skladem)\nPrusament PLA");
});

test("a sliced file gives what all its filaments weigh, and no time from a header or a picture", async () => {
  const picture = `; ${"k1+3h/5g".repeat(12)}`;
  const lines = [
    "; generated on 2026-01-12 at 10:15:30",
    picture,
    "; filament used [g] = 12.34, 5.6",
    "; estimated printing time (normal mode) = 45m 12s",
  ];
  const file = new File([lines.join("\n")], "Kryt_zadni.gcode");
  // 12.34 and 5.6 add up to 17.94, given as 17.9; 45 minutes 12 seconds are 0.753 hours, given as
  // 0.8.
  expect(await extractPrintLogFile(file, readSlicerFile)).toEqual({
    job: "Kryt zadni",
    grams: 17.9,
    hours: 0.8,
    status: "ok",
    brand: "",
  });
});
