import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { chains } from "../chains.ts";
import { type ImportedOutline, largest } from "./outline.ts";

/** One object of the file: its type, and after it the pairs of group code and value. */
interface Entity {
  readonly type: string;
  readonly data: [code: string, value: string][];
}

type Line = readonly [from: Vec2, to: Vec2];
type Place = (point: Vec2) => Vec2;

const CIRCLE_POINTS = 64;
/** Blocks may stand within blocks. */
const DEEPEST = 8;

/** Millimetres in the units that a file's header can name. */
const UNITS = new Map([
  ["1", 25.4],
  ["2", 304.8],
  ["4", 1],
  ["5", 10],
  ["6", 1000],
]);

export function outlineFromDXF(text: string): ImportedOutline {
  const { unit, blocks, drawing } = contentOf(text);
  const points = largest(shapesIn(drawing, blocks));
  if (!points) throw new Refusal("V DXF jsem nenašel uzavřený obrys (LWPOLYLINE, CIRCLE nebo spojené čáry).");
  const factor = UNITS.get(unit);
  const scaled = factor === undefined || factor === 1 ? points : points.map(([x, y]): Vec2 => [x * factor, y * factor]);
  return { points: scaled, mm: true, ...(factor === undefined && { isGuess: true }) };
}

type Blocks = ReadonlyMap<string, readonly Entity[]>;

function contentOf(text: string): { unit: string; blocks: Blocks; drawing: readonly Entity[] } {
  const blocks = new Map<string, Entity[]>();
  const drawing: Entity[] = [];
  let unit = "";
  let block: Entity[] | undefined;
  for (const entity of entitiesOf(text)) {
    const { type, data } = entity;
    if (type === "SECTION") {
      const named = data.findIndex(([, value]) => value === "$INSUNITS");
      if (named >= 0) unit = data[named + 1]?.[1] ?? "";
    } else if (type === "BLOCK") {
      block = [];
      blocks.set(data.find(([code]) => code === "2")?.[1] ?? "", block);
    } else if (type === "ENDBLK") block = undefined;
    else (block ?? drawing).push(entity);
  }
  // A file may hold nothing but blocks.
  return { unit, blocks, drawing: drawing.some(({ type }) => isDrawn(type)) ? drawing : [...blocks.values()].flat() };
}

const DRAWN = new Set(["LWPOLYLINE", "CIRCLE", "LINE", "ARC", "VERTEX", "INSERT"]);
const isDrawn = (type: string): boolean => DRAWN.has(type);

function* entitiesOf(text: string): Generator<Entity> {
  const rows = text.split("\n");
  let entity: Entity | undefined;
  for (let row = 0; row + 1 < rows.length; row += 2) {
    const [code, value] = [rows[row]!.trim(), rows[row + 1]!.trim()];
    if (code === "0") {
      if (entity) yield entity;
      entity = { type: value, data: [] };
    } else entity?.data.push([code, value]);
  }
  if (entity) yield entity;
}

/** With y downwards, as the sketch has it. */
function* shapesIn(entities: readonly Entity[], blocks: Blocks): Generator<readonly Vec2[]> {
  const lines: Line[] = [];
  yield* shapesOf(entities, blocks, ([x, y]) => [x, 0 - y], lines, 0);
  yield closedChain(lines);
}

function* shapesOf(
  entities: readonly Entity[],
  blocks: Blocks,
  place: Place,
  lines: Line[],
  depth: number,
): Generator<readonly Vec2[]> {
  let vertices: Vertex[] = [];
  for (const { type, data } of entities) {
    if (type === "LWPOLYLINE") yield rounded(polyline(data)).map(place);
    else if (type === "CIRCLE") yield arc(data, 0, 360).slice(0, -1).map(place);
    else if (type === "LINE") lines.push([place(pointOf(data, "10", "20")), place(pointOf(data, "11", "21"))]);
    else if (type === "ARC") {
      const points = arc(data, numberOf(data, "50"), numberOf(data, "51")).map(place);
      for (const [i, point] of points.slice(1).entries()) lines.push([points[i]!, point]);
    } else if (type === "VERTEX") vertices.push({ at: pointOf(data, "10", "20"), bulge: numberOf(data, "42") || 0 });
    else if (type === "SEQEND") {
      yield rounded(vertices).map(place);
      vertices = [];
    } else if (type === "INSERT" && depth < DEEPEST) {
      const block = blocks.get(data.find(([code]) => code === "2")?.[1] ?? "") ?? [];
      yield* shapesOf(block, blocks, (point) => place(inserted(data, point)), lines, depth + 1);
    }
  }
}

/** A point of a block where the drawing puts it: scaled, turned and moved. */
function inserted(data: Entity["data"], [x, y]: Vec2): Vec2 {
  const [scaleX, scaleY] = [numberOf(data, "41") || 1, numberOf(data, "42") || 1];
  const angle = ((numberOf(data, "50") || 0) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [toX, toY] = pointOf(data, "10", "20");
  return [toX + cos * x * scaleX - sin * y * scaleY, toY + sin * x * scaleX + cos * y * scaleY];
}

interface Vertex {
  readonly at: Vec2;
  /** A quarter of the angle of the arc to the next vertex, as its tangent; 0 is a straight side. */
  readonly bulge: number;
}

function polyline(data: Entity["data"]): Vertex[] {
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

/** The points of a polyline, with those of its arcs between the vertices. */
const rounded = (vertices: readonly Vertex[]): Vec2[] =>
  vertices.flatMap(({ at, bulge }, i) => {
    const to = vertices[(i + 1) % vertices.length]!.at;
    if (!bulge || (at[0] === to[0] && at[1] === to[1])) return [at];
    const angle = 4 * Math.atan(bulge);
    // The centre lies beside the middle of the straight way, to its left for a positive bulge.
    const beside = (1 - bulge ** 2) / (4 * bulge);
    const [dx, dy] = [to[0] - at[0], to[1] - at[1]];
    const centre: Vec2 = [(at[0] + to[0]) / 2 - dy * beside, (at[1] + to[1]) / 2 + dx * beside];
    const count = Math.max(2, Math.ceil((Math.abs(angle) / (2 * Math.PI)) * CIRCLE_POINTS));
    return Array.from({ length: count }, (_, step) => turnedAround(centre, at, (angle * step) / count));
  });

function turnedAround([cx, cy]: Vec2, [x, y]: Vec2, angle: number): Vec2 {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  return [cx + cos * (x - cx) - sin * (y - cy), cy + sin * (x - cx) + cos * (y - cy)];
}

/** From one angle to the other in degrees, both ends included. */
function arc(data: Entity["data"], from: number, to: number): Vec2[] {
  const [x, y] = pointOf(data, "10", "20");
  const radius = numberOf(data, "40");
  const turn = to > from ? to - from : to - from + 360;
  const count = Math.max(2, Math.ceil((turn / 360) * CIRCLE_POINTS));
  return Array.from({ length: count + 1 }, (_, i): Vec2 => {
    const angle = ((from + (turn * i) / count) * Math.PI) / 180;
    return [x + Math.cos(angle) * radius, y + Math.sin(angle) * radius];
  });
}

/** The last value of a code counts. */
const numberOf = (data: Entity["data"], code: string) =>
  Number.parseFloat(data.findLast(([known]) => known === code)?.[1] ?? "");

const pointOf = (data: Entity["data"], x: string, y: string): Vec2 => [numberOf(data, x), numberOf(data, y)];

const keyOf = ([x, y]: Vec2) => `${Math.round(x * 1000)},${Math.round(y * 1000)}`;

/** The largest loop of lines and arcs that lead back to their beginning. */
function closedChain(lines: readonly Line[]): readonly Vec2[] {
  const loops: Vec2[][] = [];
  for (const points of chains(lines, keyOf)) {
    if (points.length < 4) continue;
    const last = points.pop()!;
    if (keyOf(last) === keyOf(points[0]!)) loops.push(points);
  }
  return largest(loops) ?? [];
}
