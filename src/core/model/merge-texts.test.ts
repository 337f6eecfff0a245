import { readdirSync, readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { entriesOf } from "../../../tools/dictionaries.ts";
import { createLookup } from "../platform/i18n-lookup.ts";
import { sampleBody } from "./body-samples.ts";
import { CAD_ENGINE } from "./cad-schema.ts";
import { notesOf, recordText } from "./merge-texts.ts";
import { joinByKind, namedRecord } from "./record-joins.ts";
import type { ProjectParameter } from "./types.ts";

const at = (day: number) => new Date(Date.UTC(2030, 0, day)).toISOString();
const order = { id: 1, job: { job: "Držák" }, status: "draft", currency: "EUR" };
const CARD = { currency: "CZK", logo: "data:0" };

/** An exact part with the two parameters from which both of its sizes come. */
function plate(a: number, b: number) {
  const parameters: ProjectParameter[] = [
    { name: "a", value: a },
    { name: "b", value: b },
  ];
  const root = { kind: "primitive", type: "box", size: [a, b, 1] } as const;
  const cad = { version: 1, engine: CAD_ENGINE, root } as const;
  const bindings = { "0|size.0": "a*1", "0|size.1": "b" };
  const part = sampleBody({ name: "Víko", type: "cad", cad, bindings });
  return { name: "Krabička", document: { bodies: [part], photoDraft: null, parameters } };
}

test.each<[string, string, object, object, object, string[]]>([
  [
    "an amount in the order's own currency",
    "s:quotes:1",
    { ...order, documents: [{ number: "ZF-1", deposit: 10_000 }] },
    { ...order, documents: [{ number: "ZF-1", deposit: 49_900 }] },
    { ...order, documents: [{ number: "ZF-1", deposit: 69_860 }] },
    ["Nabídka „Držák“, doklad „ZF-1“, záloha: platí 499,00 €, na druhém místě bylo 698,60 €."],
  ],
  [
    "a state by its name, not by its moment",
    "s:quotes:1",
    order,
    { ...order, status: "sent", statusAt: at(2) },
    { ...order, status: "paid", statusAt: at(3) },
    ["Nabídka „Držák“, stav: platí „Zaplaceno“, na druhém místě bylo „Odesláno“."],
  ],
  [
    "the same state on both sides is no dispute",
    "s:quotes:1",
    order,
    { ...order, status: "paid", statusAt: at(2) },
    { ...order, status: "paid", statusAt: at(3) },
    [],
  ],
  [
    "nor is a service that was noted on both",
    "s:printers:1",
    { id: 1, lastServiceAt: null, lastServiceHours: 0 },
    { id: 1, lastServiceAt: at(2), lastServiceHours: 12 },
    { id: 1, lastServiceAt: at(3), lastServiceHours: 15 },
    [],
  ],
  [
    "of a picture nobody can read which one stands",
    "x:profile",
    CARD,
    { ...CARD, logo: "data:1", labor: 250 },
    { ...CARD, logo: "data:2", labor: 300 },
    [
      "Karta dílny, logo: změna na dvou místech a zůstala jen jedna. Zkontroluj ji.",
      "Karta dílny, práce: platí 250,00 Kč, na druhém místě bylo 300,00 Kč.",
    ],
  ],
  [
    "a part of which each side has changed another parameter fits neither",
    "p:a",
    plate(1, 1),
    plate(2, 1),
    plate(1, 2),
    [
      "Projekt „Krabička“, díl „Víko“: model se změnil na dvou místech. Ten druhý najdeš v Uložených verzích.",
      "Projekt „Krabička“, díl „Víko“: díl je spočítaný s jinými parametry, než které teď platí. Otevři Parametry a dej Uložit a přepočítat.",
    ],
  ],
  ["a part fits the one parameter that was changed", "p:a", plate(1, 1), plate(2, 1), plate(1, 1), []],
])("%s", (_, key, common, later, earlier, texts) => {
  const { value, disputes } = joinByKind(key, { common, later, earlier });
  const notes = notesOf(namedRecord(key, value, CARD), disputes);
  expect(notes.map(({ text }) => text.replaceAll("\u00a0", " "))).toEqual(texts);
});

test("in English a note calls a spool what the stock calls it", () => {
  const english = entriesOf("i18n-en.json").map((entry) => [entry.czech, entry.english]);
  const spool = recordText({ key: "s:spools:1", title: "PETG · Červená · Acme" });
  expect(createLookup(Object.fromEntries(english), {})(spool, false)).toBe("Spool “PETG · Red · Acme”");
});

/** The forms in which people write what their devices share, and what a control is called in the record. */
const FORMS: Readonly<Record<string, string>> = {
  "profile-form": "x:profile",
  "quote-design-form": "x:quoteDesign",
  "wizard-rates": "x:profile",
  "printer-form": "s:printers:1",
  "add-spool-form": "s:spools:1",
  "spool-detail-form": "s:spools:1",
  "log-form": "s:prints:1",
};
const MEMBERS: Readonly<Record<string, string>> = { price: "priceCents", spool: "spoolId", printer: "printerId" };

test("a field is called as one of its forms calls it", () => {
  const files = readdirSync("src", { recursive: true, encoding: "utf8" }).filter((file) => file.endsWith(".html"));
  const pages = files.map((file) => readFileSync(`src/${file}`, "utf8"));
  const labels = new Map<string, string>();
  for (const [form, key] of Object.entries(FORMS)) {
    const [, markup = ""] = pages.map((page) => page.split(`id="${form}"`)).find(({ length }) => length > 1) ?? [];
    const [fields = ""] = markup.split(/<\/form>|<\/details>/);
    // Two sides can't both turn a tick round and disagree.
    const found = [...fields.matchAll(/<label class="field[^>]*>\s*([^<]+?)\s*<\w+\s[^>]*?name="(\w+)"/g)];
    expect(found.length, form).toBeGreaterThan(5);
    for (const [, label = "", name = ""] of found) {
      const field = `${key} ${MEMBERS[name] ?? name}`;
      labels.set(field, `${labels.get(field) ?? ""} ${label.toLowerCase()}`);
    }
  }
  for (const [field, label] of labels) {
    const [key = "", name = ""] = field.split(" ");
    const [note] = notesOf({ key, title: "", currency: "CZK" }, [{ why: "both", path: [name] }]);
    const [, called = ""] = /, ([^,]+): změna na dvou místech/.exec(note?.text ?? "") ?? [];
    expect(label, field).toContain(called.toLowerCase());
    expect(called, field).not.toBe("");
  }
});
