import { isRecord } from "./checks.ts";

/** Ties a number in the history of an exact part to an expression over the project's parameters. */
interface Binding {
  readonly step: number;
  /** The way to the number inside the step's node, such as "size.1". */
  readonly path: string;
  readonly expression: string;
}

const KEY = /^(\d+)\|(\w+(?:\.\w+)*)$/;

/** Followed in a file from a stranger, these would lead out of the recipe and into the prototypes of the whole app. */
const FORBIDDEN = ["__proto__", "prototype", "constructor"];

/** The `bindings` of a part in their stored order, without those that nobody could have made in the app. */
export function readBindings(bindings: unknown): Binding[] {
  if (!isRecord(bindings)) return [];
  return Object.entries(bindings).flatMap(([key, expression]) => {
    const [, step, path] = KEY.exec(key) ?? [];
    if (!path || typeof expression !== "string" || path.split(".").some((part) => FORBIDDEN.includes(part))) return [];
    return [{ step: Number(step), path, expression }];
  });
}

/** The names in the expressions of a part. */
export const usedParameters = (bindings: unknown): readonly string[] =>
  readBindings(bindings).flatMap(({ expression }) => expression.match(/[\p{L}_][\p{L}\p{N}_]*/gu) ?? []);
