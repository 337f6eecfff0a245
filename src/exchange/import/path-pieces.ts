import type { Vec2 } from "../../core/model/types.ts";

const NUMBER = /[\s,]*([-+]?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?)/iy;
/** Flags may stand without a space, as in "a5 5 0 0110 10". */
const FLAG = /[\s,]*([01])/y;
const COMMAND = /[\s,]*([mlhvcsqtaz])/iy;

const numbers = (count: number) => Array.from({ length: count }, () => NUMBER);
const ARGUMENTS: Readonly<Record<string, readonly RegExp[]>> = {
  m: numbers(2),
  l: numbers(2),
  h: numbers(1),
  v: numbers(1),
  c: numbers(6),
  s: numbers(4),
  q: numbers(4),
  t: numbers(2),
  a: [...numbers(3), FLAG, FLAG, ...numbers(2)],
  z: [],
};

interface Segment {
  readonly command: string;
  readonly values: readonly number[];
}

/** Up to the first fault, as far as the path is drawn. */
function* segmentsOf(path: string): Generator<Segment> {
  let at = 0;
  function next(token: RegExp): string | undefined {
    token.lastIndex = at;
    const found = token.exec(path)?.[1];
    if (found) at = token.lastIndex;
    return found;
  }
  for (let command = next(COMMAND); command; command = next(COMMAND) ?? repeated(command)) {
    const values: number[] = [];
    for (const token of ARGUMENTS[command.toLowerCase()] ?? []) {
      const value = next(token);
      if (!value) return;
      values.push(Number(value));
    }
    yield { command, values };
  }
}

/** What more numbers mean after a command. */
const repeated = (command: string) => ({ m: "l", M: "L", z: "", Z: "" })[command] ?? command;

/** The data of an SVG path as that of shorter ones, which follow one another and look the same together. */
export function pathPieces(path: string, segments: number): string[] {
  const pieces: string[][] = [];
  let start: Vec2 = [0, 0];
  let end = start;
  for (const { command, values } of segmentsOf(path)) {
    const kind = command.toLowerCase();
    const from = end;
    const [x, y] = command === kind ? from : [0, 0];
    if (kind === "z") end = start;
    else if (kind === "h") end = [x + values[0]!, from[1]];
    else if (kind === "v") end = [from[0], y + values[0]!];
    else end = [x + values.at(-2)!, y + values.at(-1)!];
    if (kind === "m") start = end;

    let piece = pieces.at(-1);
    // Smooth curves go on from the one before them.
    if (!piece || (piece.length > segments && kind !== "s" && kind !== "t")) {
      piece = kind === "m" ? [] : [`M${from}`];
      pieces.push(piece);
    }
    piece.push(kind === "m" ? `M${end}` : kind === "z" ? `L${end}` : command + values);
  }
  return pieces.map((piece) => piece.join(""));
}
