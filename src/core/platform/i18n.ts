/**
 * Shows the page in English. Every text is written in Czech; an entry `"Smazat": "Delete"` in any dictionary under
 * `src/`, best `editor/editor.en.json` beside the feature that shows it, translates it (`*.wiki-en.json` only inside the
 * wiki). `{}` stands for a value put into the text, `{t}` for a part that is translated by itself; `npm test` names what is missing.
 */
import { select } from "./elements.ts";
import { createLookup, type Lookup, type TranslationDictionary } from "./i18n-lookup.ts";
import { readSetting, writeSetting } from "./key-value.ts";
import { raise } from "./page-events.ts";

export type Language = "cs" | "en";

declare module "./page-events.ts" {
  interface PageEvents {
    /** The language changes; raised before any text does. */
    "trelmo:lang": Language;
  }
}

const ATTRIBUTES = ["title", "placeholder", "aria-label", "label"];
/** Texts of the user, and texts that nobody reads. */
const SKIPPED = '[translate="no"], script, style, [contenteditable]:not([contenteditable="false"])';
const WIKI_ZONE = '[data-screen="wiki"], #trelmo-quick-tour';

interface Translated {
  czech: string;
  english: string;
}

let language: Language = "cs";
let lookup: Lookup | undefined;
let loading: Promise<Lookup> | undefined;
/** What was written over which Czech value, by attribute name or "" for a text. What the app has changed since is new Czech. */
const translated = new WeakMap<Node, Map<string, Translated>>();

export function currentLang(): Language {
  const stored = readSetting("trelmo-lang");
  if (stored) return stored === "en" ? "en" : "cs";
  return /^(cs|sk|$)/i.test(navigator.language ?? "") ? "cs" : "en";
}

export async function setupI18n(): Promise<void> {
  language = currentLang();
  if (language === "en") announce();
  const choice = select("setting-language");
  choice.value = language;
  choice.addEventListener("change", () => void setLang(choice.value === "en" ? "en" : "cs"));
  if (language === "en") await translatePage();
  followChanges();
}

export async function setLang(next: Language): Promise<void> {
  writeSetting("trelmo-lang", next);
  language = next;
  announce();
  if (next === "en") await translatePage();
  else visit(document.body, restore);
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

function announce(): void {
  document.documentElement.lang = language;
  raise("trelmo:lang", language);
}

async function translatePage(): Promise<void> {
  loading ??= loadDictionaries();
  lookup = await loading;
  // The user may have gone back to Czech while the dictionaries were on their way.
  if (language === "en") visit(document.body, translate);
}

async function loadDictionaries(): Promise<Lookup> {
  const [general, wiki] = await Promise.all([dictionary("i18n-en.json"), dictionary("i18n-wiki-en.json")]);
  return createLookup(general, wiki);
}

async function dictionary(file: string): Promise<TranslationDictionary> {
  try {
    const answer = await fetch(new URL(file, document.baseURI));
    return answer.ok ? ((await answer.json()) as TranslationDictionary) : {};
  } catch {
    return {};
  }
}

/**
 * Keeps the page in its language while the app changes it, one pass a frame. Czech needs that too: an element that left
 * the page in English may come back.
 */
function followChanges(): void {
  const pending = new Set<Node>();
  const observer = new MutationObserver((changes) => {
    if (!lookup) return;
    if (pending.size === 0) requestAnimationFrame(handlePending);
    for (const { type, target, addedNodes } of changes) {
      if (type === "childList") for (const node of addedNodes) pending.add(node);
      else pending.add(target);
    }
  });
  function handlePending(): void {
    const nodes = [...pending];
    pending.clear();
    for (const node of nodes) visit(node, language === "en" ? translate : restore);
  }
  observer.observe(document.body, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ATTRIBUTES,
  });
}

type Act = (node: Node, attribute: string, inWiki: boolean) => void;

/** Calls `act` for every translatable text and attribute of a part of the page. */
function visit(root: Node, act: Act): void {
  const parent = root instanceof Element ? root : root.parentElement;
  if (!parent || parent.closest(SKIPPED)) return;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) =>
    node instanceof Element && node.matches(SKIPPED) ? NodeFilter.FILTER_REJECT : NodeFilter.FILTER_ACCEPT,
  );
  for (let node: Node | null = root; node; node = walker.nextNode()) {
    if (node instanceof Element) {
      for (const name of ATTRIBUTES) if (node.hasAttribute(name)) act(node, name, node.closest(WIKI_ZONE) !== null);
    } else if (node.parentElement && !(node.parentElement instanceof HTMLTextAreaElement)) {
      act(node, "", node.parentElement.closest(WIKI_ZONE) !== null);
    }
  }
}

const translate: Act = (node, attribute, inWiki) => {
  const current = read(node, attribute);
  const known = translated.get(node);
  if (known?.get(attribute)?.english === current) return;
  const text = current.trim();
  const found = text && lookup?.(text, inWiki);
  if (!found || found === text) return;
  const english = attribute ? found : current.replace(text, () => found);
  if (known) known.set(attribute, { czech: current, english });
  else translated.set(node, new Map([[attribute, { czech: current, english }]]));
  write(node, attribute, english);
};

const restore: Act = (node, attribute) => {
  const known = translated.get(node)?.get(attribute);
  if (!known) return;
  translated.get(node)?.delete(attribute);
  if (read(node, attribute) === known.english) write(node, attribute, known.czech);
};

function read(node: Node, attribute: string): string {
  return (node instanceof Element ? node.getAttribute(attribute) : node.nodeValue) ?? "";
}

function write(node: Node, attribute: string, value: string): void {
  if (node instanceof Element) node.setAttribute(attribute, value);
  else node.nodeValue = value;
}
