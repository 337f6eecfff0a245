/** What a single object of a DXF file draws, as points in the order of drawing. */
import { CatmullRomCurve3, Vector3, Vector4 } from "three";
import { NURBSCurve } from "three/addons/curves/NURBSCurve.js";
import type { Vec2 } from "../../core/model/types.ts";
import { type Entity, numberOf, numbersOf, pointOf, pointsOf } from "./dxf-file.ts";
import type { Stroke } from "./found-outline.ts";

const CIRCLE_POINTS = 64;
/** The fewest and the most points of a whole turn of other arcs. */
const [COARSE, FINE] = [32, 1024];
/** The points between two knots of a spline. */
const SPLINE_POINTS = 16;

/** Nothing for an object that draws no line. Damaged numbers give points that aren't any. */
export const strokeOf = (entity: Entity, step: number): Stroke | undefined => CURVES.get(entity.type)?.(entity, step);

/** The step is how far from the tangent at a point of an arc the next one may lie. */
const CURVES = new Map<string, (entity: Entity, step: number) => Stroke | undefined>([
  ["LINE", (entity) => ({ points: [pointOf(entity, "10", "20"), pointOf(entity, "11", "21")], isClosed: false })],
  ["CIRCLE", (entity) => curved(circleOf(entity), 0, 2 * Math.PI, CIRCLE_POINTS)],
  ["ARC", arc],
  ["ELLIPSE", ellipse],
  ["LWPOLYLINE", (entity, step) => polyline(entity, lightVertices(entity), step)],
  ["POLYLINE", (entity, step) => polyline(entity, heavyVertices(entity), step)],
  ["SPLINE", spline],
  // Its last two corners change places: the shape is a bow tie otherwise.
  ["SOLID", (entity) => face(entity, [0, 1, 3, 2])],
  ["TRACE", (entity) => face(entity, [0, 1, 3, 2])],
  ["3DFACE", (entity) => face(entity, [0, 1, 2, 3])],
]);

/** Its edges are lines of their own: a part may be made of many faces, and its outline is the way round all of them. */
const face = (entity: Entity, corners: readonly number[]): Stroke => ({
  points: [...corners, 0].map((i) => cornerOf(entity, i)),
  isClosed: false,
});

const cornerOf = (entity: Entity, i: number): Vec2 => pointOf(entity, `1${i}`, `2${i}`);

const radians = (degrees: number): number => (degrees * Math.PI) / 180;

interface Ellipse {
  readonly centre: Vec2;
  /** From the centre to where the turn begins, and to a quarter of it. */
  readonly axes: readonly [Vec2, Vec2];
}

function circleOf(entity: Entity): Ellipse {
  const radius = numberOf(entity, "40");
  const axes = [
    [radius, 0],
    [0, radius],
  ] as const;
  return { centre: pointOf(entity, "10", "20"), axes };
}

function arc(entity: Entity, step: number): Stroke {
  const [from, to] = [radians(numberOf(entity, "50")), radians(numberOf(entity, "51"))];
  return curved(circleOf(entity), from, to, turnPoints(numberOf(entity, "40"), step));
}

function ellipse(entity: Entity, step: number): Stroke {
  const [x, y] = pointOf(entity, "11", "21");
  const ratio = numberOf(entity, "40") * (numberOf(entity, "230") < 0 ? -1 : 1);
  const axes = [
    [x, y],
    [-y * ratio, x * ratio],
  ] as const;
  const [from, to] = [numberOf(entity, "41") || 0, numberOf(entity, "42") || 2 * Math.PI];
  return curved({ centre: pointOf(entity, "10", "20"), axes }, from, to, turnPoints(Math.hypot(x, y), step));
}

/**
 * How many points a whole turn needs, so that each lies a step beside the tangent of the one before. In eighths, so that
 * a half or a quarter circle is as wide as it should be.
 */
function turnPoints(radius: number, step: number): number {
  const needed = 8 * Math.ceil(Math.PI / 4 / Math.acos(Math.max(-1, 1 - step / radius)));
  return Math.min(FINE, Math.max(COARSE, needed || COARSE));
}

/** From one angle to the other. A whole turn has no repeated end. */
function curved(
  { centre: [x, y], axes: [[ax, ay], [bx, by]] }: Ellipse,
  from: number,
  to: number,
  points: number,
): Stroke {
  const turn = to - from > 0 ? to - from : to - from + 2 * Math.PI;
  const isClosed = turn > 2 * Math.PI - 1e-6;
  const count = Math.max(2, Math.ceil((turn / (2 * Math.PI)) * points - 1e-6));
  const at = (_: unknown, i: number): Vec2 => {
    const angle = from + (turn * i) / count;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    return [x + cos * ax + sin * bx, y + cos * ay + sin * by];
  };
  return { points: Array.from({ length: isClosed ? count : count + 1 }, at), isClosed };
}

interface Vertex {
  readonly at: Vec2;
  /** A quarter of the angle of the arc to the next vertex, as its tangent; 0 is a straight side. */
  readonly bulge: number;
}

function lightVertices({ data }: Entity): Vertex[] {
  const vertices: { at: Vec2; bulge: number }[] = [];
  let x: number | undefined;
  for (const [code, value] of data) {
    const number = Number.parseFloat(value);
    if (code === "10") x = number;
    else if (code === "20" && x !== undefined) {
      vertices.push({ at: [x, number], bulge: 0 });
      x = undefined;
    } else if (code === "42") {
      const vertex = vertices.at(-1);
      if (vertex) vertex.bulge = number || 0;
    }
  }
  return vertices;
}

/** Flags of a polyline. */
const CLOSED = 1;
const NET_OF_FACES = 16 | 64;
/** Flag of a vertex that only bends the curve beside it. */
const FRAME = 16;

function heavyVertices(entity: Entity): Vertex[] {
  if (numberOf(entity, "70") & NET_OF_FACES) return [];
  return entity.vertices
    .filter((vertex) => !(numberOf(vertex, "70") & FRAME))
    .map((vertex) => ({ at: pointOf(vertex, "10", "20"), bulge: numberOf(vertex, "42") || 0 }));
}

/** With the points of the arcs between its vertices. */
function polyline(entity: Entity, vertices: readonly Vertex[], step: number): Stroke | undefined {
  const flags = numberOf(entity, "70");
  // An arc after the last vertex leads back to the first.
  const isClosed = Number.isNaN(flags) ? Boolean(vertices.at(-1)?.bulge) || "unsaid" : Boolean(flags & CLOSED);
  const points = vertices.flatMap(({ at, bulge }, i) => {
    const to = vertices[i + 1]?.at ?? (isClosed === true ? vertices[0]!.at : at);
    if (!bulge || (at[0] === to[0] && at[1] === to[1])) return [at];
    const angle = 4 * Math.atan(bulge);
    // The centre lies beside the middle of the straight way, to its left for a positive bulge.
    const beside = (1 - bulge ** 2) / (4 * bulge);
    const [dx, dy] = [to[0] - at[0], to[1] - at[1]];
    const centre: Vec2 = [(at[0] + to[0]) / 2 - dy * beside, (at[1] + to[1]) / 2 + dx * beside];
    const round = turnPoints(Math.hypot(at[0] - centre[0], at[1] - centre[1]), step);
    const count = Math.max(2, Math.ceil((Math.abs(angle) / (2 * Math.PI)) * round));
    return Array.from({ length: count }, (_, k) => turnedAround(centre, at, (angle * k) / count));
  });
  return points.length ? { points, isClosed, width: widthOf(entity) } : undefined;
}

/** The whole line has one, or each vertex two of its own. */
const widthOf = (entity: Entity): number =>
  [entity, ...entity.vertices]
    .flatMap((part) => ["40", "41", "43"].flatMap((code) => numbersOf(part, code)))
    .reduce((widest, width) => Math.max(widest, width || 0), 0);

function turnedAround([cx, cy]: Vec2, [x, y]: Vec2, angle: number): Vec2 {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return [cx + cos * (x - cx) - sin * (y - cy), cy + sin * (x - cx) + cos * (y - cy)];
}

/** The curve that the control points and knots define; without them one through the points that it was drawn by. */
function spline(entity: Entity): Stroke | undefined {
  const controls = pointsOf(entity, "10", "20");
  if (!controls.length) return throughPoints(pointsOf(entity, "11", "21"), numberOf(entity, "70"));
  const degree = numberOf(entity, "71");
  const knots = numbersOf(entity, "40");
  const isSound = degree >= 1 && knots.length === controls.length + degree + 1;
  if (!isSound || !knots.every((knot, i) => i === 0 || knot >= knots[i - 1]!)) return undefined;
  const weights = numbersOf(entity, "41");
  const weighted = controls.map(([x, y], i) => new Vector4(x, y, 0, weights[i] ?? 1));
  const curve = new NURBSCurve(degree, knots, weighted, degree, controls.length);
  const [start, end] = [knots[degree]!, knots[controls.length]!];
  const points: Vec2[] = [];
  for (let knot = degree; knot < controls.length; knot++) {
    const [from, to] = [knots[knot]!, knots[knot + 1]!];
    if (from === to) continue;
    for (let i = points.length ? 1 : 0; i <= SPLINE_POINTS; i++) {
      const { x, y } = curve.getPoint((from + ((to - from) * i) / SPLINE_POINTS - start) / (end - start));
      points.push([x, y]);
    }
  }
  return points.length ? { points, isClosed: false } : undefined;
}

function throughPoints(points: readonly Vec2[], flags: number): Stroke | undefined {
  if (points.length < 2) return undefined;
  const isClosed = Boolean(flags & CLOSED);
  const curve = new CatmullRomCurve3(
    points.map(([x, y]) => new Vector3(x, y, 0)),
    isClosed,
  );
  return { points: curve.getPoints(points.length * SPLINE_POINTS).map(({ x, y }): Vec2 => [x, y]), isClosed };
}
