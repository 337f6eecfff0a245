/**
 * A table that was copied from a web page has tabs between its cells, and from a mail or a phone's browser each cell on a line
 * of its own. They are put together to rows with a dot between them: "2" before "398,00 Kč" is no 2 398.
 */

import { SIGN } from "./paper-currency.ts";

/** "Celkem:" above an amount. */
const LABEL = /\p{L}\s?:$/u;
/** One number with its sign or unit. */
const FIGURE = new RegExp(
  `^(?:${SIGN})?\\s?[-−–]?(?:${SIGN})?(?:\\d{1,3}(?:[\\s.,]\\d{3})+|\\d+)(?:[.,]\\d{1,2})?\\s?(?:%|[xX×.]|${SIGN}|\\p{L}{1,4}\\.?)?$`,
  "u",
);
const AMOUNT = new RegExp(`\\d[.,]\\d\\d(?!\\d)|${SIGN}`, "u");
/** Some shops write no decimals. */
const WHOLE_AMOUNT = /^\d{1,3} ?\d{2,3}$/;
/** "ks" has a column of its own in some tables. */
const UNIT = /^\p{L}{1,4}\.?$/u;
const PIECES = /^\d{1,3}$/;
const MOST_NAME_LINES = 3;

const BAR = " · ";
const has = (term: RegExp) => (cell: string) => term.test(cell);
const isAmount = has(AMOUNT);

/** Beside amounts the only whole number says how many. */
function rowOf(cells: readonly string[]): string {
  const figures = cells.filter(has(FIGURE));
  const [pieces, ...others] = figures.filter((cell) => !isAmount(cell) && !cell.endsWith("%"));
  const isOnlyCount = pieces !== undefined && !others.length && PIECES.test(pieces) && figures.length > 1;
  return cells.map((cell) => (isOnlyCount && cell === pieces ? `${cell} ks` : cell)).join(BAR);
}

interface Block {
  readonly isCells: boolean;
  readonly lines: string[];
}

/** `isTotal`: whether a line names a sum. */
export function withWholeRows(lines: readonly string[], isTotal: (line: string) => boolean): string[] {
  const blocks = blocksOf(lines);
  const [first] = [AMOUNT, WHOLE_AMOUNT]
    .map((term) =>
      blocks.findIndex(({ isCells, lines: cells }) => isCells && cells.length > 1 && cells.some(has(term))),
    )
    .filter((block) => block >= 0);
  if (first === undefined) return withLabelled(blocks, (line) => LABEL.test(line) || isTotal(line));

  // Whether pieces or a code stand before each name shows at the first one, where no other row ends.
  const isNamed = (blocks[first - 1]?.lines.length ?? 0) <= MOST_NAME_LINES;
  const before = isNamed ? (blocks[first - 2]?.lines ?? []) : [];
  const leading = before.some(isAmount) ? 0 : before.length;

  const rows: string[][] = [];
  let next: string[] = [];
  for (const [i, { isCells, lines: block }] of blocks.entries()) {
    if (isCells) {
      const start = i < blocks.length - 1 ? Math.max(0, block.length - leading) : block.length;
      const end = block.slice(start).some(isAmount) ? block.length : start;
      rows.push([...(rows.pop() ?? []), ...block.slice(0, end)]);
      next = block.slice(end);
    } else {
      // Pictures of goods are called like the goods beside them.
      const [name = "", ...others] = block.filter((line, j) => line !== block[j - 1]);
      rows.push([...next, name], ...others.map((line) => [line]));
      next = [];
    }
  }
  return [...rows, next].map(rowOf);
}

/** Where no cells follow each other, an amount may be what is left of a torn row. Only a label tells what it belongs to. */
const withLabelled = (blocks: readonly Block[], isLabel: (line: string) => boolean): string[] =>
  blocks.flatMap(({ lines }, i) => {
    const isLabelled = (cells: number) => blocks[cells]?.isCells && isLabel(blocks[cells - 1]?.lines.at(-1) ?? "");
    if (isLabelled(i)) return lines.slice(1);
    return isLabelled(i + 1) ? [...lines.slice(0, -1), `${lines.at(-1)} ${blocks[i + 1]?.lines[0]}`] : lines;
  });

export const withoutTabs = (line: string): string =>
  line.includes("\t")
    ? rowOf(
        line
          .split("\t")
          .map((cell) => cell.trim())
          .filter(Boolean),
      )
    : line;

function blocksOf(lines: readonly string[]): Block[] {
  const isFigure = lines.map((line) => FIGURE.test(line));
  const blocks: Block[] = [];
  for (const [i, line] of lines.entries()) {
    const isCells = Boolean(isFigure[i] || (isFigure[i - 1] && isFigure[i + 1] && UNIT.test(line)));
    const last = blocks.at(-1);
    if (last?.isCells === isCells) last.lines.push(line);
    else blocks.push({ isCells, lines: [line] });
  }
  return blocks;
}
