/** The pieces that a plane cuts out of single faces, and how they become closed outlines. */
import Flatbush from "flatbush";
import { distance } from "../core/model/photo-outline.ts";
import type { Vec2 } from "../core/model/types.ts";

/** The straight pieces of outlines, each from one crossing to another. */
export interface Pieces {
  readonly from: readonly number[];
  readonly to: readonly number[];
}

/** In mm: files of other programs give a common corner of two faces in two places. */
export const WIDEST_GAP = 0.05;
const MOST_NEIGHBOURS = 8;

/** Loose ends that lie side by side become one crossing, the closest ones first. */
export function withoutGaps(pieces: Pieces, points: readonly Vec2[]): { joints: Pieces; looseEnds: number } {
  const balance = new Int32Array(points.length);
  for (const crossing of pieces.from) balance[crossing]!++;
  for (const crossing of pieces.to) balance[crossing]!--;
  if (!balance.some(Boolean)) return { joints: pieces, looseEnds: 0 };
  const loose = [...balance.keys()].filter((crossing) => balance[crossing]);
  const tree = new Flatbush(loose.length);
  for (const end of loose) tree.add(...points[end]!);
  tree.finish();
  const pairs = loose.flatMap((one, i) => {
    const [x, y] = points[one]!;
    const others = tree.neighbors(x, y, MOST_NEIGHBOURS, WIDEST_GAP, (j) => j > i).map((j) => loose[j]!);
    return others.map((other) => {
      const apart = distance(points[one]!, points[other]!);
      // Where one piece ends another one begins, unless a face is turned inside out.
      return { one, other, apart: balance[one]! * balance[other]! < 0 ? apart : apart + WIDEST_GAP };
    });
  });
  const joint = new Map<number, number>();
  for (const { one, other } of pairs.sort((a, b) => a.apart - b.apart)) {
    if (joint.has(one) || joint.has(other)) continue;
    joint.set(one, one);
    joint.set(other, one);
  }
  const jointsOf = (crossings: readonly number[]) => crossings.map((crossing) => joint.get(crossing) ?? crossing);
  return {
    joints: { from: jointsOf(pieces.from), to: jointsOf(pieces.to) },
    looseEnds: loose.length - joint.size,
  };
}

/**
 * Joins pieces into outlines. Where bodies share an edge, more than two pieces meet; any pairing of them encloses the same
 * area as long as each is followed in its own direction. Only where faces are turned inside out, one is followed against it.
 */
export function joined({ from, to }: Pieces, crossings: number): number[][] {
  const leaving = piecesAt(from, crossings);
  const arriving = piecesAt(to, crossings);
  const used = new Uint8Array(from.length);
  /** An unused piece at the crossing, or -1. */
  function take({ first, next }: PiecesAt, crossing: number): number {
    let piece = first[crossing]!;
    while (piece >= 0 && used[piece]) piece = next[piece]!;
    first[crossing] = piece;
    if (piece >= 0) used[piece] = 1;
    return piece;
  }

  const outlines: number[][] = [];
  function follow(start: number): void {
    const way: number[] = [];
    let forward = 0;
    let here = start;
    do {
      way.push(here);
      const ahead = take(leaving, here);
      const piece = ahead < 0 ? take(arriving, here) : ahead;
      if (piece < 0) break;
      here = ahead < 0 ? from[piece]! : to[piece]!;
      forward += ahead < 0 ? -1 : 1;
    } while (here !== start);
    if (way.length > 2) outlines.push(forward < 0 ? way.reverse() : way);
  }

  // An outline with a gap is whole only when it is followed from its end, and in its own direction if it has one.
  for (let end = 0; end < crossings; end++) if (leaving.count[end] === 1 && !arriving.count[end]) follow(end);
  for (let end = 0; end < crossings; end++) if (arriving.count[end] === 1 && !leaving.count[end]) follow(end);
  for (let piece = 0; piece < from.length; piece++) while (!used[piece]) follow(from[piece]!);
  return outlines;
}

/** For each crossing the first of its pieces, for each piece the next one at the same crossing; -1 ends the row. */
interface PiecesAt {
  readonly first: Int32Array;
  readonly next: Int32Array;
  readonly count: Uint32Array;
}

function piecesAt(ends: readonly number[], crossings: number): PiecesAt {
  const first = new Int32Array(crossings).fill(-1);
  const next = new Int32Array(ends.length);
  const count = new Uint32Array(crossings);
  for (const [piece, crossing] of ends.entries()) {
    next[piece] = first[crossing]!;
    first[crossing] = piece;
    count[crossing]!++;
  }
  return { first, next, count };
}
