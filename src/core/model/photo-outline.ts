/** The geometry behind a part traced on a photograph: outlines in shares of the photo, or in millimetres as [x, z]. */
import { isVector, isWithin } from "./checks.ts";
import { rounded } from "./numbers.ts";
import { Refusal } from "./refusal.ts";
import type { Hole, PhotoDraft, PhotoRegion, RecipeNode, Vec2 } from "./types.ts";

type Outline = readonly Vec2[];

export function distance(a: Vec2, b: Vec2): number {
  return Math.hypot(b[0] - a[0], b[1] - a[1]);
}

export function bounds(points: Outline): PhotoRegion {
  const xs = points.map(([x]) => x);
  const ys = points.map(([, y]) => y);
  const x = Math.min(...xs);
  const y = Math.min(...ys);
  return { x, y, w: Math.max(...xs) - x, h: Math.max(...ys) - y };
}

/** Each side of a closed outline, the last one leading back to the first point. */
function sides(points: Outline): [from: Vec2, to: Vec2][] {
  return points.map((point, index) => [point, points[(index + 1) % points.length]!]);
}

/** Negative for the other turning direction. */
export function signedArea(points: Outline): number {
  return sides(points).reduce((sum, [a, b]) => sum + a[0] * b[1] - b[0] * a[1], 0) / 2;
}

export function segmentDistance(point: Vec2, a: Vec2, b: Vec2): number {
  const along: Vec2 = [b[0] - a[0], b[1] - a[1]];
  const squared = along[0] ** 2 + along[1] ** 2 || 1;
  const t = ((point[0] - a[0]) * along[0] + (point[1] - a[1]) * along[1]) / squared;
  const nearest = Math.min(1, Math.max(0, t));
  return distance(point, [a[0] + nearest * along[0], a[1] + nearest * along[1]]);
}

export function inside([x, y]: Vec2, outline: Outline): boolean {
  let isInside = false;
  let [x1, y1] = outline.at(-1) ?? [0, 0];
  for (const [x2, y2] of outline) {
    if (y1 > y !== y2 > y && x < ((x2 - x1) * (y - y1)) / (y2 - y1) + x1) isInside = !isInside;
    [x1, y1] = [x2, y2];
  }
  return isInside;
}

/** Positive when c lies to one side of the line from a to b, negative on the other. */
export function cross(a: Vec2, b: Vec2, c: Vec2): number {
  return (b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0]);
}

const TOUCHING = 1e-10;

function sidesCross([a, b]: [Vec2, Vec2], [c, d]: [Vec2, Vec2]): boolean {
  const toC = cross(a, b, c);
  const toD = cross(a, b, d);
  const toA = cross(c, d, a);
  const toB = cross(c, d, b);
  const touches = (turn: number, point: Vec2, from: Vec2, to: Vec2) =>
    Math.abs(turn) < TOUCHING && segmentDistance(point, from, to) <= TOUCHING;
  return (
    (toC * toD < -TOUCHING && toA * toB < -TOUCHING) ||
    touches(toC, c, a, b) ||
    touches(toD, d, a, b) ||
    touches(toA, a, c, d) ||
    touches(toB, b, c, d)
  );
}

/** What is wrong with an outline, or an empty text. */
export function outlineError(points: unknown): string {
  if (!isOutline(points)) return "Obrys potřebuje 3 až 64 platných bodů.";
  if (Math.abs(signedArea(points)) < 1e-7) return "Obrys nemá plochu. Rozmísti body kolem dílu.";
  const all = sides(points);
  for (const [index, side] of all.entries()) {
    if (distance(...side) < 1e-5) return "Dva sousední body obrysu jsou příliš blízko.";
    // Neighbouring sides share a point, and the last side is a neighbour of the first.
    const others = all.slice(index + 2, index === 0 ? -1 : undefined);
    if (others.some((other) => sidesCross(side, other))) return "Obrys se kříží. Posuň nebo odeber křížící se body.";
  }
  return "";
}

function isOutline(points: unknown): points is Outline {
  return (
    Array.isArray(points) &&
    points.length >= 3 &&
    points.length <= 64 &&
    points.every((point) => isVector(point, 2, -1000, 1000))
  );
}

/** What is wrong with the round holes of an outline in millimetres, or an empty text. */
export function holesError(outline: Outline, holes: readonly Hole[]): string {
  if (!Array.isArray(holes) || holes.length > 12) return "Díl může mít nejvýše 12 otvorů.";
  for (const [index, hole] of (holes as readonly (Hole | null)[]).entries()) {
    if (!hole || !Number.isFinite(hole.x) || !Number.isFinite(hole.z) || !isWithin(hole.diameter, 1, 1000)) {
      return "Průměr otvoru musí být 1 až 1 000 mm.";
    }
    const centre: Vec2 = [hole.x, hole.z];
    const radius = hole.diameter / 2;
    if (!inside(centre, outline) || sides(outline).some(([a, b]) => segmentDistance(centre, a, b) < radius + 0.1)) {
      return "Otvor musí ležet uvnitř obrysu s okrajem nejméně 0,1 mm.";
    }
    const earlier = holes.slice(0, index);
    if (earlier.some(({ x, z, diameter }) => distance(centre, [x, z]) < radius + diameter / 2 + 0.1)) {
      return "Otvory se nesmí dotýkat nebo překrývat.";
    }
  }
  return "";
}

const START_REGION: PhotoRegion = { x: 0.15, y: 0.2, w: 0.7, h: 0.6 };

/** An outline to start from: "circle", "rounded", or for any other name the region's four corners. */
export function shapeOutline(shape: string, { x, y, w, h } = START_REGION, cornerRatio = 0.13): Vec2[] {
  if (shape === "circle") {
    return Array.from({ length: 48 }, (_, index) => ellipsePoint(x + w / 2, y + h / 2, w / 2, h / 2, index * 7.5));
  }
  if (shape !== "rounded") {
    return [
      [x, y],
      [x + w, y],
      [x + w, y + h],
      [x, y + h],
    ];
  }
  const rx = w * cornerRatio;
  const ry = h * cornerRatio;
  const corners: readonly Vec2[] = [
    [x + w - rx, y + ry],
    [x + w - rx, y + h - ry],
    [x + rx, y + h - ry],
    [x + rx, y + ry],
  ];
  return corners.flatMap(([cx, cy], corner) =>
    Array.from({ length: 6 }, (_, step) => ellipsePoint(cx, cy, rx, ry, -90 + 90 * corner + 18 * step)),
  );
}

function ellipsePoint(cx: number, cy: number, rx: number, ry: number, degrees: number): Vec2 {
  const angle = (degrees * Math.PI) / 180;
  return [cx + Math.cos(angle) * rx, cy + Math.sin(angle) * ry];
}

/** A photo's width and height in pixels. */
interface Pixels {
  readonly width: number;
  readonly height: number;
}

/** The frame that lies closest around a part, in pixels of its photo: its middle, its size and the way to its right side. */
interface PartFrame {
  readonly middle: Vec2;
  readonly size: Vec2;
  readonly right: Vec2;
}

/** In degrees; the others repeat these with the width and the depth swapped. */
const EVERY_TURN = Array.from({ length: 91 }, (_, index) => index - 45).map((degrees) => (degrees * Math.PI) / 180);

/**
 * The width and the depth of a part are what a calliper finds along its own sides, however it lies on the photo. An oval, which
 * has none, is measured along itself, and a round part as it lies.
 */
export function partFrame(outline: Outline, photo: Pixels): PartFrame {
  const points = outline.map(([x, y]): Vec2 => [x * photo.width, y * photo.height]);
  const asItLies = frameAt(points, 0);
  const long = 0.3 * Math.max(...asItLies.size);
  const turns = straightTurns(points, long);
  const frames = (turns.length ? turns : EVERY_TURN).map((turn) => frameAt(points, turn));
  const closest = frames.reduce((best, frame) => (frame.excess < best.excess ? frame : best));
  // What was traced in short pieces is never quite exact.
  const doubt = sides(points).some((side) => distance(...side) >= long) ? 1 : 1.02;
  const hasTurn = turns.length || isOval(points, closest);
  return hasTurn && doubt * closest.excess < asItLies.excess ? closest : asItLies;
}

function frameAt(points: Outline, turn: number): PartFrame & { excess: number } {
  const right: Vec2 = [Math.cos(turn), Math.sin(turn)];
  const { x, y, w, h } = bounds(points.map((point) => turnedBack(point, right)));
  const middle = turnedBack([x + w / 2, y + h / 2], [right[0], -right[1]]);
  // Where several fit alike, as around a triangle, the part is turned the least.
  return { middle, right, size: [w, h], excess: w * h * (1 + 0.02 * Math.abs(turn)) };
}

/** How the sides lie that are long enough for a calliper, also where one was traced in several pieces. */
function straightTurns(points: Outline, long: number): number[] {
  return points.flatMap((from, index) => {
    const onwards = [...points.slice(index + 1), ...points.slice(0, index)];
    const bend = onwards.findIndex((to, count) =>
      onwards.slice(0, count).some((point) => segmentDistance(point, from, to) > long / 30),
    );
    const ends = [onwards[0]!, onwards.at(bend - 1)!].filter((to) => distance(from, to) >= long);
    return ends.map((to) => {
      const angle = Math.atan2(to[1] - from[1], to[0] - from[0]);
      return angle - Math.round(angle / (Math.PI / 2)) * (Math.PI / 2);
    });
  });
}

/** Also a link of two eyes with a short neck; a triangle, which fills half of its frame, is none. */
const isOval = (points: Outline, { size: [w, h] }: PartFrame): boolean =>
  Math.max(w, h) > 1.2 * Math.min(w, h) && Math.abs(signedArea(points)) > 0.55 * w * h;

const turnedBack = ([x, y]: Vec2, [cos, sin]: Vec2): Vec2 => [x * cos + y * sin, y * cos - x * sin];

/** The traced outline in millimetres: centred, upright, and exactly as wide and deep as the draft says. */
function physicalOutline({ outline, width, depth }: PhotoDraft, photo: Pixels): Vec2[] {
  refuse(outlineError(outline));
  const points = outline ?? [];
  const { w, h } = bounds(points);
  if (w < 0.005 || h < 0.005) throw new Refusal("Obrys je příliš úzký.");
  const { middle, size, right } = partFrame(points, photo);
  return points.map(([x, y]) => {
    const [u, v] = turnedBack([x * photo.width - middle[0], y * photo.height - middle[1]], right);
    return [rounded((u / size[0]) * width, 9), rounded((v / size[1]) * depth, 9)];
  });
}

function refuse(error: string): void {
  if (error) throw new Refusal(error);
}

/** The outline's real size, taken from two points of the photo whose distance is known in millimetres. */
export function calibrationSize(
  outline: Outline,
  points: Outline,
  known: number,
  imageWidth: number,
  imageHeight: number,
): { width: number; depth: number } {
  const [from, to] = points;
  if (!from || !to || points.length !== 2 || !(known > 0 && known <= 1000)) {
    throw new Refusal("Označ dva body a zadej jejich vzdálenost v mm.");
  }
  const pixels = Math.hypot((to[0] - from[0]) * imageWidth, (to[1] - from[1]) * imageHeight);
  if (pixels < 5) throw new Refusal("Body měření jsou příliš blízko.");
  const { size } = partFrame(outline, { width: imageWidth, height: imageHeight });
  const millimetres = (length: number) => Math.round(length * (known / pixels) * 100) / 100;
  return { width: millimetres(size[0]), depth: millimetres(size[1]) };
}

/** How the part of a draft is built: the outline raised to its height, or a block with a pocket of that shape. */
export function photoRecipe(draft: PhotoDraft, photo: Pixels = { width: 1, height: 1 }): RecipeNode {
  const { width, depth, height, holes = [], clearance, wall = 0, floor = 0 } = draft;
  if (![width, depth, height].every((length) => isWithin(length, 1, 1000))) {
    throw new Refusal("Doplň šířku, hloubku a výšku v rozsahu 1 až 1 000 mm.");
  }
  const points = physicalOutline(draft, photo);
  // A crossing too small to be seen in shares of the photo can be large enough in millimetres.
  refuse(outlineError(points));
  refuse(holesError(points, holes));
  if (draft.intent !== "holder") return { kind: "photo-profile", points, height, holes };

  if (!isWithin(wall, 1, 20) || !isWithin(floor, 1, 20)) throw new Refusal("Stěna a dno držáku musí mít 1 až 20 mm.");
  const around = 2 * (clearance + wall);
  const size = [width + around, height + floor, depth + around] as const;
  if (!isVector(size, 3, 0, 1000)) throw new Refusal("Držák přesahuje maximální rozměr 1 000 mm.");
  if (holes.length) throw new Refusal("Otvory pro držák přidej až v editoru. Odeber je z obrysu.");
  return {
    kind: "boolean",
    op: "cut",
    left: { kind: "primitive", type: "box", size },
    // The pocket stands one millimetre out of the block, so that no thin skin is left over it.
    right: {
      kind: "transform",
      source: { kind: "photo-profile", points, height: height + 1, offset: clearance, holes: [] },
      pos: [0, floor / 2 + 0.5, 0],
      rot: [0, 0, 0],
    },
  };
}

/** Maps the unit square onto four corners of a flat surface on the photo, given from the top left clockwise. */
export function homography(corners: Outline): (u: number, v: number) => Vec2 {
  if (corners.length !== 4 || outlineError(corners)) {
    throw new Refusal("Vyber čtyři rohy rovinné plochy po směru hodin.");
  }
  const turns = corners.map((corner, index) =>
    Math.sign(cross(corner, corners[(index + 1) % 4]!, corners[(index + 2) % 4]!)),
  );
  if (!turns[0] || turns.some((turn) => turn !== turns[0])) throw new Refusal("Rohy musí tvořit vypouklý čtyřúhelník.");

  const [a, b, c, d] = corners as [Vec2, Vec2, Vec2, Vec2];
  const opposite = cross(b, c, d);
  if (Math.abs(opposite) < 1e-14) throw new Refusal("Rohy jsou příliš blízko.");
  // How far away b and d are, with a at the distance 1.
  const [awayB, awayD] = [cross(a, c, d) / opposite, cross(a, b, c) / opposite];
  return (u, v) => {
    const [ofA, ofB, ofD] = [1 - u - v, u * awayB, v * awayD];
    const at = (axis: 0 | 1) => (ofA * a[axis] + ofB * b[axis] + ofD * d[axis]) / (ofA + ofB + ofD);
    return [at(0), at(1)];
  };
}
