/** Parts of model ships: a cross-section swept along a spine, sharp along its edges and smooth along its length. */
import { presetDefaults } from "../model/preset-schema.ts";
import { Refusal } from "../model/refusal.ts";
import type { PresetParams, Vec2, Vec3 } from "../model/types.ts";
import { vertexNormals } from "./normals.ts";
import type { Surface } from "./surface.ts";
import { add, cross, dot, mean, scaled, subtract, unit } from "./vectors.ts";

/** Where a cross-section stands: its point (u, v) lies at `p` + u · `n` + v · `b`. */
interface Frame {
  readonly p: Vec3;
  readonly n: Vec3;
  readonly b: Vec3;
}

interface Sweep {
  readonly points: readonly Vec3[];
  readonly index: readonly number[];
}

const X: Vec3 = [1, 0, 0];
const Y: Vec3 = [0, 1, 0];

/** A ship part that fills the unit box, its bow or tip towards −Z. */
export function shipGeometry(id: string, params: PresetParams): Surface {
  const part = PARTS.get(id);
  if (!part) throw new Refusal("Neznámý díl lodi.");
  return unitSurface(part({ ...presetDefaults(id), ...params }));
}

type Values = ReturnType<typeof presetDefaults>;
const PARTS = new Map([
  ["hull", hull],
  ["blade", blade],
  ["spike", spike],
]);

function hull({ sides, chamfer, nose, tip, tail, ridge }: Values): Sweep {
  const section = polygonSection(sides, chamfer).map(([u, v]): Vec2 => [u, v > 0 ? v * ridge : v]);
  const width = (t: number) =>
    t < nose ? tip + (1 - tip) * (1 - (1 - t / nose) ** 2) : 1 - (1 - tail) * ((t - nose) / (1 - nose)) ** 2;
  return sweep(
    34,
    (t) => ({ p: [0, 0, t - 0.5], n: X, b: Y }),
    (t) => stretched(section, width(t) / 2, width(t) / 2),
  );
}

function blade({ bend, curl, tip, chamfer }: Values): Sweep {
  const flat = 1 - 2 * Math.min(0.45, chamfer);
  const section: Vec2[] = [
    [-1, 0],
    [-flat, 1],
    [flat, 1],
    [1, 0],
    [flat, -1],
    [-flat, -1],
  ];
  const share = (t: number) => tip + (1 - tip) * (1 - t);
  return sweep(
    30,
    curveFrame((s) => bend * 0.6 * s ** curl, X),
    (t) => stretched(section, 0.25 * share(t), 0.04 * (0.35 + 0.65 * share(t))),
  );
}

function spike({ bend, curl, tip, sides, chamfer }: Values): Sweep {
  const section = polygonSection(sides, chamfer);
  const radius = (t: number) => 0.12 * (tip + (1 - tip) * (1 - t) ** 0.9);
  return sweep(
    26,
    curveFrame((s) => bend * 0.5 * s ** curl, Y),
    (t) => stretched(section, radius(t), radius(t)),
  );
}

/** A regular polygon of radius 1, clockwise from its top corner; `chamfer` is the share of each edge cut off at a corner. */
function polygonSection(sides: number, chamfer = 0): Vec2[] {
  const corners = Array.from({ length: sides }, (_, i): Vec2 => {
    const angle = (0.25 - i / sides) * 2 * Math.PI;
    return [Math.cos(angle), Math.sin(angle)];
  });
  if (chamfer <= 0) return corners;
  const towards = (from: Vec2, to: Vec2): Vec2 => [
    from[0] + (to[0] - from[0]) * chamfer,
    from[1] + (to[1] - from[1]) * chamfer,
  ];
  return corners.flatMap((corner, i) => [
    towards(corner, corners.at(i - 1)!),
    towards(corner, corners[(i + 1) % sides]!),
  ]);
}

const stretched = (section: readonly Vec2[], u: number, v: number): Vec2[] => section.map((p) => [p[0] * u, p[1] * v]);

/** A spine from the root at Z = 0.5 to the tip at Z = −0.5 that leaves the straight line along `axis`. */
function curveFrame(offset: (s: number) => number, axis: Vec3): (t: number) => Frame {
  const spine = (s: number): Vec3 => add(scaled(axis, offset(s)), [0, 0, 0.5 - s]);
  const fixed = axis === X ? Y : X;
  return (t) => {
    const tangent = unit(subtract(spine(Math.min(1, t + 0.001)), spine(Math.max(0, t - 0.001))));
    const across = unit(cross(tangent, fixed));
    return axis === X ? { p: spine(t), n: across, b: fixed } : { p: spine(t), n: fixed, b: across };
  };
}

/** Cross-sections at even steps along a spine, joined by walls and closed at both ends where they have any width. */
function sweep(stations: number, frame: (t: number) => Frame, section: (t: number) => readonly Vec2[]): Sweep {
  const rings = Array.from({ length: stations + 1 }, (_, i) => {
    const { p, n, b } = frame(i / stations);
    return section(i / stations).map(([u, v]) => add(p, add(scaled(n, u), scaled(b, v))));
  });
  const points: Vec3[] = [];
  const index: number[] = [];

  // Every strip along the length has vertices of its own: the edges between strips stay sharp.
  const sides = rings[0]!.length;
  for (let side = 0; side < sides; side++) {
    const start = points.length;
    for (const ring of rings) points.push(ring[side]!, ring[(side + 1) % sides]!);
    for (let a = start; a < points.length - 2; a += 2) index.push(a, a + 2, a + 1, a + 1, a + 2, a + 3);
  }

  const cap = (ring: readonly Vec3[], fan: (k: number, next: number) => [number, number]) => {
    if (ring.every((point) => subtract(point, ring[0]!).every((distance) => Math.abs(distance) <= 0.000001))) return;
    const center = points.push(mean(ring)) - 1;
    points.push(...ring);
    for (let k = 0; k < sides; k++) index.push(center, ...fan(center + 1 + k, center + 1 + ((k + 1) % sides)));
  };
  cap(rings[0]!, (k, next) => [k, next]);
  cap(rings.at(-1)!, (k, next) => [next, k]);
  return { points, index: facingOutward(points, index) };
}

/** The triangles, all of them turned over when they enclose a negative volume. */
function facingOutward(points: readonly Vec3[], index: readonly number[]): readonly number[] {
  let volume = 0;
  for (let i = 0; i < index.length; i += 3) {
    volume += dot(points[index[i]!]!, cross(points[index[i + 1]!]!, points[index[i + 2]!]!));
  }
  const turnedOver = [0, 1, -1];
  return volume < 0 ? index.map((_, i) => index[i + turnedOver[i % 3]!]!) : index;
}

/** Stretched to fill the unit box; the normals come afterwards, or the stretching would tilt them. */
function unitSurface({ points, index }: Sweep): Surface {
  const positions = new Float32Array(points.length * 3);
  for (const axis of [0, 1, 2] as const) {
    const values = points.map((point) => point[axis]);
    const [min, max] = [Math.min(...values), Math.max(...values)];
    values.forEach((value, i) => {
      positions[i * 3 + axis] = (value - (min + max) / 2) / Math.max(max - min, 0.000001);
    });
  }
  return { positions, normals: vertexNormals(positions, index), index: Uint16Array.from(index) };
}
