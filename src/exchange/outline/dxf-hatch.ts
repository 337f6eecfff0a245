/** The edge of a filled area of a DXF file, as the objects that would draw it. Some programs write a shape only so. */
import type { Entity, Pair } from "./dxf-file.ts";

/** Flag of an edge that is a polyline. */
const POLYLINE = 2;

export function edgesOf({ data }: Entity): Entity[] {
  const first = data.findIndex(([code]) => code === "91");
  // The style ends the edges; after it come points to which the filling spreads.
  const end = data.findIndex(([code], i) => i > first && code === "75");
  if (first < 0) return [];
  return partsOf(data.slice(first, end < 0 ? undefined : end), "92").flatMap((edge) => {
    if (Number(edge[0]?.[1]) & POLYLINE) return [object("LWPOLYLINE", renamed(edge, { 73: "70" }))];
    return partsOf(edge, "72").flatMap((piece) => PIECES[Number(piece[0]?.[1])]?.(piece.slice(1)) ?? []);
  });
}

/** Each from a pair with this code up to the next. */
function partsOf(data: readonly Pair[], code: string): Pair[][] {
  const parts: Pair[][] = [];
  for (const pair of data) {
    if (pair[0] === code) parts.push([pair]);
    else parts.at(-1)?.push(pair);
  }
  return parts;
}

const object = (type: string, data: readonly Pair[]): Entity => ({ type, data, vertices: [] });

const renamed = (data: readonly Pair[], codes: Readonly<Record<string, string>>): Pair[] =>
  data.map(([code, value]) => [codes[code] ?? code, value]);

/** By the number that the file has for each. */
const PIECES: Readonly<Record<number, (data: Pair[]) => Entity>> = {
  1: (data) => object("LINE", data),
  2: (data) => object("ARC", turned(data)),
  3: (data) => object("ELLIPSE", renamed(turned(data), { 50: "41", 51: "42" }).map(inRadians)),
  4: (data) => object("SPLINE", renamed(data, { 94: "71", 42: "41" })),
};

/** The angles of an arc that runs clockwise are counted clockwise. */
function turned(data: Pair[]): Pair[] {
  const isClockwise = data.some(([code, value]) => code === "73" && Number(value) === 0);
  if (!isClockwise) return data;
  return data.map(([code, value]) => {
    if (code === "50") return ["51", String(360 - Number(value))];
    return code === "51" ? ["50", String(360 - Number(value))] : [code, value];
  });
}

const inRadians = ([code, value]: Pair): Pair =>
  code === "41" || code === "42" ? [code, String((Number(value) * Math.PI) / 180)] : [code, value];
