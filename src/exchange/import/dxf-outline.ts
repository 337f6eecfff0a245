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

const CIRCLE_POINTS = 64;

export function outlineFromDXF(text: string): ImportedOutline {
  const points = largest(shapesIn(entitiesOf(text)));
  if (!points) throw new Refusal("V DXF jsem nenašel uzavřený obrys (LWPOLYLINE, CIRCLE nebo spojené čáry).");
  return { points, mm: true };
}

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

function* shapesIn(entities: Iterable<Entity>): Generator<readonly Vec2[]> {
  const lines: Line[] = [];
  let vertices: Vec2[] = [];
  for (const { type, data } of entities) {
    if (type === "LWPOLYLINE") yield polyline(data);
    else if (type === "CIRCLE") yield circle(data);
    else if (type === "LINE") lines.push([pointOf(data, "10", "20"), pointOf(data, "11", "21")]);
    else if (type === "VERTEX") vertices.push(pointOf(data, "10", "20"));
    else if (type === "SEQEND") {
      yield vertices;
      vertices = [];
    }
  }
  yield closedChain(lines);
}

function polyline(data: Entity["data"]): Vec2[] {
  const points: Vec2[] = [];
  let x: number | undefined;
  for (const [code, value] of data) {
    if (code === "10") x = Number.parseFloat(value);
    if (code !== "20" || x === undefined) continue;
    points.push([x, 0 - Number.parseFloat(value)]);
    x = undefined;
  }
  return points;
}

function circle(data: Entity["data"]): Vec2[] {
  const [x, y] = pointOf(data, "10", "20");
  const radius = numberOf(data, "40");
  return Array.from({ length: CIRCLE_POINTS }, (_, i): Vec2 => {
    const angle = (2 * Math.PI * i) / CIRCLE_POINTS;
    return [x + Math.cos(angle) * radius, y + Math.sin(angle) * radius];
  });
}

/** The last value of a code counts. */
const numberOf = (data: Entity["data"], code: string) =>
  Number.parseFloat(data.findLast(([known]) => known === code)?.[1] ?? "");

/** The file's y grows upwards. */
const pointOf = (data: Entity["data"], x: string, y: string): Vec2 => [numberOf(data, x), 0 - numberOf(data, y)];

const keyOf = ([x, y]: Vec2) => `${Math.round(x * 1000)},${Math.round(y * 1000)}`;

/** The lines that follow from the first one of the file, when they lead back to it. */
function closedChain(lines: readonly Line[]): Vec2[] {
  const { value: points } = chains(lines, keyOf).next();
  if (!points || points.length < 4) return [];
  const last = points.pop();
  return keyOf(last) === keyOf(points[0]) ? points : [];
}
