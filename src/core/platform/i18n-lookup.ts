/** Finds the English form of one displayed Czech text. */

/** From the exact Czech text to its English form; `{}` and `{t}` in a key are described at `i18n.ts`. */
export type TranslationDictionary = Readonly<Record<string, string>>;

/** Returns undefined for a text without a translation. */
export type Lookup = (text: string, inWiki: boolean) => string | undefined;

/** The wiki puts these before a text of its own. */
const WIKI_PREFIXES = ["💡 Tip: ", "→ "];

export function createLookup(general: TranslationDictionary, wiki: TranslationDictionary): Lookup {
  // Maps, because the texts come from the page: a project may be called "constructor".
  const generalEntries = new Map(Object.entries(general));
  const wikiEntries = new Map(Object.entries(wiki));
  const patterns = [...generalEntries]
    .filter(([czech]) => /\{t?\}/.test(czech))
    .map(pattern)
    .sort((a, b) => b.literal.length - a.literal.length);

  const entry = (text: string, inWiki: boolean) =>
    (inWiki && wikiEntries.get(text)) || generalEntries.get(text) || undefined;

  function prefixed(text: string): string | undefined {
    const prefix = WIKI_PREFIXES.find((start) => text.startsWith(start) && text.length > start.length);
    const rest = prefix && entry(text.slice(prefix.length), true);
    return rest && prefix + rest;
  }

  function find(text: string, inWiki: boolean): Translation | undefined {
    const whole = entry(text, inWiki) || (inWiki && prefixed(text));
    if (whole) return { english: whole, known: lettersOf(text) };
    return fromPatterns(text, inWiki);
  }

  /** Several may fit, since a value can be anything: the one that leaves the fewest letters in Czech is right. */
  function fromPatterns(text: string, inWiki: boolean): Translation | undefined {
    let best: Translation | undefined;
    for (const pattern of patterns) {
      if (!text.startsWith(pattern.start) || !text.endsWith(pattern.end)) continue;
      const values = pattern.whole.exec(text)?.slice(1);
      const found = values && filledIn(pattern, values, inWiki);
      if (found && found.known > (best?.known ?? -1)) best = found;
    }
    return best;
  }

  function filledIn({ english, literal }: Pattern, values: string[], inWiki: boolean): Translation {
    let known = lettersOf(literal);
    const text = english.replace(/\{t?\}/g, (place) => {
      const value = values.shift() ?? "";
      const part = place === "{t}" ? findSentence(value.trim(), inWiki) : undefined;
      known += part?.known ?? 0;
      return part ? value.replace(value.trim(), () => part.english) : value;
    });
    return { english: text, known };
  }

  /** A sentence within another one has lost its full stop. */
  function findSentence(text: string, inWiki: boolean): Translation | undefined {
    const found = find(text, inWiki);
    const sentence = find(`${text}.`, inWiki);
    if (!sentence?.english.endsWith(".") || (found && found.known >= sentence.known)) return found;
    return { ...sentence, english: sentence.english.slice(0, -1) };
  }

  return (text, inWiki) => find(text, inWiki)?.english;
}

interface Translation {
  english: string;
  /** How many letters of the Czech text were translated. */
  known: number;
}

const lettersOf = (text: string): number => text.match(/\p{L}/gu)?.length ?? 0;

interface Pattern {
  /** The text before the first and after the last value: a quick test that spares most regular expressions. */
  start: string;
  end: string;
  whole: RegExp;
  english: string;
  /** Its own words, without the values. */
  literal: string;
}

const VALUES = { "{}": "(.+)", "{t}": "(.*)" };

function pattern([czech, english]: [string, string]): Pattern {
  const pieces = czech.split(/(\{t?\})/);
  const source = pieces.map((piece) =>
    Object.hasOwn(VALUES, piece) ? VALUES[piece as keyof typeof VALUES] : piece.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"),
  );
  return {
    start: pieces[0] ?? "",
    end: pieces.at(-1) ?? "",
    whole: new RegExp(`^${source.join("")}$`),
    english,
    literal: pieces.filter((piece) => !Object.hasOwn(VALUES, piece)).join(""),
  };
}
