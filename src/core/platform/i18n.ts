/**
 * Shows the page in English. Every text is written in Czech; an entry `"Smazat": "Delete"` in any dictionary under
 * `src/`, best `editor/editor.en.json` beside the feature that shows it, translates it (`*.wiki-en.json` only inside the
 * wiki). `{}` stands for a value put into the text, `{t}` for a part that is translated by itself; `npm test` names what is missing.
 * Of a text with two meanings, one is told apart by its element: `"Další|next": "Next"` translates it where `data-meaning` is "next".
 */
import { hasCatalogueWord } from "../model/filament-catalog.ts";
import { select } from "./elements.ts";
import { createLookup, type Lookup, type TranslationDictionary } from "./i18n-lookup.ts";
import { DEVICE_SETTINGS } from "./kept-by-device.ts";
import { readSetting, writeSetting } from "./key-value.ts";
import { forKeyboard } from "./keys.ts";
import { loadedOnce } from "./loaded-once.ts";
import { raise } from "./page-events.ts";
import { createTextLayer, followPageTexts } from "./page-texts.ts";

export type Language = "cs" | "en";

declare module "./page-events.ts" {
  interface PageEvents {
    /** The language changes; raised before any text does. */
    "trelmo:lang": Language;
  }
}

const WIKI_ZONE = '[data-screen="wiki"], #trelmo-quick-tour';

let language: Language = "cs";
let lookup: Lookup | undefined;
const english = createTextLayer((czech, place) => {
  const text = czech.trim();
  const { meaning } = (place as HTMLElement).dataset;
  const found = (meaning && lookup?.(`${text}|${meaning}`, false)) || lookup?.(text, place.closest(WIKI_ZONE) !== null);
  return czech.replace(text, () => forKeyboard(found || text));
});

export function currentLang(): Language {
  const stored = readSetting(DEVICE_SETTINGS.language);
  if (stored) return stored === "en" ? "en" : "cs";
  return /^(cs|sk|$)/i.test(navigator.language ?? "") ? "cs" : "en";
}

/** The page itself doesn't tell: a browser that translates it writes its own language there. */
export const isInEnglish = (): boolean => language === "en";

export async function setupI18n(): Promise<void> {
  language = currentLang();
  if (language === "en") announce();
  const choice = select("setting-language");
  choice.value = language;
  choice.addEventListener("change", () => void setLang(choice.value === "en" ? "en" : "cs"));
  if (language === "en") await translatePage();
}

async function setLang(next: Language): Promise<void> {
  writeSetting(DEVICE_SETTINGS.language, next);
  language = next;
  announce();
  if (next === "en") await translatePage();
  else english.restore(document.body);
}

/** The English form of a text or of a piece of markup, for searching; empty while Czech is shown. */
export function translateText(text: string): string {
  if (language !== "en" || !lookup || !text) return "";
  const find = lookup;
  return text
    .split(/<[^>]*>/)
    .map((piece) => find(piece.trim(), true) ?? piece)
    .join(" ");
}

/** A text in the chosen language, for what is drawn or leaves the page: notifications, files. */
export const inLanguage = (text: string): string => (language === "en" && lookup?.(text, false)) || text;

/** The same for the name of a colour, a material or a spool, of which somebody may have typed any part. */
export const filamentInLanguage = (name: string): string =>
  name
    .split(" · ")
    .map((part) => (hasCatalogueWord(part) ? inLanguage(part) : part))
    .join(" · ");

function announce(): void {
  document.documentElement.lang = language;
  raise("trelmo:lang", language);
}

async function translatePage(): Promise<void> {
  try {
    await dictionaries();
  } catch {
    // The page can be used in Czech meanwhile.
    setTimeout(() => language === "en" && void translatePage(), RETRY_MS);
    return;
  }
  // The user may have gone back to Czech while the dictionaries were on their way.
  if (language === "en") english.apply(document.body);
}

const RETRY_MS = 5_000;

const dictionaries = loadedOnce(async () => {
  const [general, wiki] = await Promise.all([dictionary("i18n-en.json"), dictionary("i18n-wiki-en.json")]);
  lookup = createLookup(general, wiki);
  // Also after the way back: an element that left the page in English may return.
  followPageTexts((changed) => (language === "en" ? english.apply(changed) : english.restore(changed)));
});

async function dictionary(file: string): Promise<TranslationDictionary> {
  const answer = await fetch(new URL(file, document.baseURI));
  return answer.json();
}
