import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { textsOfMarkup, textsOfScript, wordsOf } from "./czech-texts.ts";
import { entriesOf } from "./dictionaries.ts";

const root = join(import.meta.dirname, "../src");

/** Files and folders that look for words in texts and show none of their own. */
const ABOUT_TEXTS = [
  "core/model/typed-number.ts",
  "core/platform/i18n-lookup.ts",
  "shells/pc/mouse-words.ts",
  "workshop/inbox/recognition/",
  "cloud/account/password-rules.ts",
];
/** What goes to customers, who read Czech, and to printers. */
const CZECH_PAPER = [
  "quotes/documents/pages/",
  "quotes/studio/pages/",
  "exchange/drawing/drawing-svg.ts",
  "printing/slicer/",
];

const general = entriesOf("i18n-en.json");
const wiki = entriesOf("i18n-wiki-en.json");

test("every Czech text has an English one", () => {
  // `{t}` is a value too, one that is translated itself.
  const known = new Set([...general, ...wiki].map(({ czech }) => czech.replaceAll("{t}", "{}")));
  // A Czech text without a single accent gives itself away by a word that no English one has.
  const english = new Set([...general, ...wiki].flatMap((entry) => wordsOf(entry.english)));
  const czech = new Set(
    [...general, ...wiki].flatMap((entry) => wordsOf(entry.czech)).filter((word) => !english.has(word)),
  );
  const missing = readdirSync(root, { recursive: true, encoding: "utf8" })
    .map((file) => file.replaceAll("\\", "/"))
    .filter((file) => /\.(html|ts)$/.test(file) && !/\.test\.ts$/.test(file))
    .filter((file) => ![...ABOUT_TEXTS, ...CZECH_PAPER].some((place) => file.startsWith(place)))
    .flatMap((file) => {
      const source = readFileSync(join(root, file), "utf8");
      const texts = file.endsWith(".html") ? textsOfMarkup(source) : textsOfScript(source, czech);
      return texts.filter((text) => !known.has(text)).map((text) => `${file}: ${text}`);
    });
  expect(missing, "Add these texts to the .en.json beside the feature").toEqual([]);
});

test("no text has two English forms", () => {
  for (const entries of [general, wiki]) {
    const english = new Map(entries.map((entry) => [entry.czech, entry.english]));
    expect(entries.filter((entry) => english.get(entry.czech) !== entry.english)).toEqual([]);
  }
});

test("a tab that a text sends people to exists, in both languages", () => {
  const inEnglish = new Map(general.map(({ czech, english }) => [czech, english]));
  const screens = { "Nastavení → ": "core/screens/settings.html", "v Tisk → ": "workshop/stock.html" };
  for (const [way, screen] of Object.entries(screens)) {
    const markup = readFileSync(join(root, screen), "utf8");
    const tabs = [...markup.matchAll(/role="tab"[^>]*>([^<]+)</g)].map(([, name = ""]) => name);
    const lost = [...general, ...wiki].filter(({ czech, english }) =>
      czech
        .split(way)
        .slice(1)
        .some((rest) => !tabs.some((tab) => rest.startsWith(tab) && english.includes(`→ ${inEnglish.get(tab)}`))),
    );
    expect(lost).toEqual([]);
  }
});
