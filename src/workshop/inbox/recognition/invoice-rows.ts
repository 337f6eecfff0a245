/**
 * Puts the lines of an invoice together to its rows. In a narrow table a name takes several lines, and the amounts stand beside
 * its first, its last or between them: the same in the whole document. So every way to part the lines is weighed, and the one in
 * which the rows make the most sense counts.
 */

/** What a line says, as far as it matters for where it belongs. */
export interface LineFacts {
  /** Goods or a service are named. */
  readonly hasName: boolean;
  /** Pieces or an amount. */
  readonly hasFigures: boolean;
  /** Both, or amounts that need no more. */
  readonly isComplete: boolean;
  /** The heads of columns, a total, an address, a payment: nothing that belongs to a row. */
  readonly isOther: boolean;
  /** Shipping, or a discount: it may have its amount beside it, but no goods. */
  readonly isService: boolean;
  readonly material: string;
  /** "Materiál: PLA" says something of the goods above it, which may have said so already. */
  readonly isLabelled: boolean;
  /** Colour, brand, weight: each once in a row. */
  readonly details: readonly string[];
}

/** Where names stand to their amounts. */
type Layout = "above" | "below" | "around";
const LAYOUTS: readonly Layout[] = ["above", "below", "around"];
const MOST_LINES = 6;

/** A row as the numbers of its first line and of the one behind its last. */
export type Span = readonly [start: number, end: number];

export function rowsOf(lines: readonly string[], facts: readonly LineFacts[]): Span[] {
  const ways = LAYOUTS.map((layout) => bestWay(lines, facts, layout));
  return ways.reduce((best, way) => (way.worth > best.worth ? way : best)).spans;
}

interface Way {
  readonly worth: number;
  readonly spans: Span[];
}

function bestWay(lines: readonly string[], facts: readonly LineFacts[], layout: Layout): Way {
  const worths = [0];
  const starts = [0];
  for (let end = 1; end <= lines.length; end++) {
    let best = Number.NEGATIVE_INFINITY;
    for (let start = end - 1; start >= Math.max(0, end - MOST_LINES); start--) {
      const worth = (worths[start] ?? 0) + worthOf(lines.slice(start, end), facts.slice(start, end), layout);
      if (worth <= best) continue;
      best = worth;
      starts[end] = start;
    }
    worths[end] = best;
  }
  const spans: Span[] = [];
  for (let end = lines.length; end > 0; end = starts[end] ?? 0) spans.unshift([starts[end] ?? 0, end]);
  return { worth: worths.at(-1) ?? 0, spans };
}

const IMPOSSIBLE = -100;
/** The end of a name that was broken, not the beginning of another one. */
const CONTINUED = /^[\p{Ll}\d(+]/u;

function worthOf(lines: readonly string[], facts: readonly LineFacts[], layout: Layout): number {
  const [first] = facts;
  if (!first) return 0;
  const withFigures = facts.flatMap(({ hasFigures }, i) => (hasFigures ? [i] : []));
  const [figures = -1] = withFigures;
  if (facts.length === 1) {
    if (first.isOther) return 0;
    if (first.hasFigures) return first.hasName ? 2 : -1;
    // What says something of a spool belongs to some amounts.
    return -(first.material ? 2 : 0) - (first.details.length ? 1.25 : 0.25);
  }
  if (figures < 0 || facts.some(({ isOther }) => isOther)) return IMPOSSIBLE;
  if (facts.some(({ isService }) => isService) && facts.some((line) => detailsOf(line).length)) return IMPOSSIBLE;
  const complete = withFigures.findIndex((i) => facts[i]?.isComplete);
  if (complete >= 0 && withFigures.some((i, other) => other !== complete && isOwnRow(facts[i]))) return IMPOSSIBLE;
  if (facts.filter(({ material, isLabelled }) => material && !isLabelled).length > 1) return IMPOSSIBLE;
  if (!facts.some(({ hasName }) => hasName)) return IMPOSSIBLE;

  const isFilament = facts.some(({ material }) => material);
  const said = facts.flatMap(detailsOf);
  let worth = 2;
  for (const line of facts) {
    const isNew = detailsOf(line).some((detail) => said.indexOf(detail) === said.lastIndexOf(detail));
    if (!line.hasFigures) worth += isNew && isFilament ? 0.5 : line.details.length ? -0.5 - Number(!isFilament) : -0.25;
  }
  const above = figures;
  const below = facts.length - 1 - (withFigures.at(-1) ?? 0);
  const isUsual = { above: below === 0, below: above === 0, around: above === below }[layout];
  // "Množství: 2" says something of the goods above it.
  const isAddition = first.isLabelled && !first.hasName;
  const beginsLate = isAddition || (!first.hasFigures && CONTINUED.test(lines[0] ?? ""));
  return worth - (isUsual ? 0 : 1.5) - (beginsLate ? 1 : 0);
}

const isOwnRow = (line: LineFacts | undefined): boolean => Boolean(line?.hasName || line?.isComplete);
const detailsOf = ({ material, details }: LineFacts): string[] => [...(material ? ["material"] : []), ...details];
