/** Strips that are too narrow for two lines get one along their middle, everywhere as wide as the strip is there. */
import { filledOutline, type OutlineEdge } from "../../core/geometry/filled-outline.ts";
import { distance } from "../../core/model/photo-outline.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { type Loop, polyLen } from "../mesh-slicing.ts";

export interface CentreLine {
  readonly points: Loop;
  /** Of the strip, from each point to the next one. */
  readonly widths: readonly number[];
}

/** The middle of a side that two triangles share: the strip's own middle, as its triangles reach from one border to the other. */
interface Joint {
  readonly point: Vec2;
  readonly width: number;
  readonly next: Set<Joint>;
}

/** `width` is about that of the strip, whose outline and holes are given. */
export function centreLines(outline: readonly Loop[], width: number): CentreLine[] {
  const points: Vec2[] = [];
  const edges: OutlineEdge[] = [];
  for (const loop of outline) {
    const dense = withPoints(loop, width);
    const first = points.length;
    dense.forEach((point, i) => {
      points.push(point);
      edges.push([first + i, first + ((i + 1) % dense.length)]);
    });
  }
  return linesThrough(jointsOf(points, edges));
}

/** Without points close enough to one another the triangles would reach along the strip, and not across it. */
function withPoints(loop: Loop, spacing: number): Loop {
  return loop.flatMap(([x, y], i) => {
    const [toX, toY] = loop[(i + 1) % loop.length]!;
    const count = Math.max(1, Math.ceil(Math.hypot(toX - x, toY - y) / spacing));
    return Array.from({ length: count }, (_, k): Loop[number] => [
      x + (k / count) * (toX - x),
      y + (k / count) * (toY - y),
    ]);
  });
}

function jointsOf(points: readonly Vec2[], edges: readonly OutlineEdge[]): Joint[] {
  const keyOf = (a: number, b: number) => Math.min(a, b) * points.length + Math.max(a, b);
  const borders = new Set(edges.map(([a, b]) => keyOf(a, b)));
  const joints = new Map<number, Joint>();
  function jointAt(a: number, b: number): Joint {
    const key = keyOf(a, b);
    let joint = joints.get(key);
    if (!joint) {
      const [[ax, ay], [bx, by]] = [points[a]!, points[b]!];
      joint = { point: [(ax + bx) / 2, (ay + by) / 2], width: Math.hypot(bx - ax, by - ay), next: new Set() };
      joints.set(key, joint);
    }
    return joint;
  }
  for (const [a, b, c] of filledOutline(points, edges)) {
    const sides = (
      [
        [a, b],
        [b, c],
        [c, a],
      ] as const
    ).filter(([from, to]) => !borders.has(keyOf(from, to)));
    const own = sides.map(([from, to]) => jointAt(from, to));
    // Where strips meet, the two that are nearest to one another are linked first, and the third one to one of them.
    for (let i = 1; i < own.length; i++) {
      own[i - 1]!.next.add(own[i]!);
      own[i]!.next.add(own[i - 1]!);
    }
  }
  return [...joints.values()];
}

/** Each line runs on as straight as it can, and the longest come first. */
function linesThrough(joints: readonly Joint[]): CentreLine[] {
  const lines: CentreLine[] = [];
  const starts = [...joints.filter(({ next }) => next.size === 1), ...joints];
  for (const start of starts) {
    while (start.next.size) {
      const way = [start];
      for (let at = start, next = first(start.next); next; ) {
        at.next.delete(next);
        next.next.delete(at);
        way.push(next);
        const [from, joint] = [at, next];
        next = [...joint.next].sort((a, b) => turn(from, joint, a) - turn(from, joint, b))[0];
        at = joint;
      }
      lines.push(lineAlong(way));
    }
  }
  return lines.sort((a, b) => polyLen(b.points) - polyLen(a.points));
}

/** In mm: so far beside the middle may a line run, and so much may its width be off, if that saves a move. A printer stumbles over short ones. */
const [ASIDE, OFF] = [0.02, 0.08];

/** A point of the line, and how wide the strip is there. */
type Place = readonly [x: number, y: number, width: number];

function lineAlong(way: readonly Joint[]): CentreLine {
  const widths = way.slice(1).map(({ width }, i) => (width + way[i]!.width) / 2);
  // Sides of triangles reach across the strip straight and aslant by turns: only two together tell its width.
  const places = way.map(({ point: [x, y] }, i): Place => {
    return [x, y, ((widths[i - 1] ?? widths[i]!) + (widths[i] ?? widths[i - 1]!)) / 2];
  });
  const corners = cornersOf(places, 0, places.length - 1);
  return {
    points: corners.map((corner): Loop[number] => [places[corner]![0], places[corner]![1]]),
    widths: corners.slice(1).map((to, i) => {
      const from = corners[i]!;
      const area = widths
        .slice(from, to)
        .reduce((sum, width, k) => sum + width * distance(way[from + k]!.point, way[from + k + 1]!.point), 0);
      return area / (distance(way[from]!.point, way[to]!.point) || 1);
    }),
  };
}

/** The places between which the strip runs straight and is equally wide. */
function cornersOf(places: readonly Place[], from: number, to: number): number[] {
  const [startX, startY, startWidth] = places[from]!;
  const [endX, endY, endWidth] = places[to]!;
  const length = Math.hypot(endX - startX, endY - startY) || 1;
  let corner = from;
  let most = 1;
  for (let i = from + 1; i < to; i++) {
    const [x, y, width] = places[i]!;
    const share = Math.sqrt((x - startX) ** 2 + (y - startY) ** 2) / length;
    const [dx, dy] = [startX + share * (endX - startX) - x, startY + share * (endY - startY) - y];
    const off = Math.abs(startWidth + share * (endWidth - startWidth) - width) / OFF;
    const fault = Math.max(Math.sqrt(dx ** 2 + dy ** 2) / ASIDE, off);
    if (fault <= most) continue;
    corner = i;
    most = fault;
  }
  // A strip that widens evenly is laid in steps.
  if (corner === from && Math.abs(endWidth - startWidth) > OFF) corner = Math.floor((from + to) / 2);
  if (corner === from) return [from, to];
  return [...cornersOf(places, from, corner), ...cornersOf(places, corner, to).slice(1)];
}

const first = <Item>(items: ReadonlySet<Item>): Item | undefined => items.values().next().value;

function turn({ point: [ax, ay] }: Joint, { point: [bx, by] }: Joint, { point: [cx, cy] }: Joint): number {
  const angle = Math.atan2(cy - by, cx - bx) - Math.atan2(by - ay, bx - ax);
  return Math.abs(Math.atan2(Math.sin(angle), Math.cos(angle)));
}
