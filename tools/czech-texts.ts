// Finds the Czech texts that a source file may put on the page.
import { parseAst } from "vite";

const VOID_ELEMENTS = /^(area|br|col|embed|hr|img|input|link|meta|source|track|wbr)$/;
const ENTITIES: Record<string, string> = { "#10": "\n", amp: "&", lt: "<", gt: ">", quot: '"', nbsp: "\u00a0" };

const shown = (text: string) =>
  text
    .replace(/\s*\n\s*/g, " ")
    .trim()
    .replace(/&(#?\w+);/g, (whole, name: string) => ENTITIES[name] ?? whole);

/** Every text and translated attribute of a piece of markup, as far as somebody reads it. */
export function textsOfMarkup(html: string): string[] {
  const texts: string[] = [];
  const kept: boolean[] = [];
  const tokens = html.matchAll(/<!--.*?-->|<!\w[^>]*>|<(\/?)([\w-]+)((?:"[^"]*"|[^>"])*)>|([^<]+)/gs);
  for (const [, closing, name = "", attributes = "", text] of tokens) {
    const translated = kept.at(-1) ?? true;
    if (text) {
      if (translated) texts.push(shown(text));
    } else if (closing) {
      kept.pop();
    } else if (name) {
      const own = translated && !/\stranslate="no"/.test(attributes) && !/^(script|style)$/.test(name);
      for (const [, value = ""] of own
        ? attributes.matchAll(/\s(?:data-title|title|placeholder|aria-label|alt)="([^"]*)"/g)
        : [])
        texts.push(shown(value));
      if (!VOID_ELEMENTS.test(name)) kept.push(own);
    }
  }
  return texts.filter((text) => /\p{L}{2}/u.test(text) && !/^[\d.,]+ \p{L}{1,2}$/u.test(text));
}

/**
 * Every text of a script with a Czech letter or one of these Czech `words`; a value put into it reads `{}`. Of markup it is
 * each piece between tags.
 */
export function textsOfScript(code: string, words: ReadonlySet<string> = new Set()): string[] {
  const texts: string[] = [];
  const visit = (node: unknown): void => {
    if (Array.isArray(node)) for (const item of node) visit(item);
    if (!isNode(node)) return;
    const text = textOf(node);
    if (text !== undefined) texts.push(text.trim());
    for (const child of text === undefined ? Object.values(node) : valuesIn(node)) visit(child);
  };
  visit(parseAst(code, { lang: "ts" }));
  return texts
    .flatMap((text) => (/<\w+[ >]/.test(text) ? textsOfMarkup(text) : text))
    .filter((text) => /[áčďéěíňóřšťúůýž]/i.test(text) || wordsOf(text).some((word) => words.has(word)));
}

/** The words of a text that somebody reads; a name that only the code uses has none. */
export const wordsOf = (text: string): string[] =>
  /^[\w./:{}-]+$/.test(text) && !/^\p{Lu}\p{Ll}+$/u.test(text) ? [] : (text.toLowerCase().match(/\p{L}{4,}/gu) ?? []);

interface Node {
  type: string;
  [key: string]: unknown;
}
const isNode = (value: unknown): value is Node => typeof value === "object" && value !== null && "type" in value;

/** The text that an expression gives, or undefined when it is none. */
function textOf(node: Node): string | undefined {
  if (node.type === "Literal" && typeof node.value === "string") return node.value;
  if (node.type === "TemplateLiteral")
    return (node.quasis as { value: { cooked: string } }[]).map(({ value }) => value.cooked).join("{}");
  if (node.type !== "BinaryExpression" || node.operator !== "+") return undefined;
  const sides = [node.left, node.right].map((side) => textOf(side as Node));
  return sides.every((side) => side === undefined) ? undefined : sides.map((side) => side ?? "{}").join("");
}

/** What is put into a text: it may hold texts of its own. */
function valuesIn(node: Node): unknown[] {
  if (node.type === "TemplateLiteral") return node.expressions as unknown[];
  if (node.type !== "BinaryExpression") return [];
  return [node.left, node.right].flatMap((side) =>
    textOf(side as Node) === undefined ? [side] : valuesIn(side as Node),
  );
}
