/*
 * Hollows a part: the outer surface is scaled and welded, an open top loses its lid, innerSurface
 * finds a place inside for each outer vertex, and both skins go into one list of triangles. A part
 * with no room for its walls, or no top to open, is refused on the way. Points, triangles and
 * normals refer to one another by index, so they have to be filtered together and keep their
 * order.
 */
import type { BufferGeometry } from "three";
import { joinedCorners } from "../../core/geometry/enclosure.ts";
import { rimOf } from "../../core/geometry/mesh-ops.ts";
import { facingOutwards } from "../../core/geometry/outward.ts";
import { coordinatesOf, extentOf } from "../../core/geometry/surface.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { cross, subtract, unit } from "../../core/geometry/vectors.ts";
import { perAxis } from "../../core/model/axes.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, MeshBody, Vec3 } from "../../core/model/types.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { innerSurface, type Triangle } from "./cavity.ts";
import { finalizeMeshBody } from "./mesh-part.ts";
import { openingOf } from "./opening.ts";

interface ShellOptions {
  /** Millimetres. */
  readonly wall?: number;
  readonly openTop?: boolean;
}

/** Faces that look up more than this, at the very top, are the lid. */
const FACING_UP = 0.72;
const TOO_THICK = "Stěna je příliš silná vůči rozměrům dílu.";

/**
 * A hollow copy of a part: its surface, and another one inside that faces the cavity. `surface` is the part's shape in
 * its unit frame, as `size` scales it.
 */
export function buildShellMeshBody(
  body: Body,
  surface: BufferGeometry,
  { wall = 2, openTop = true }: ShellOptions = {},
): MeshBody {
  // Asked this way round, the test refuses NaN as well.
  if (!(wall >= 0.5 && wall <= 30)) throw new Refusal("Tloušťka stěny musí být od 0,5 do 30 mm.");
  const corners = facingOutwards(cornersOf(surface, body.size));
  const { size, max } = extentOf(corners);
  // More than 0.6 mm has to remain between the walls: at a wall of 2, a part 4.5 mm thin is
  // refused.
  if (2 * wall >= Math.min(...size) - 0.6) throw new Refusal(TOO_THICK);

  const { points, triangles } = welded(corners);
  const normals = triangles.map(([a, b, c]) => normalOf(points[a]!, points[b]!, points[c]!));
  // In a part 100 mm high, the lid may reach 1.5 mm below the highest point; under about 3.3 mm of
  // height the 0.05 counts.
  const reach = Math.max(0.05, 0.015 * size[1]);
  const isAtTop = (vertex: number) => max[1] - points[vertex]![1] <= reach;
  const tops = triangles.filter((triangle, i) => openTop && normals[i]![1] > FACING_UP && triangle.every(isAtTop));
  const lid = openingOf(tops, points, wall);
  if (openTop && !lid.length) throw new Refusal("Díl nemá nahoře plochu, kterou by šlo otevřít. Vypni Otevřený vrch.");

  const removed = new Set(lid);
  const isWall = (_: unknown, i: number) => !removed.has(triangles[i]!);
  const walls = triangles.filter(isWall);
  // All points go along, even those that only the lid uses, so that the indices in the walls still
  // hold.
  const inner = innerSurface(
    { points, triangles: walls, normals: normals.filter(isWall), rim: new Set(lid.flat()) },
    wall,
  );
  if (!inner) throw new Refusal(TOO_THICK);

  // The inner vertices follow the outer ones.
  const under = points.length;
  const shell: number[] = [];
  // Two corners change places in the inner triangle, which turns it towards the cavity.
  for (const [a, b, c] of walls) shell.push(a, b, c, under + a, under + c, under + b);
  // Two triangles at each edge of the opening bridge the wall between the skins.
  for (const [from, to] of rimOf(lid)) shell.push(from, to, under + to, from, under + to, under + from);
  const { name } = body;
  return finalizeMeshBody(coordinatesOf([...points, ...inner], shell), {
    ...body,
    name: name.endsWith(inLanguage("(plášť)")) ? name : `${name.slice(0, 86)} ${inLanguage("(plášť)")}`,
  });
}

/**
 * Vertices are numbered in the order in which they first turn up: 7, 3, 7 become 0, 1, 0.
 */
function welded(corners: Float64Array<ArrayBuffer>): { points: Vec3[]; triangles: Triangle[] } {
  const points: Vec3[] = [];
  const numbers = new Map<number, number>();
  const index = Array.from(joinedCorners(corners).vertexOf, (vertex, corner) => {
    if (!numbers.has(vertex)) numbers.set(vertex, points.push(perAxis((axis) => corners[3 * corner + axis]!)) - 1);
    return numbers.get(vertex)!;
  });
  const triangles = Array.from(
    { length: index.length / 3 },
    (_, i): Triangle => [index[3 * i]!, index[3 * i + 1]!, index[3 * i + 2]!],
  );
  // With two corners in one vertex, a triangle has no area and no normal.
  return { points, triangles: triangles.filter((triangle) => new Set(triangle).size === 3) };
}

const normalOf = (a: Vec3, b: Vec3, c: Vec3): Vec3 => unit(cross(subtract(b, a), subtract(c, a)));
