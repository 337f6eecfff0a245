/** Finds the English form of one displayed Czech text. */

/** From the exact Czech text to its English form; `{}` and `{t}` in a key are described at `i18n.ts`. */
export type TranslationDictionary = Readonly<Record<string, string>>;

/** The answer is undefined for a text without a translation. */
export type Lookup = (text: string, inWiki: boolean) => string | undefined;

/** Texts with numbers that are built in many places. `{#}` stands for digits. */
const NUMBER_PATTERNS: TranslationDictionary = {
  "Odhad: {} při vrstvě {} a {} výplně.": "Estimate: {} at {} layer and {} infill.",
  "Převisy: {} povrchu visí ve vzduchu – zapni ve sliceru podpěry, nebo díl otoč.":
    "Overhangs: {} of the surface hangs in the air – turn on supports in the slicer or rotate the part.",
  "Malé převisy ({} povrchu) – obvykle bez podpěr.":
    "Small overhangs ({} of the surface) – usually no supports needed.",
  "{#} těles · {} trojúhelníků": "{#} bodies · {} triangles",
};

/** The wiki puts these before a text of its own. */
const WIKI_PREFIXES = ["💡 Tip: ", "→ "];

export function createLookup(general: TranslationDictionary, wiki: TranslationDictionary): Lookup {
  // Maps, because the texts come from the page: a project may be called "constructor".
  const generalEntries = new Map(Object.entries(general));
  const wikiEntries = new Map(Object.entries(wiki));
  const numbers = Object.entries(NUMBER_PATTERNS).map(pattern);
  // The more a pattern says itself, the surer it is.
  const templates = [...generalEntries]
    .filter(([czech]) => /\{t?\}/.test(czech))
    .map(pattern)
    .sort((a, b) => b.literal - a.literal);

  const entry = (text: string, inWiki: boolean) =>
    (inWiki && wikiEntries.get(text)) || generalEntries.get(text) || undefined;

  function prefixed(text: string): string | undefined {
    const prefix = WIKI_PREFIXES.find((start) => text.startsWith(start) && text.length > start.length);
    const rest = prefix && entry(text.slice(prefix.length), true);
    return rest && prefix + rest;
  }

  function fromPatterns(text: string, inWiki: boolean, patterns: readonly Pattern[]): string | undefined {
    for (const { start, end, whole, english } of patterns) {
      if (!text.startsWith(start) || !text.endsWith(end)) continue;
      const values = whole.exec(text)?.slice(1);
      if (!values) continue;
      return english.replace(/\{[t#]?\}/g, (place) => {
        const value = values.shift() ?? "";
        return place === "{t}" ? translatedPart(value, inWiki) : value;
      });
    }
    return undefined;
  }

  function translatedPart(value: string, inWiki: boolean): string {
    const text = value.trim();
    return value.replace(text, () => lookup(text, inWiki) ?? text);
  }

  const lookup: Lookup = (text, inWiki) =>
    entry(text, inWiki) ||
    (inWiki && prefixed(text)) ||
    fromPatterns(text, inWiki, numbers) ||
    fromPatterns(text, inWiki, templates) ||
    undefined;
  return lookup;
}

interface Pattern {
  /** The text before the first and after the last value: a quick test that spares most regular expressions. */
  start: string;
  end: string;
  whole: RegExp;
  english: string;
  literal: number;
}

const VALUES = { "{}": "(.+)", "{t}": "(.*)", "{#}": "(\\d+)" };

function pattern([czech, english]: [string, string]): Pattern {
  const pieces = czech.split(/(\{[t#]?\})/);
  const source = pieces.map((piece) =>
    Object.hasOwn(VALUES, piece) ? VALUES[piece as keyof typeof VALUES] : piece.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"),
  );
  return {
    start: pieces[0] ?? "",
    end: pieces.at(-1) ?? "",
    whole: new RegExp(`^${source.join("")}$`),
    english,
    literal: pieces.filter((piece) => !Object.hasOwn(VALUES, piece)).join("").length,
  };
}
