/** Numbers that are typed as expressions over the project's parameters. Read by a parser of its own, never run as code. */
import { rounded } from "../../core/model/numbers.ts";
import { validName } from "../../core/model/project-document.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { ProjectParameter } from "../../core/model/types.ts";

/** The parameters of the open project. */
let parameters: ReadonlyMap<string, number> = new Map();

/** Called whenever a project is shown or its parameters change. */
export function setParams(list: readonly ProjectParameter[] = []): void {
  parameters = new Map(list.map(({ name, value }) => [name, value]));
}

const PLAIN_NUMBER = /^\s*[+-]?\d*[.,]?\d+(e[+-]?\d+)?\s*$/i;

/** Whether the text is worth remembering besides its value. A minus alone is only a way to write a number. */
export const isExpression = (text: string): boolean => !PLAIN_NUMBER.test(text) && /[\p{L}_()*/+]/u.test(text);

const TOKEN = /\d*\.?\d+(?:e[+-]?\d+)?|[\p{L}_][\p{L}\p{N}_]*|\S/giu;
/** Longer than anybody types, and short enough for the parser to follow all its parentheses. */
const LONGEST = 1000;

/** The value of an expression; fails with the Czech reason. */
export function evaluate(text: string): number {
  if (text.length > LONGEST) throw new Refusal("Výraz je příliš dlouhý.");
  const tokens = text.trim().replace(/^=/, "").replaceAll(",", ".").match(TOKEN) ?? [];
  let next = 0;
  const takes = (token: string) => tokens[next] === token && ++next > 0;
  const unexpected = (token: string | undefined) => new Refusal(`Nečekaný znak „${token}“.`);

  function sum(): number {
    let value = product();
    for (;;) {
      if (takes("+")) value += product();
      else if (takes("-")) value -= product();
      else return value;
    }
  }

  function product(): number {
    let value = primary();
    for (;;) {
      if (takes("*")) value *= primary();
      else if (takes("/")) value /= divisor();
      else return value;
    }
  }

  function divisor(): number {
    const value = primary();
    if (value === 0) throw new Refusal("Dělení nulou.");
    return value;
  }

  function primary(): number {
    if (takes("(")) {
      const value = sum();
      if (!takes(")")) throw new Refusal("Chybí zavírací závorka.");
      return value;
    }
    if (takes("-")) return -primary();
    if (takes("+")) return primary();
    const token = tokens[next++];
    if (token === undefined) throw new Refusal("Výraz je neúplný.");
    if (/^[.\d]/.test(token) && /\d/.test(token)) return Number(token);
    const value = parameters.get(token);
    if (value !== undefined) return value;
    throw validName(token) ? new Refusal(`Parametr „${token}“ neexistuje.`) : unexpected(token);
  }

  const value = rounded(sum(), 6);
  if (next < tokens.length) throw unexpected(tokens[next]);
  if (!Number.isFinite(value)) throw new Refusal("Výsledek není číslo.");
  return value + 0;
}
