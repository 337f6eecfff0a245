/** Horizontal cuts through a model as closed outlines: what both the estimate and the slicer lay their lines into. */
import { distinctRows, edgesOfTriangles, nextSide } from "../core/geometry/distinct-rows.ts";
import { distance, signedArea } from "../core/model/photo-outline.ts";
import { Refusal } from "../core/model/refusal.ts";
import { joined, type Pieces, WIDEST_GAP, withoutGaps } from "./outline-pieces.ts";

/** A closed outline in the plane of X and Z; the last point isn't a copy of the first. */
export type Loop = [x: number, z: number][];

/** Triangles that know their neighbours. */
export interface IndexedMesh {
  /** Three coordinates for each vertex. */
  readonly vertices: Float64Array;
  /** Three vertices for each face; the faces are sorted by their lowest point. */
  readonly corners: Uint32Array;
  /** The number of the edge between each corner and the next one. */
  readonly edges: Uint32Array;
  readonly edgeCount: number;
  readonly lowest: Float64Array;
  readonly highest: Float64Array;
}

/** Makes whole numbers of the coordinates' fractions, without rounding: the search for equal corners needs them. */
const EXACT_SCALE = 2 ** 20;

/** Takes nine numbers for each triangle, in millimetres with Y up. Only corners in the very same place are joined. */
export function buildMesh(triangles: ArrayLike<number>): IndexedMesh {
  const scaled = new Float64Array(triangles.length);
  for (let i = 0; i < scaled.length; i++) scaled[i] = triangles[i]! * EXACT_SCALE;
  const { numberOf, firstRow } = distinctRows(scaled, 3);
  const vertices = new Float64Array(firstRow.length * 3);
  for (const [vertex, corner] of firstRow.entries()) {
    for (let axis = 0; axis < 3; axis++) vertices[vertex * 3 + axis] = triangles[corner * 3 + axis]!;
  }
  const count = numberOf.length / 3;
  const height = (triangle: number, corner: number) => triangles[9 * triangle + 3 * corner + 1]!;
  const low = new Float64Array(count);
  for (let i = 0; i < count; i++) low[i] = Math.min(height(i, 0), height(i, 1), height(i, 2));
  const faces = new Uint32Array(count)
    .map((_, i) => i)
    .filter((i) => {
      const [a, b, c] = [numberOf[3 * i], numberOf[3 * i + 1], numberOf[3 * i + 2]];
      return a !== b && b !== c && c !== a;
    })
    .sort((a, b) => low[a]! - low[b]!);
  const corners = new Uint32Array(faces.length * 3);
  const lowest = new Float64Array(faces.length);
  const highest = new Float64Array(faces.length);
  for (const [face, triangle] of faces.entries()) {
    for (let corner = 0; corner < 3; corner++) corners[3 * face + corner] = numberOf[3 * triangle + corner]!;
    lowest[face] = low[triangle]!;
    highest[face] = Math.max(height(triangle, 0), height(triangle, 1), height(triangle, 2));
  }
  const edges = edgesOfTriangles(corners);
  return { vertices, corners, edges: edges.numberOf, edgeCount: edges.firstRow.length, lowest, highest };
}

/**
 * The outlines where the plane at height `y` cuts the mesh: outer ones run counter-clockwise seen from X to Z, holes
 * clockwise, so that bodies which overlap add up under a non-zero fill rule. A gap in the mesh is closed by a straight line.
 */
export function sliceMesh(mesh: IndexedMesh, y: number): Loop[] {
  const own = cutThrough(mesh, y);
  // A plane that runs through the very corners of a torn surface misses some of its faces.
  const above = own.looseEnds ? cutThrough(mesh, y + WIDEST_GAP) : own;
  const cut = above.looseEnds < own.looseEnds ? above : own;
  if ([cut, above].every(enclosesNothing) && enclosesNothing(cutThrough(mesh, y - WIDEST_GAP))) {
    throw new Refusal(
      "Povrch modelu není uzavřený, takže by se jeho část nevytiskla. Oprav ho v programu, ze kterého pochází.",
    );
  }
  return cut.outlines;
}

/** In mm²: nothing is printed into less. */
export const NO_AREA = 0.01;
/** So many mm of surface enclose something, or they belong to no body. */
const TORN = 1;

/** At the edge of a roof there is hardly anything either, but all its faces are joined. */
const enclosesNothing = ({ outlines, looseEnds, length }: ReturnType<typeof cutThrough>): boolean =>
  looseEnds > 0 && length > TORN && outlines.every((loop) => Math.abs(polyArea(loop)) < NO_AREA);

function cutThrough({ vertices, corners, edges, edgeCount, lowest, highest }: IndexedMesh, y: number) {
  const points: Loop = [];
  const crossingOf = new Int32Array(edgeCount).fill(-1);

  /** Where a side crosses the plane. Faces with a common edge get the very same point, so outlines close exactly. */
  function crossing(side: number): number {
    const edge = edges[side]!;
    if (crossingOf[edge]! < 0) {
      const a = corners[side]! * 3;
      const b = corners[nextSide(side)]! * 3;
      const share = (y - vertices[a + 1]!) / (vertices[b + 1]! - vertices[a + 1]!);
      const at = (axis: number) => vertices[a + axis]! + share * (vertices[b + axis]! - vertices[a + axis]!);
      crossingOf[edge] = points.push([at(0), at(2)]) - 1;
    }
    return crossingOf[edge]!;
  }

  const pieces: Record<keyof Pieces, number[]> = { from: [], to: [] };
  for (let face = 0; face < lowest.length && lowest[face]! <= y; face++) {
    if (highest[face]! < y) continue;
    let rising = -1;
    let falling = -1;
    for (let side = face * 3; side < face * 3 + 3; side++) {
      const starts = vertices[corners[side]! * 3 + 1]! >= y;
      const ends = vertices[corners[nextSide(side)]! * 3 + 1]! >= y;
      if (!starts && ends) rising = side;
      if (starts && !ends) falling = side;
    }
    if (rising < 0) continue;
    // This way round the material lies at the left.
    pieces.from.push(crossing(rising));
    pieces.to.push(crossing(falling));
  }
  const { joints, looseEnds } = withoutGaps(pieces, points);
  const outlines = joined(joints, points.length).map((way) => way.map((number) => points[number]!));
  const length = pieces.from.reduce((sum, start, i) => sum + distance(points[start]!, points[pieces.to[i]!]!), 0);
  return { outlines, looseEnds, length };
}

/** How far an upright face may lean: a micrometre for each metre. */
const UPRIGHT = 1e-6;

/** Whether all cuts between the two heights give the same outlines, because only upright faces lie there. */
export function isUprightBetween(mesh: IndexedMesh, low: number, high: number): boolean {
  const { lowest, highest } = mesh;
  for (let face = 0; face < lowest.length && lowest[face]! <= high; face++) {
    if (highest[face]! < low) continue;
    if (lowest[face]! >= low || highest[face]! < high || Math.abs(leanOf(mesh, face)) > UPRIGHT) return false;
  }
  return true;
}

/** Tangent of the angle between a face and the upright: positive when it faces up, negative when it hangs. */
export function leanOf({ vertices, corners }: IndexedMesh, face: number): number {
  const [a, b, c] = [corners[face * 3]! * 3, corners[face * 3 + 1]! * 3, corners[face * 3 + 2]! * 3];
  const side = (to: number, axis: number) => vertices[to + axis]! - vertices[a + axis]!;
  const up = side(b, 2) * side(c, 0) - side(b, 0) * side(c, 2);
  const across = Math.hypot(
    side(b, 1) * side(c, 2) - side(b, 2) * side(c, 1),
    side(b, 0) * side(c, 1) - side(b, 1) * side(c, 0),
  );
  return up / across;
}

/**
 * Fills outlines that don't overlap with parallel lines of the given spacing, turned by `angle` (radians). Calls `act` with
 * each piece that lies inside: where it begins and ends along its line, and where the line lies across.
 */
export function scanLines(
  loops: readonly Loop[],
  spacing: number,
  angle: number,
  act: (from: number, to: number, across: number) => void,
): void {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const turned = loops.map((loop) => loop.map(([x, y]): Loop[number] => [x * cos + y * sin, y * cos - x * sin]));
  let [low, high] = [Infinity, -Infinity];
  for (const loop of turned) {
    for (const [, across] of loop) {
      low = Math.min(low, across);
      high = Math.max(high, across);
    }
  }
  const lineAt = (line: number) => low + (line + 0.5) * spacing;
  const count = Math.max(0, Math.ceil((high - low) / spacing - 0.5));
  if (!Number.isFinite(count)) return;
  const crossings: number[][] = Array.from({ length: count }, () => []);
  for (const loop of turned) {
    let [x1, y1] = loop.at(-1)!;
    for (const [x2, y2] of loop) {
      const top = Math.max(y1, y2);
      let line = Math.max(0, Math.floor((Math.min(y1, y2) - low) / spacing - 0.5));
      while (line < count && lineAt(line) < Math.min(y1, y2)) line++;
      for (; line < count && lineAt(line) < top; line++) {
        crossings[line]!.push(x1 + ((lineAt(line) - y1) / (y2 - y1)) * (x2 - x1));
      }
      [x1, y1] = [x2, y2];
    }
  }
  for (const [line, places] of crossings.entries()) {
    places.sort((a, b) => a - b);
    for (let i = 1; i < places.length; i += 2) act(places[i - 1]!, places[i]!, lineAt(line));
  }
}

const SHORTEST_LINE = 0.05;

/** The lengths of the lines that fill the outlines. */
export function scanLengths(loops: readonly Loop[], spacing: number, angle: number): number[] {
  const lengths: number[] = [];
  scanLines(loops, spacing, angle, (from, to) => {
    if (to - from > SHORTEST_LINE) lengths.push(to - from);
  });
  return lengths;
}

/** Positive when the loop runs counter-clockwise. */
export const polyArea: (loop: Loop) => number = signedArea;

/** Holes take away what outer loops give. */
export const csArea = (loops: readonly Loop[]): number => loops.reduce((sum, loop) => sum + polyArea(loop), 0);

export function polyLen(loop: Loop): number {
  let [x, y] = loop.at(-1)!;
  let length = 0;
  for (const point of loop) {
    length += Math.hypot(point[0] - x, point[1] - y);
    [x, y] = point;
  }
  return length;
}
