import type { BufferGeometry } from "three";
import { distinctRows, snapToGrid } from "../../core/geometry/distinct-rows.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { cross, subtract, unit } from "../../core/geometry/vectors.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, MeshBody, Vec3 } from "../../core/model/types.ts";
import { type Extent, extentOf, finalizeMeshBody } from "./mesh-part.ts";

export interface ShellOptions {
  /** Millimetres. */
  readonly wall?: number;
  readonly openTop?: boolean;
}

type Triangle = readonly [Vec3, Vec3, Vec3];

/** Faces that look up more than this, at the very top, are the lid. */
const FACING_UP = 0.72;

/**
 * A hollow copy of a part: its surface, and a smaller one inside that faces the cavity. `surface` is the part's shape in
 * its unit frame, as `size` scales it.
 */
export function buildShellMeshBody(
  body: Body,
  surface: BufferGeometry,
  { wall = 2, openTop = true }: ShellOptions = {},
): MeshBody {
  if (!(wall >= 0.5 && wall <= 30)) throw new Refusal("Tloušťka stěny musí být od 0,5 do 30 mm.");
  const corners = cornersOf(surface, body.size);
  const extent = extentOf(corners);
  if (2 * wall >= Math.min(...extent.size) - 0.6) throw new Refusal("Stěna je příliš silná vůči rozměrům dílu.");

  const inner = cavityPoint(extent, wall, openTop);
  const isLid = (triangle: Triangle) =>
    openTop && looksUp(triangle) && triangle.every((corner) => inner.isAtTop(corner));
  const point = (corner: number): Vec3 => [corners[3 * corner]!, corners[3 * corner + 1]!, corners[3 * corner + 2]!];
  const rim = createRim(corners);
  const shell: number[] = [];
  const add = (...triangle: Triangle) => {
    for (const [x, y, z] of triangle) shell.push(x, y, z);
  };
  for (let first = 0; first < corners.length / 3; first += 3) {
    const [a, b, c]: Triangle = [point(first), point(first + 1), point(first + 2)];
    if (isLid([a, b, c])) rim.addTriangle(first);
    else {
      add(a, b, c);
      add(inner.of(a), inner.of(c), inner.of(b));
    }
  }
  for (const [from, to] of rim.edges()) {
    const [u, v] = [point(from), point(to)];
    add(u, v, inner.of(v));
    add(u, inner.of(v), inner.of(u));
  }
  const { name, pos, rot, color, material, mirrorX } = body;
  return finalizeMeshBody(shell, {
    name: name.endsWith("(plášť)") ? name : `${name.slice(0, 86)} (plášť)`,
    pos,
    rot,
    color,
    ...(material && { material }),
    ...(mirrorX && { mirrorX }),
  });
}

const looksUp = ([a, b, c]: Triangle) => unit(cross(subtract(b, a), subtract(c, a)))[1] > FACING_UP;

/** Where a point of the surface lies on the wall of the cavity: shrunk towards the middle, and level with an open rim. */
function cavityPoint({ center, size, top }: Extent, wall: number, openTop: boolean) {
  const [x, y, z] = size.map((length, axis) => (length - (openTop && axis === 1 ? 1 : 2) * wall) / length);
  const raise = openTop ? wall / 2 : 0;
  const tolerance = Math.max(0.05, 0.015 * size[1]);
  const isAtTop = ([, height]: Vec3) => Math.abs(height - top) <= tolerance;
  return {
    isAtTop,
    of: (point: Vec3): Vec3 => [
      center[0] + (point[0] - center[0]) * x!,
      openTop && isAtTop(point) ? top : center[1] + raise + (point[1] - center[1]) * y!,
      center[2] + (point[2] - center[2]) * z!,
    ],
  };
}

/** The edge of the removed lid: sides that two of its triangles share run once each way and cancel out. */
function createRim(corners: Float64Array) {
  const { numberOf, firstRow } = distinctRows(snapToGrid(corners, 0.001), 3);
  const edges = new Map<number, readonly [from: number, to: number]>();
  const key = (from: number, to: number) => numberOf[from]! * firstRow.length + numberOf[to]!;
  return {
    addTriangle(first: number) {
      for (const [from, to] of [
        [first, first + 1],
        [first + 1, first + 2],
        [first + 2, first],
      ] as const) {
        if (!edges.delete(key(to, from))) edges.set(key(from, to), [from, to]);
      }
    },
    edges: () => edges.values(),
  };
}
