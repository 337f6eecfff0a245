import { deflateSync } from "node:zlib";
import { expect, test } from "vitest";
import { readSlicerFile } from "../../../printing/slicer/slicer-file.ts";
import { detectMagicType } from "./document-kind.ts";
import { extractInvoiceFileText } from "./document-text.ts";
import { enhanceForOcr, ocrSize } from "./ocr-picture.ts";
import { groupPdfTextItemsIntoLines } from "./pdf-lines.ts";
import { extractPdfFallbackText } from "./pdf-strings.ts";
import { extractPrintLogFile } from "./print-log-file.ts";

const bytes = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0));

test.each([
  ["%PDF-1.7", "x.txt", "", "pdf"],
  ["\x89PNG\r\n\x1a\n", "faktura.pdf", "application/pdf", "image"],
  ["RIFF\n\x01\x02\x03WEBPVP8", "", "", "image"],
  ["BMW", "auta.txt", "text/plain", "image"],
  ["<p>", "E-MAIL.HTM", "", "html"],
  ["\0\0\0\x18ftyp", "IMG_1.HEIC", "", "image"],
  ["", "x.csv", "text/csv", "text"],
])("the content %j named %s (%s) is %s", (content, name, type, kind) => {
  expect(detectMagicType(bytes(content), { name, type })).toBe(kind);
});

test("saved pages give a line for each row; files that are no text are refused", async () => {
  const html = `<style>td { color: red }</style><table><tr><td>PLA</td><td>2&nbsp;ks</td></tr><tr><td>1&amp;quot;</td></tr></table>
    <script>let price = "</p>";</script>`;
  const text = await extractInvoiceFileText(new File([html], "objednavka.html"));
  expect(text.split("\n").map((line) => line.replace(/\s+/g, " ").trim())).toEqual(["PLA 2 ks", '1"', "", ""]);
  expect(await extractInvoiceFileText(new File(["\ufeffPLA\tčerná"], "a.csv"))).toBe("PLA\tčerná");
  expect(await extractInvoiceFileText(new File([], "a.txt"))).toBe("");
  const zip = new File([bytes("PK\x03\x04\x14\0\0\0\x08\0\xff\xfe\x01\x02")], "a.docx");
  await expect(extractInvoiceFileText(zip)).rejects.toThrow(
    "Tento soubor není čitelný text, PDF ani podporovaná fotka.",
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
  expect(groupPdfTextItemsIntoLines(items)).toBe("Prusament PLA 12ks 699,00\nCelkem 12 ks");
});

test("photos are read at a size that the recognition likes, dark on light", () => {
  const sizes = [ocrSize(1000, 600), ocrSize(600, 400), ocrSize(4000, 3000), ocrSize(1600, 1200)];
  expect(sizes).toEqual([
    [1500, 900],
    [1200, 800],
    [2000, 1500],
    [1600, 1200],
  ]);
  const grey = (...levels: number[]) => Uint8ClampedArray.from(levels.flatMap((level) => [level, level, level, 9]));
  const dark = grey(30, 30, 30, 30, 200);
  enhanceForOcr(dark);
  expect(dark).toEqual(Uint8ClampedArray.from([255, 255, 255, 255, 0].flatMap((level) => [level, level, level, 255])));
});

test("without its reader a PDF still gives the texts that it holds as they are", async () => {
  const page = deflateSync("BT [(Prusa) -20 (ment PLA)] TJ (2 ks \\(skladem\\)) Tj ET").toString("latin1");
  const picture = deflateSync("no (text) Tj here").toString("latin1");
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
  expect(await extractPrintLogFile(file, readSlicerFile)).toEqual({
    job: "Kryt zadni",
    grams: 17.9,
    hours: 0.8,
    status: "ok",
    brand: "",
  });
});
