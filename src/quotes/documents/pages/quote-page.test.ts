import { createHash } from "node:crypto";
import { expect, onTestFinished, test, vi } from "vitest";
import { computeQuote } from "../../pricing.ts";
import { buildDefaultDoc } from "../../studio/pages/default-documents.ts";
import { cleanQuoteDesign, type QuoteDesign } from "../quote-design.ts";
import type { ShownQuote } from "../shown-quote.ts";
import { PRINT_SCRIPT, PRINT_SCRIPT_HASH } from "./paper.ts";
import { type QuotePageOptions, renderBrandedQuoteHtml } from "./quote-page.ts";

const quote: ShownQuote = {
  currency: "CZK",
  status: "draft",
  createdAt: "2026-03-01T12:00:00",
  spool: { id: 1, label: "PETG černá", colorHex: "#22262e" },
  job: { job: "Držák kamery (ukázka)", client: "Jana Malá", qty: 3, hours: 2, discount: 5 },
  cost: { used: 84, material: 4200, energy: 1200, wear: 0, labor: 5000, markup: 2520, discount: 646, total: 12274 },
};

function page(design: Partial<QuoteDesign> = {}, changed = {}, options: Partial<QuotePageOptions> = {}): string {
  const look = cleanQuoteDesign(design);
  return renderBrandedQuoteHtml({ ...quote, ...changed }, { design: look, ...options });
}

/** The cells of the price table, as somebody reads them. */
const prices = (html: string) =>
  Array.from(html.matchAll(/<tr><td>(.*?)<\/td><td class="money">(.*?)<\/td>/g), ([, name, value]) =>
    `${name}: ${value}`.replace(/\s/g, " "),
  );

test("the price is broken down, or given as a whole and for one piece", () => {
  expect(prices(page())).toEqual([
    "Materiál (filament): 42,00 Kč",
    "Elektřina: 12,00 Kč",
    "Příprava a práce: 50,00 Kč",
    "Přirážka: 25,20 Kč",
    "Sleva (5 %): −6,46 Kč",
    "Celkem za zakázku: 122,74 Kč",
  ]);
  // 122.74 / 3 = 40.9133…
  expect(prices(page({ showBreakdown: false }))).toEqual([
    "Držák kamery (ukázka) (3 ks): 122,74 Kč",
    "Cena za 1 kus: 40,91 Kč",
    "Zahrnutá sleva (5 %): −6,46 Kč",
    "Celkem za zakázku: 122,74 Kč",
  ]);
});

test.each([
  ["computed", 0],
  ["least", 900],
])("the lines of a %s price add up to what the customer pays", (_, minPrice) => {
  const priced = computeQuote({
    parts: [{ name: "Díl", grams: 50, hours: 2, material: "PETG" }],
    extras: [{ name: "Magnet", priceCents: 350, perPiece: 4 }],
    qty: 3,
    printer: { watts: 120, wearPerHour: 3 },
    rates: { labor: 100, discount: 10, shipping: 99, vatRate: 21, minPrice },
  });
  const cost = { ...priced, used: priced.grams, vatRate: priced.rates.vatRate };
  const rows = prices(page({}, { cost }));
  const hundredths = rows.map((row) =>
    Number(
      row
        .replace(/^.*: /, "")
        .replace("−", "-")
        .replace(/[^\d-]/g, ""),
    ),
  );
  expect(hundredths.pop()).toBe(priced.total);
  expect(hundredths.reduce((sum, each) => sum + each)).toBe(priced.total);
  expect(rows.join()).toMatch(/Další položky: 42,00 Kč.*Doprava a balné: 99,00 Kč.*DPH \(21 %\)/);
});

test("a quote says until when it holds, and carries a code to pay with when there is an account", () => {
  expect(page()).toContain("Vystaveno: 1. 3. 2026</span><span>Platnost do: 15. 3. 2026");
  const iban = "CZ65 0800 0000 1920 0014 5399";
  expect(page({ showQrPayment: true, iban })).toMatch(/<svg.*QR Platba<\/b>.*CZ65 0800.*Částka: 122,74/s);
  expect(page({ showQrPayment: true, iban: "CZ65 0800" })).not.toContain("QR Platba");
  expect(page({ iban })).not.toContain("QR Platba");
  expect(page({ showQrPayment: true, iban }, { status: "paid" })).not.toContain("QR Platba");
  // A deposit that was asked for is taken off once somebody has said that it came.
  const request = { number: "ZF-2026-001", deposit: 2274 };
  const left = ({ paid }: { paid?: number }) =>
    page({ showQrPayment: true, iban }, { status: "done", documents: [{ ...request, paid }] });
  expect(left({})).toMatch(/Částka: 122,74/);
  expect(left({ paid: 2274 })).toMatch(/Zbývá uhradit.*Částka: 100,00/s);
  const overpaid = left({ paid: 15_000 });
  expect(overpaid).toMatch(/Přeplatek<.*27,26/);
  expect(overpaid).not.toContain("QR Platba");
  const credited = [
    { ...request, paid: 2274 },
    { number: "FA-2026-001", credit: 0 },
    { number: "FA-2026-002", credit: 6000 },
  ];
  const card = (status: "done" | "paid", documents = credited) =>
    page({ showQrPayment: true, iban }, { status, documents });
  expect(card("done")).toMatch(/Celkem za zakázku<.*62,74.*Uhrazeno<.*22,74.*Zbývá uhradit<.*40,00.*Částka: 40,00/s);
  expect(page({ showBreakdown: true }, { documents: credited })).toMatch(/Dobropis<\/td><td class="money">−\d/);
  expect(card("paid")).toMatch(/Uhrazeno<.*62,74.*Zbývá uhradit<\/td><td class="money">0,00/s);
  expect(card("paid")).not.toContain("QR Platba");
  const anew = card("done", [...credited, { number: "FA-2026-003", credit: 0 }]);
  expect(anew).toMatch(/Zbývá uhradit<.*100,00/);
  // What was promised in the quote itself counts more than the usual time.
  expect(page({ validDays: 7 }, { validDays: 30 })).toContain("Platnost do: 31. 3. 2026");
});

test.each([
  ["late in the evening before the clocks go forward", "2026-03-20T22:30:00Z", "3. 4. 2026"],
  ["after midnight before they go back", "2026-10-19T22:30:00Z", "3. 11. 2026"],
])("fourteen days are as many on the calendar %s", (_, now, due) => {
  vi.stubEnv("TZ", "Europe/Prague");
  vi.useFakeTimers({ now: Date.parse(now), toFake: ["Date"] });
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllEnvs();
  });
  expect(buildDefaultDoc("invoice").dueDate).toBe(due);
  expect(page({ validDays: 14 }, { createdAt: now })).toContain(`Platnost do: ${due}`);
});

test("the card of a finished order thanks, and says where the model is", () => {
  const design = { zipThankYou: "Díky!" };
  expect(page(design)).not.toContain("Díky!");
  const card = page(design, {}, { handover: { isCustomerModel: false } });
  expect(card).toMatch(/Karta dokončené zakázky.*zůstává v archivu dílny.*Díky!/s);
});

test("nothing from outside becomes a part of the page, and only its own script may run", () => {
  const evil = `"><script>alert('x')</script><img src=x onerror=alert(1)>`;
  const html = page(
    { footerNote: evil },
    {
      job: { ...quote.job, job: evil, client: evil },
      spool: { id: 1, label: evil, colorHex: `red;position:fixed${evil}` },
      meta: { shopName: evil, contact: evil, note: evil, printerName: evil, logo: `data:image/png,${evil}` },
    },
  );
  expect(html.match(/<script/g)).toHaveLength(1);
  expect(html.match(/<img/g)).toHaveLength(1);
  expect(html).not.toContain(";position");
  expect(page({}, { meta: { logo: "https://example.com/logo.png" } })).not.toContain("<header");
  expect(PRINT_SCRIPT_HASH).toBe(`sha256-${createHash("sha256").update(PRINT_SCRIPT).digest("base64")}`);
});
