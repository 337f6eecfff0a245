import { expect, test } from "vitest";
import { classifyIncomingText } from "./incoming-text.ts";
import { likenessOf } from "./invoice-lines.ts";
import { readInvoice } from "./invoice-parser.ts";
import { parsePrintSummaryText } from "./print-summary.ts";
import { parseSpoolLabelText } from "./spool-label.ts";

const itemsIn = (text: string, currency?: "CZK" | "EUR") => readInvoice(text, currency).items;

/** What an invoice sells, as one line for each spool: "2 × PETG · Černá · Prusament, 1000 g, 699 Kč". */
const sold = (...lines: string[]) =>
  itemsIn(lines.join("\n")).map(({ qty, label, net, price }) => `${qty} × ${label}, ${net} g, ${price} Kč`);

test("an invoice with columns, taxes, discounts and other goods gives the spools as they were paid", () => {
  const items = sold(
    "FAKTURA – daňový doklad č. 2026014552",
    "Dodavatel: Struny a cívky s.r.o., IČO: 12345678, DIČ: CZ12345678",
    "Položka Množství Cena/ks bez DPH Sazba Celkem bez DPH DPH Celkem s DPH",
    "8594201 Prusament PETG Jet Black 1 kg 2 ks 536,36 21 % 1 072,72 225,27 1 297,99",
    "Fiberlogy Easy PLA modrá 0,85 kg 1 ks 412,40 21 % 412,40 86,60 499,00",
    "Devil Design PET-G 1,75 mm, sivá/šedá 1 kg 3 ks 350,00 10 % 945,00 198,45 1 143,45",
    "Spectrum ASA 275 Obsidian Black 1 kg 1 ks 649,00 10 % 584,10",
    "eSUN PLA+ bílá",
    "1 kg 5 cívek 1.995,00 Kč",
    "Tryska mosazná 0,4 mm 2 ks 89,00 178,00",
    "Sleva PLA 10 %",
    "Doprava PPL 1 ks 73,55 21 % 89,00",
    "Celkem k úhradě 5 612,44 Kč",
  );
  expect(items).toEqual([
    "2 × PETG · Černá · Prusament, 1000 g, 649 Kč",
    "1 × PLA · Modrá · Fiberlogy, 850 g, 499 Kč",
    "3 × PETG · Šedá · Devil Design, 1000 g, 381.15 Kč",
    "1 × ASA · Černá · Spectrum, 1000 g, 584.1 Kč",
    "5 × PLA · Bílá · eSUN, 1000 g, 399 Kč",
  ]);
});

test("next month's invoice over the same goods is another one, and a photo of the same one isn't", () => {
  const marks = (head: string) => readInvoice(`${head}\nPrusament PLA černá 1 kg 1 ks 699,00 Kč`).marks;
  const first = marks("Faktura č. 2026-4471\nDatum vystavení: 3. 11. 2026\nDatum splatnosti: 17. 11. 2026");
  const likeness = (head: string) => likenessOf(marks(head), first);
  expect(likeness("FAKTURA č. 2026-4471 Datum vystaveni: 3.11.2026 Datum splatnosti: 17.11.2026")).toBe(1);
  expect(likeness("Faktura č. 2026-4477\nDatum vystavení: 3.11.2026\nDatum splatnosti: 17.11.2026")).toBeCloseTo(2 / 3);
  expect(likeness("Faktura č. 2026-4502\nDatum vystavení: 17. 11. 2026\nDatum splatnosti: 1. 12. 2026")).toBeLessThan(
    0.5,
  );
  expect(likeness("Cívky"), "without a number or a date").toBe(0.5);
  const coded = [
    "Faktura č. FV-2026-0014\nDatum vystavení: 2026-11-05",
    "Faktura č. FV-2026-0027\nDatum vystavení: 2026-12-03",
  ];
  expect(likenessOf(...(coded.map(marks) as [string, string])), "written like the numbers of goods").toBe(0);
  const shop = (date: string) => marks(`Daňový doklad\nIČO: 12345678\nVystaveno ${date}\nObjednací číslo 100233`);
  expect(likenessOf(shop("3. 11. 2026"), shop("4. 12. 2026")), "the shop's own numbers").toBe(0);
});

test.each([
  ["Prusament PETG Jet Black 1 kg\n2 ks 1 398,00 Kč", "2 × PETG · Černá · Prusament, 1000 g, 699 Kč"],
  ["Prof. Lab PETG černá 1 kg 2 ks 449 Kč", "2 × PETG · Černá · Prof. Lab, 1000 g, 224.5 Kč"],
  ["Prusament PLA Oranžová 1 kg 1 ks 699 Kč", "1 × PLA · Oranžová · Prusament, 1000 g, 699 Kč"],
  ["PLA 449,00 Kč 543,29 Kč", "1 × PLA, 1000 g, 543.29 Kč"],
  ["Fiberlogy Easy PLA modrá 2 ks 449,00 898,00", "2 × PLA · Modrá · Fiberlogy, 1000 g, 449 Kč"],
  // The decimals of one amount are no thousands of the next one.
  ["PLA zelená 2 ks 449,50 899,00 Kč", "2 × PLA · Zelená, 1000 g, 449.5 Kč"],
  ["PLA bílá 1.290,50 Kč", "1 × PLA · Bílá, 1000 g, 1290.5 Kč"],
  ["PLA bílá 449,-", "1 × PLA · Bílá, 1000 g, 449 Kč"],
  ["eSUN PLA+ 1kg 19,90 €", "1 × PLA · eSUN, 1000 g, 497.5 Kč"],
  ["eSUN PLA+ 2 ks 39,80 € 21 %", "2 × PLA · eSUN, 1000 g, 497.5 Kč"],
  ["eSUN PLA+ € 24.99", "1 × PLA · eSUN, 1000 g, 624.75 Kč"],
  // Only the multiplication tells pieces from thousands.
  ["PETG 1 kg modrá 3 399,00 1 197,00", "3 × PETG · Modrá, 1000 g, 399 Kč"],
  ["Spectrum PLA 2 1 429,00 2 858,00", "2 × PLA · Spectrum, 1000 g, 1429 Kč"],
  ["TPU průhledná 0,5 kg 399 Kč 2 798 Kč", "2 × TPU · Průhledná, 500 g, 399 Kč"],
  ["PLA bílá 4 ks 578,51 21 2 314,05 485,95", "4 × PLA · Bílá, 1000 g, 700 Kč"],
  ["PLA 1 kg černá × 1 429,00 Kč", "1 × PLA · Černá, 1000 g, 429 Kč"],
  ["eSUN PLA+ 2 €19.99 21% €39.98", "2 × PLA · eSUN, 1000 g, 499.75 Kč"],
  ["Prusament PLA 2 ks à 399 Kč", "2 × PLA · Prusament, 1000 g, 399 Kč"],
  ["Prusament PLA 2 ks a 399 Kč", "2 × PLA · Prusament, 1000 g, 399 Kč"],
  ["Fiberlogy HTPLA 0,75 kg 799 Kč", "1 × PLA · Fiberlogy, 750 g, 799 Kč"],
  ["Filament ASA Devil Design 1 ks 689,00 Kč\nVruty M3 1 ks 75,00 Kč", "1 × ASA · Devil Design, 1000 g, 689 Kč"],
  ["eSUN eTPU-95A 1 kg\nSKU: ETPU-PLA-95A\n8594187712345\n2,000 ks 399,00 21 798,00", "2 × TPU · eSUN, 1000 g, 399 Kč"],
  ["PLA bílá 1 kg\nMnožství: 2\nCena za kus: 650,00 Kč", "2 × PLA · Bílá, 1000 g, 650 Kč"],
  ["PLA bílá 1kg 2 ks 699,00 -100,00 1 298,00", "2 × PLA · Bílá, 1000 g, 649 Kč"],
  ["PLA bílá 1kg - 2 ks - 1398 Kč", "2 × PLA · Bílá, 1000 g, 699 Kč"],
  ["Prusament PETG \ufffdern\ufffd 1 kg 699 Kč", "1 × PETG · Prusament, 1000 g, 699 Kč"],
  ["Držák cívky PLA 149 Kč", undefined],
  ["Tiskárna Creality + 1 kg PLA 6 990 Kč", undefined],
  ["PLA 12 Kč", "1 × PLA, 1000 g, 499 Kč"],
  ["PC-ABS 0,75 kg", "1 × ABS, 750 g, 499 Kč"],
  ["PCABS 12 kg", "1 × PC, 1000 g, 499 Kč"],
  ["Prusament Galaxy Black 1 pc", "1 × PC · Černá · Prusament, 1000 g, 499 Kč"],
  ["Prusament filament 750g 3×", "3 × PLA · Prusament, 750 g, 499 Kč"],
  ["Prusament hoodie", undefined],
  ["PLA Duhová x4", "4 × PLA · Vícebarevná, 1000 g, 499 Kč"],
  ["3DJAKE PLA Army 250 ks", "1 × PLA · Army · 3DJake, 1000 g, 499 Kč"],
  ["Filament PM TPU 95A 2,00 ks", "2 × TPU · Filament PM, 1000 g, 499 Kč"],
])("a line of an order: %s", (text, item) => {
  expect(sold(text)).toEqual(item ? [item] : []);
});

test("what was paid is stored: with the tax of an invoice without it, in the workshop's own currency", () => {
  const rows = ["Prusament PETG 2 ks 412,40 21 % 824,80", "Fiberlogy PLA 1 ks 350,00 21 % 350,00"];
  expect(sold(...rows, "Celkem k úhradě 1 421,51 Kč")).toEqual([
    "2 × PETG · Prusament, 1000 g, 499 Kč",
    "1 × PLA · Fiberlogy, 1000 g, 423.5 Kč",
  ]);
  expect(sold(rows[0]!, "Celkem k úhradě 824,80 Kč")).toEqual(["2 × PETG · Prusament, 1000 g, 412.4 Kč"]);
  expect(itemsIn("eSUN PLA+ 19,90 €", "EUR")).toMatchObject([{ price: 19.9 }]);
});

/** As shops write them: what each sells follows from its own arithmetic. */
test.each([
  [
    "the tax stands in the summary only",
    `Tisková struna Spectrum PETG 1 kg Deep
     2 ks 412,40 21 % 824,80
     Black
     Sada trysek mosaz 0,4 mm (5 ks) 1 ks 247,11 21 % 247,11
     Celkem bez DPH 1 071,91 Kč
     DPH 21 % 225,10 Kč
     Celkem k úhradě 1 297,01 Kč`,
    ["2 × PETG · Černá · Spectrum, 1000 g, 499 Kč"],
  ],
  [
    "the currency stands in the heading, and the rate of another country",
    `Názov položky Množstvo MJ Cena (EUR) Spolu (EUR)
     Prusament PLA Azure Blue 1 kg 6 ks 24,37 146,22
     Filament PETG 1 kg čierna 1 ks 17,07 17,07
     Spolu bez DPH 163,29
     DPH 23 % 37,56
     Suma na úhradu 200,85`,
    ["6 × PLA · Modrá · Prusament, 1000 g, 749.5 Kč", "1 × PETG · Černá, 1000 g, 525 Kč"],
  ],
  [
    "names take three lines, with the amounts beside the first",
    `Tisková struna Gembird 6 ks 346,28 2 077,68
     PLA 1,75 mm
     1 kg žlutá
     Tisková struna 1 ks 701,65 701,65
     Fillamentum ASA Extrafill
     0,75 kg Traffic White
     Celkem 2 779,33 Kč`,
    ["6 × PLA · Žlutá · Gembird, 1000 g, 346.28 Kč", "1 × ASA · Bílá · Fillamentum, 750 g, 701.65 Kč"],
  ],
  [
    "names take two lines, with the amounts between them",
    `Recreus Filaflex TPU 82A 500
     2 ks 742,98 1 485,96
     g modrá
     Prof. Lab PLA tisková struna
     1 ks 354,55 354,55
     1 kg fialová
     Celkem 1 840,51 Kč`,
    ["2 × TPU · Modrá · Recreus, 500 g, 742.98 Kč", "1 × PLA · Fialová · Prof. Lab, 1000 g, 354.55 Kč"],
  ],
  [
    "a narrow column parts numbers from their units",
    `Creality ABS bílá 1,75
     2 30,20 €
     mm 0,75 kg
     Elegoo PLA biela 1,75 mm 1
     3 59,70 €
     kg
     Celkem 89,90 €`,
    ["2 × ABS · Bílá · Creality, 750 g, 377.5 Kč", "3 × PLA · Bílá · Elegoo, 1000 g, 497.5 Kč"],
  ],
  [
    "a set counts as the spools in it",
    `Sada 5× PLA 1 kg Creality 1 1 745,00 1 745,00
     Creality PLA 1 kg bílá 2 449,00 898,00
     Celkem k úhradě 2 643,00 Kč`,
    ["5 × PLA · Creality, 1000 g, 349 Kč", "2 × PLA · Bílá · Creality, 1000 g, 449 Kč"],
  ],
  [
    "sets say what one spool weighs, or all of them",
    `Jayo PLA 4x0,25kg bílá 1 ks 600,00 600,00
     Jayo PETG 4 kg (4×1 kg) černá 2 ks 1 200,00 2 400,00
     Sunlu PLA 4 Rollen x 1kg schwarz 1 ks 1 200,00 1 200,00
     Celkem 4 200,00 Kč`,
    [
      "4 × PLA · Bílá · Jayo, 250 g, 150 Kč",
      "8 × PETG · Černá · Jayo, 1000 g, 300 Kč",
      "4 × PLA · Černá · SUNLU, 1000 g, 300 Kč",
    ],
  ],
  [
    "a discount has its currency before it, a bag costs next to nothing, and the tax is in the sum",
    `Polymaker PolyTerra PLA White 700 g × 2 €39.98
     Art.-Nr. POL-PLA-WHT
     Bag €0.50
     Discount (WELCOME) -€3.40
     Taxes €6.43
     Total €37.08`,
    ["2 × PLA · Bílá · Polymaker, 700 g, 499.75 Kč"],
  ],
  [
    "the total alone has no decimals",
    "Prusament PLA bílá 1 ks 799,00 799,00\nPrusament PLA černá 2 ks 748,50 1 497,00\nTaška 5,00\nCelkem 2 301 Kč",
    ["1 × PLA · Bílá · Prusament, 1000 g, 799 Kč", "2 × PLA · Černá · Prusament, 1000 g, 748.5 Kč"],
  ],
  [
    "pieces are a column of numbers, and each row has one amount",
    `Sunlu PLA Filament 1 kg Gelb 3 47,97 €
     Spulenhalter für Filament 1 19,99 €
     Rechnungsbetrag 67,96 €`,
    ["3 × PLA · Žlutá · SUNLU, 1000 g, 399.75 Kč"],
  ],
  [
    "the total shows that the one amount is the price of one",
    `Prusament PETG černá 2 ks 649 Kč
     Samolepky 1 ks 99 Kč
     Dobírka 39 Kč
     Slevový kupon -100 Kč
     Celkem 1 336 Kč`,
    ["2 × PETG · Černá · Prusament, 1000 g, 649 Kč"],
  ],
  [
    "a photo lost the points of amounts and the pieces that stand alone",
    `3DJake ecoPLA Schwarz 1000 g 1680 € 67,20 €
     Bambu Lab PETG 1 kg modrá 2 18,48 € 3696 €
     Zwischensumme 104,16 €
     MwSt. 19 % 19,79 €
     Rechnungsbetrag 123,95 €`,
    ["4 × PLA · Černá · 3DJake, 1000 g, 499.75 Kč", "2 × PETG · Modrá · Bambu Lab, 1000 g, 549.75 Kč"],
  ],
  [
    "each amount has a line of its own",
    `Prusament PLA Galaxy Black 1kg
     2 ks × 749 Kč
     1 498 Kč
     Prusament PETG Signal White 1kg
     1 ks × 799 Kč
     799 Kč
     Doprava: Zásilkovna 79 Kč
     Celkem: 2 376 Kč`,
    ["2 × PLA · Černá · Prusament, 1000 g, 749 Kč", "1 × PETG · Bílá · Prusament, 1000 g, 799 Kč"],
  ],
  [
    "a copied table has each cell on a line of its own, and the tax at the end",
    `Ks\nZboží\nCena/ks\nCelkem
     2\nPrusament PLA Galaxy Black 1kg\n577,69\n1 155,38
     10\nSpectrum PETG bílá 1kg\n380,00\n3 800,00
     1\nDoprava\n100,00\n100,00
     Celkem bez DPH\n5 055,38\nDPH 21 %\n1 061,63\nK úhradě\n6 117,01 Kč`,
    ["2 × PLA · Černá · Prusament, 1000 g, 699 Kč", "10 × PETG · Bílá · Spectrum, 1000 g, 459.8 Kč"],
  ],
  [
    "pictures of goods repeat their names, and the pieces stand alone above the sum",
    `Prusament PLA černá 1kg\nPrusament PLA černá 1kg\n2\n798,00 Kč
     Prusament PETG bílá 1kg\nPrusament PETG bílá 1kg\n3\n897,00 Kč
     Celkem\n1 695,00 Kč`,
    ["2 × PLA · Černá · Prusament, 1000 g, 399 Kč", "3 × PETG · Bílá · Prusament, 1000 g, 299 Kč"],
  ],
  [
    "labels name the pieces below the price",
    `SUNLU PLA Filament 1KG, Schwarz\nZustand: Neu\n16,99 €\nMenge: 2
     ELEGOO Rapid PETG 1KG Weiß\nZustand: Neu\n14,99 €\nMenge: 1
     Gesamtsumme:\n48,97 €`,
    ["2 × PLA · Černá · SUNLU, 1000 g, 424.75 Kč", "1 × PETG · Bílá · Elegoo, 1000 g, 374.75 Kč"],
  ],
  [
    "the total and its amount stand below each other",
    "2× Sunlu PLA černá 1kg\n699 Kč\n1× Sunlu PETG bílá 1kg\n799 Kč\nCelkem\n2 197 Kč",
    ["2 × PLA · Černá · SUNLU, 1000 g, 699 Kč", "1 × PETG · Bílá · SUNLU, 1000 g, 799 Kč"],
  ],
  [
    "tabs part pieces from amounts",
    "Sunlu PLA černá 1kg\t2\t798,00 Kč\nSunlu PETG bílá 1kg\t3\t897,00 Kč\nCelkem\t\t1 695,00 Kč",
    ["2 × PLA · Černá · SUNLU, 1000 g, 399 Kč", "3 × PETG · Bílá · SUNLU, 1000 g, 299 Kč"],
  ],
  [
    "labels say what the goods are",
    `Filament Spectrum Premium
     Materiál: PETG
     Barva: černá
     Hmotnost: 750 g
     2 ks 429,00 858,00
     Celkem 858,00 Kč`,
    ["2 × PETG · Černá · Spectrum, 750 g, 429 Kč"],
  ],
  [
    "a page brings its sum forward",
    `Prusament PLA zelená 1 kg 1 799,00 799,00
     Převod ze strany 1: 799,00
     Prusament ASA Jet Black 850 g 2 899,00 1 798,00
     Celkem 2 597,00 Kč`,
    ["1 × PLA · Zelená · Prusament, 1000 g, 799 Kč", "2 × ASA · Černá · Prusament, 850 g, 899 Kč"],
  ],
  [
    "each amount stands in a second currency, too",
    `Polymaker PLA White 1 kg 2 22.99 € 45.98 €
     559.81 Kč 1 119.61 Kč
     3DJAKE ecoPLA Black 1 kg 1 19.99 € / 486.76 Kč 19.99 € / 486.76 Kč
     Total 65.97 € 1 606.37 Kč`,
    ["2 × PLA · Bílá · Polymaker, 1000 g, 559.81 Kč", "1 × PLA · Černá · 3DJake, 1000 g, 486.76 Kč"],
  ],
  [
    "the price of one is multiplied, and no amount has decimals",
    `Creality PLA 1.75 mm, 1 kg, černá\n482 Kč x 4
     Fiberlogy Easy PLA 0,85 kg modrá\n344 Kč x 3
     Celkem 2 960 Kč`,
    ["4 × PLA · Černá · Creality, 1000 g, 482 Kč", "3 × PLA · Modrá · Fiberlogy, 850 g, 344 Kč"],
  ],
  [
    "pieces are multiplied by the price of one",
    `Filament ROSA3D PLA Starter 0,8kg Black\n2 × 329,00 Kč
     Filament Devil Design PETG 1kg White\n1 × 389,00 Kč
     Zboží 1 047,00 Kč\nDoručení 59,00 Kč\nCelkem 1 106,00 Kč`,
    ["2 × PLA · Černá · Rosa3D, 800 g, 329 Kč", "1 × PETG · Bílá · Devil Design, 1000 g, 389 Kč"],
  ],
  [
    "a discount in money has its own column, and goods have numbers like amounts",
    `PLA Basic - Black (10101) / Refill / 1 A00-K00-1.75- €19.99 4 -€24.00 21% €55.96
     kg 1000
     PETG HF - White (33100) / Filament G02-W00-1.75- €22.99 2 -€9.20 21% €36.78
     with spool / 1 kg 1000-SPL
     Total €92.74`,
    ["4 × PLA · Černá, 1000 g, 349.75 Kč", "2 × PETG · Bílá, 1000 g, 459.75 Kč"],
  ],
  [
    "a tilted photo has the amounts above their names",
    `Pos. Artikel
     4 14,99 € 59,96 €
     SUNLU PLA+ Filament 1 kg, Schwarz
     2 17,49 € 34,98 €
     eSUN PETG Filament 1 kg, Blau
     1 4,90 € 4,90 €
     Versand DHL Paket
     Gesamtbetrag 99,84 €`,
    ["4 × PLA · Černá · SUNLU, 1000 g, 374.75 Kč", "2 × PETG · Modrá · eSUN, 1000 g, 437.25 Kč"],
  ],
  [
    "somebody has typed the rows behind each other",
    "2x PLA černá 898 Kč, 1x PETG bílá 499 Kč\nCelkem 1 397 Kč",
    ["2 × PLA · Černá, 1000 g, 449 Kč", "1 × PETG · Bílá, 1000 g, 499 Kč"],
  ],
  ["a colour is no metres", "PLA 1 kg 7 ks 444 3 108,00 Kč měděná", ["7 × PLA · Měděná, 1000 g, 444 Kč"]],
])("an invoice is read where %s", (_, text, items) => {
  expect(sold(text)).toEqual(items);
  expect(itemsIn(text).filter(({ isDoubtful }) => isDoubtful)).toEqual([]);
});

test.each([
  [
    "of a credit note",
    "Opravný daňový doklad (dobropis) 269\nPrusament PLA 1 kg 1 ks 698,00 698,00\nCelkem 698,00 Kč",
    [],
  ],
  [
    "beside others",
    "Prusament PLA 1 kg -1 ks 698,00 -698,00\nPrusament PETG 1 kg 1 ks 699,00 699,00 Kč",
    ["1 × PETG · Prusament, 1000 g, 699 Kč"],
  ],
])("goods that went back are named, and don't come in: %s", (_, text, items) => {
  expect(sold(text)).toEqual(items);
  expect(readInvoice(text).returned).toEqual([expect.stringContaining("Prusament PLA 1 kg")]);
});

test("whatever the columns of an invoice are, a spool is read right or marked", () => {
  let seed = 5;
  const below = (limit: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % limit;
  };
  const money = (cents: number) => {
    const whole = String(Math.floor(cents / 100)).replace(/\B(?=(\d{3})+$)/g, " ");
    return `${whole},${String(cents % 100).padStart(2, "0")}`;
  };
  let marked = 0;
  let all = 0;
  for (let round = 0; round < 400; round++) {
    const rate = [0, 19, 21, 23][below(4)] ?? 0;
    const columns = below(5);
    const unit = [" ks", "×", ""][below(3)];
    const rows = Array.from({ length: 1 + below(5) }, (_, i) => {
      const qty = 1 + below(12);
      const price = 18_000 + below(120_000);
      const discount = below(2) * 100 * below(60);
      const sum = qty * (price - discount);
      const tax = Math.round((sum * rate) / 100);
      return { name: i && below(3) === 0 ? "Sada trysek 0,4 mm" : "PETG 1 kg měděná", qty, price, discount, sum, tax };
    });
    const isNet = columns < 3;
    const text = rows.map(({ name, qty, price, discount, sum, tax }, i) => {
      const sums = [[sum], [sum, sum + tax], [sum, tax, sum + tax], [sum], [sum]][columns]!.map(money);
      const prices = columns === 4 ? [] : [money(price), ...(discount ? [`-${money(discount)}`] : [])];
      return `${i + 1}. ${name} ${qty}${unit} ${[...prices, ...sums].join(" ")}`;
    });
    const total = rows.reduce((all, { sum, tax }) => all + sum + (isNet ? tax : 0), 0);
    const tax = rows.reduce((all, row) => all + row.tax, 0);
    const summary = isNet ? [`Celkem bez DPH ${money(total - tax)}`, `DPH ${rate} % ${money(tax)}`] : [];
    const invoice = readInvoice([...text, ...summary, `Celkem k úhradě ${money(total)} Kč`].join("\n"));
    const spools = rows.filter(({ name }) => name.startsWith("PETG"));
    for (const [i, { qty, sum, tax }] of spools.entries()) {
      const item = invoice.items[i];
      const paid = (sum + (isNet ? tax : 0)) / qty / 100;
      const isRight = item?.qty === qty && Math.abs(item.price - paid) < 0.02;
      const isMarked = item?.isDoubtful || invoice.difference !== undefined;
      expect(isRight || isMarked, `${text.join("\n")}\n${JSON.stringify(item)}`).toBe(true);
      all++;
      if (!isRight) marked++;
    }
  }
  expect(marked / all).toBeLessThan(0.01);
});

test.each([
  "Zakázkový 3D tisk, PLA, 150 g 10 ks 89,00 890,00",
  "Sada trysek pro PETG 0,4 mm 1 ks 299 Kč",
  "Dry box na PLA filament 749 Kč",
  "Vakuové sáčky na filament PLA 10 ks 249 Kč",
  "Hotendový blok Creality na ABS 549 Kč",
  "Anycubic resin ABS-like 1 kg 649 Kč",
  "Spulenhalter für PLA Filament 19,99 €",
  "Filament dryer for PLA 59 €",
])("no spool: %s", (line) => {
  expect(sold(line)).toEqual([]);
});

test.each([
  "3D printer filament PLA 1 kg",
  "Struna pro 3D tiskárny PETG s držákem",
  "Filament PLA Total Black 1 kg, doprava zdarma",
  "PLA Základní 1 kg (sleva 10 %)",
  "PETG 1 kg, vacuum bag, náhradní náplň",
])("a spool, whatever else its name says: %s", (name) => {
  const text = `Storno objednávky je možné do 24 h.\n${name} 499 Kč\nDoprava 99 Kč\nCelkem 598 Kč`;
  expect(itemsIn(text)).toMatchObject([{ qty: 1, price: 499 }]);
});

test("rows that don't come to the total say so, and goods that nobody knows are named", () => {
  const rows = ["Prusament PLA bílá 1 kg 2 ks 699,00 1 398,00", "Extrudr PLANX2 Grün 1 kg 1 ks 499,00 499,00"];
  const others = ["PLA Galaxy Box 1 kg 1 ks 499,00 499,00", "PLA granulát 1 kg 1 ks 499,00 499,00"];
  expect(readInvoice([...rows, ...others, "Celkem 2 895,00 Kč"].join("\n")).leftOut).toEqual([rows[1], others[0]]);
  expect(readInvoice([...rows, "Celkem 1 897,00 Kč"].join("\n")).difference).toBeUndefined();
  expect(readInvoice([...rows, "Celkem 2 897,00 Kč"].join("\n")).difference).toEqual({
    sum: 1897,
    total: 2897,
    currency: "CZK",
  });
});

test.each([
  ["beside each amount", "", "18,90 Euro", "37,80 Euro"],
  ["in a heading", "Währung: Euro", "18,90", "37,80"],
  ["in a sentence", "Prices in euros", "18.90", "37.80"],
  ["in Slovak", "Ceny sú uvedené v eurách", "18,90", "37,80"],
  ["before a rate of exchange", "Měna dokladu: EUR, kurz 24,350 Kč", "18,90", "37,80"],
  ["with a rate of exchange and the tax in crowns", "Měna: EUR", "18,90", "37,80\nKurz 24,35 Kč\nDPH 159,74 Kč"],
])("euros are no crowns where the invoice names them %s", (_, heading, price, sum) => {
  const [row] = itemsIn(`Rechnung 10455\n${heading}\nSUNLU PLA 1 kg Schwarz 2 Stück ${price} ${sum}`);
  expect(row).toMatchObject({ qty: 2, price: 472.5 });
  expect(row?.isDoubtful).toBeUndefined();
});

test("an invoice without a currency is read in the one that filament is paid in, and marked", () => {
  const read = (price: string) => readInvoice(`SUNLU PLA 1 kg 1 ks ${price}\nCelkem ${price}`);
  expect(read("18,90")).toMatchObject({ paidIn: { sign: "€", isSure: false }, items: [{ price: 472.5 }] });
  expect(read("449,00")).toMatchObject({ paidIn: { sign: "Kč" }, items: [{ price: 449, isDoubtful: true }] });
  // The paper says crowns, but nobody sells a kilogram for so little.
  expect(read("69,90 Kč")).toMatchObject({ items: [{ price: 69.9, isDoubtful: true }] });
});

test("the number of an invoice is no total", () => {
  const text = "Rechnung 67183\nJAYO PLA Set 5 × 1 kg · 79,95 €\nVersand 4,90 €";
  expect(readInvoice(text).difference).toBeUndefined();
  expect(itemsIn(text)).toMatchObject([{ qty: 5, price: 399.75 }]);
});

test("amounts in a currency that the app doesn't know are marked", () => {
  const order = "Prusament PLA 1 kg 2 £24.99 £49.98\nTotal £49.98";
  expect(itemsIn(order)).toMatchObject([{ isDoubtful: true }]);
  expect(itemsIn(`${order}\nCharged 1 450,00 Kč`)).toMatchObject([{ isDoubtful: true }]);
});

test("a row whose amounts don't fit together, or lie on other lines, is marked", () => {
  const isDoubtful = (...lines: string[]) => itemsIn(lines.join("\n"))[0]?.isDoubtful ?? false;
  expect(isDoubtful("Prusament PETG 2 ks 536,36 149,00 1 200,00")).toBe(true);
  expect(isDoubtful("Prusament PETG 2 ks")).toBe(true);
  expect(isDoubtful("Prusament PETG 2 ks 536,36 21 % 1 298,00 Kč")).toBe(false);
  expect(isDoubtful("Prusament PLA 1 ks 577,69 21 % 121,31 699,00 Kč")).toBe(false);
  // One digit was misread, which the total can't tell.
  expect(isDoubtful("Prusament PETG 10 ks 42,00 4 200,00", "Celkem 4 200,00 Kč")).toBe(true);
  expect(isDoubtful("Prusament PETG 9 ks 349 Kč 1 396 Kč", "Celkem 1 396 Kč")).toBe(true);
  // A narrow table, with its cells in the middle and at the top.
  expect(isDoubtful("Prusament 1", "PETG Jet 2 ks 536,36 21 %", "298,00", "Black 1 kg")).toBe(true);
  expect(isDoubtful("Prusament 2 ks 536,36 21 1", "PETG Jet % 298,00", "Black 1 kg")).toBe(true);
  expect(isDoubtful("Prusament PETG 2 ks 649 Kč", "Samolepky 1 ks 99 Kč", "Celkem 1 397 Kč")).toBe(false);
});

test("a spool from a clearance is marked only where nothing confirms its price", () => {
  const isDoubtful = (...lines: string[]) => itemsIn(lines.join("\n"))[0]?.isDoubtful ?? false;
  expect(isDoubtful("Prusament PLA 1 kg 3 ks 69,00 207,00 Kč")).toBe(false);
  expect(isDoubtful("PLA 1 kg výprodej 1 ks 69 Kč", "Doprava 99 Kč", "Celkem 168 Kč")).toBe(false);
  expect(isDoubtful("PLA 1 kg výprodej 1 ks 69 Kč", "Doprava 99 Kč")).toBe(true);
});

test("surface and colour are told apart", () => {
  expect(itemsIn("PLA Metallic Blue\nPolyTerra PLA červená\nPLA 449 Kč")).toMatchObject([
    { color: "Modrá", finish: "silk", hex: "#3b82f6", printTemp: "195–220 °C" },
    { color: "Červená", finish: "mat", brand: "Polymaker" },
    { color: "", finish: "lesk", hex: "#2dd4bf" },
  ]);
});

test.each([
  ["; filament used [g] = 12.34\n; estimated printing time (normal mode) = 1h 23m 45s", { grams: 12.3, hours: 1.4 }],
  ["; generated on 2026-01-12 at 10:15:30\n; estimated printing time (normal mode) = 45m 12s", { hours: 0.8 }],
  ["; total filament weight [g] : 82.16\n; estimated printing time: 1h5m", { grams: 82.2, hours: 1.1 }],
  [";TIME:5405", { hours: 1.5 }],
  [";TIME:900", { hours: 0.3 }],
  ["2 hod 30 min", { hours: 2.5 }],
  ["2h30m, 1,25 kg", { hours: 2.5, grams: 1250 }],
  ["1d 2h, 1.250,5 g", { hours: 26, grams: 1250.5 }],
  ["9:41\nHáček\n2,5 h", { hours: 2.5, job: "Háček" }],
  ["12:75, 95 min", { hours: 1.6 }],
  ["Print cancelled: error", { status: "cancel" }],
  ["Tisk selhal na tiskárně Kobra", { status: "fail", brand: "Anycubic", job: "" }],
  ["Tisk hotov: Kryt_horni.gcode", { job: "Kryt horni", status: "ok" }],
  ["14:32\nDržák na zeď\n100 %", { job: "Držák na zeď", hours: 14.5 }],
  [undefined, { job: "", grams: 0, hours: 0, status: "ok", brand: "" }],
])("the end of a print: %s", (text, summary) => {
  expect(parsePrintSummaryText(text as string)).toMatchObject(summary);
});

test("a sliced file is called by its own name, not by a model in it", () => {
  expect(parsePrintSummaryText("; printing object Zadek.stl id:0", "Kryt_zadni.gcode").job).toBe("Kryt zadni");
});

test.each([
  [
    "eSUN PLA+ Black\n1.75mm 1kg 190-220°C",
    { label: "PLA · Černá · eSUN", net: 1000, printTemp: "190–220 °C", qty: 1 },
  ],
  ["Prusament PETG Nozzle 180-280 °C", { printTemp: "230–255 °C" }],
  ["Prusament 1 kg", { material: "PLA", printTemp: "200–240 °C", price: 499 }],
  ["Prusament", undefined],
  ["", undefined],
])("the label of a spool: %s", (text, label) => {
  const read = parseSpoolLabelText(text);
  if (label) expect(read).toMatchObject(label);
  else expect(read).toBeUndefined();
});

test("a spool without a price costs what is usual in the workshop's currency", () => {
  expect(parseSpoolLabelText("Prusament 1 kg", "EUR")?.price).toBe(19.96);
  expect(itemsIn("Prusament PETG 1 kg\nPrusament PLA 1 kg", "EUR").map(({ price }) => price)).toEqual([19.96, 19.96]);
});

test.each([
  ["Prusament PETG Galaxy Black 1 kg", "spool-label"],
  ["Prusament PETG Galaxy Black 1 kg 699 Kč", "invoice"],
  ["Prusament PETG černá\nPrusament PLA bílá", "invoice"],
  ["SUNLU PLA 1.75 mm Schwarz\nEUR 16,99", "invoice"],
  ["Dobropis 269\nPrusament PETG 1,75 mm 1 kg 1 ks 649,00 Kč", "invoice"],
  ["Faktura 269, 14:32\nAnycubic Resin 1 kg 649,00 Kč", "invoice"],
  ["Tisk dokončen · 2 hod 30 min · 45 g", "print-result"],
  ["Dobrý den, děkujeme za zprávu.", "unknown"],
  ["", "unknown"],
])("what a text is: %s", (text, kind) => {
  expect(classifyIncomingText(text).kind).toBe(kind);
});
