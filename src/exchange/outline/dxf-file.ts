/** A DXF file as the objects that it holds, and which of them a person sees in the drawing. */
import type { Vec2 } from "../../core/model/types.ts";

/** One object of the file: its type, and after it the pairs of group code and value. */
export interface Entity {
  readonly type: string;
  readonly data: readonly Pair[];
  /** Of a polyline that keeps them as objects of their own. */
  readonly vertices: readonly Entity[];
}

export type Pair = readonly [code: string, value: string];

interface Block {
  readonly base: Vec2;
  readonly entities: readonly Entity[];
}

export interface DrawingFile {
  /** The number by which the header names the unit of length. */
  readonly unit: string;
  /** In the model, on layers that are switched on. */
  readonly shown: readonly Entity[];
  /** On sheets for the printer, or switched off. */
  readonly hidden: readonly Entity[];
  readonly blocks: ReadonlyMap<string, Block>;
}

/** Some programs write no sections at all. Whatever else there is explains the drawing or the program. */
const SECTIONS_WITH_SHAPES = new Set(["", "BLOCKS", "ENTITIES"]);

/** Flag of a block that only names a file. */
const IN_OTHER_FILE = 4;

export function readDXF(text: string): DrawingFile {
  const blocks = new Map<string, Block & { entities: Entity[] }>();
  // Whatever its settings say, this layer is never printed: programs keep the frames of their views there.
  const hiddenLayers = new Set(["defpoints"]);
  const shown: Entity[] = [];
  const hidden: Entity[] = [];
  let unit = "";
  let section = "";
  let block: Entity[] | undefined;

  const isHidden = (entity: Entity): boolean =>
    numberOf(entity, "67") === 1 || numberOf(entity, "60") === 1 || hiddenLayers.has(textOf(entity, "8").toLowerCase());
  for (const entity of entitiesOf(text)) {
    if (entity.type === "SECTION") {
      section = entity.data[0]?.[1] ?? "";
      const named = entity.data.findIndex(([, value]) => value === "$INSUNITS");
      if (named >= 0) unit = entity.data[named + 1]?.[1] ?? "";
    } else if (entity.type === "ENDSEC") section = "";
    else if (section === "TABLES") {
      // A negative colour switches a layer off, the first flag freezes it, and what isn't printed only helps to draw.
      const isOff = numberOf(entity, "62") < 0 || numberOf(entity, "70") & 1 || numberOf(entity, "290") === 0;
      if (entity.type === "LAYER" && isOff) hiddenLayers.add(nameOf(entity));
    } else if (!SECTIONS_WITH_SHAPES.has(section)) continue;
    else if (entity.type === "BLOCK") {
      block = [];
      const base = pointOf(entity, "10", "20").map((value) => value || 0) as [number, number];
      if (!(numberOf(entity, "70") & IN_OTHER_FILE)) blocks.set(nameOf(entity), { base, entities: block });
    } else if (entity.type === "ENDBLK") block = undefined;
    else if (block) {
      if (!isHidden(entity)) block.push(entity);
    } else (isHidden(entity) ? hidden : shown).push(entity);
  }
  return { unit, shown, hidden, blocks };
}

/** Of a layer or a block, also of the block that an insertion names. Capitals don't matter. */
export const nameOf = (entity: Entity): string => textOf(entity, "2").toLowerCase();

function* entitiesOf(text: string): Generator<Entity> {
  const rows = text.split("\n");
  let entity: { type: string; data: Pair[]; vertices: Entity[] } | undefined;
  let data: Pair[] | undefined;
  for (let row = 0; row + 1 < rows.length; row += 2) {
    const [code, value] = [rows[row]!.trim(), rows[row + 1]!.trim()];
    if (code !== "0") data?.push([code, value]);
    else if (value === "VERTEX" && entity) {
      data = [];
      entity.vertices.push({ type: value, data, vertices: [] });
    } else {
      if (entity) yield entity;
      data = [];
      entity = { type: value, data, vertices: [] };
    }
  }
  if (entity) yield entity;
}

/** The last value of a code counts. */
const textOf = ({ data }: Entity, code: string): string => data.findLast(([known]) => known === code)?.[1] ?? "";

/** Not a number when the object doesn't have it. */
export const numberOf = (entity: Entity, code: string): number => Number.parseFloat(textOf(entity, code));

export const pointOf = (entity: Entity, x: string, y: string): Vec2 => [numberOf(entity, x), numberOf(entity, y)];

/** Drawn on the back of the sheet, which turns its x round; only objects that are flat by nature are. */
export const isMirrored = (entity: Entity): boolean => numberOf(entity, "230") < 0 && FLAT.has(entity.type);
/** Drawn in a plane of its own, of which the sheet shows something else: a circle from the side is a line. */
export const isTilted = (entity: Entity): boolean =>
  Math.abs(numberOf(entity, "230")) < 0.999 && (FLAT.has(entity.type) || entity.type === "ELLIPSE");
const FLAT = new Set(["CIRCLE", "ARC", "LWPOLYLINE", "POLYLINE", "SOLID", "TRACE", "INSERT", "HATCH"]);

/** All points whose coordinates have these codes. */
export function pointsOf(entity: Entity, x: string, y: string): Vec2[] {
  const ys = numbersOf(entity, y);
  return numbersOf(entity, x).map((value, i) => [value, ys[i] ?? Number.NaN]);
}

/** All values of a code. */
export const numbersOf = ({ data }: Entity, code: string): number[] =>
  data.filter(([known]) => known === code).map(([, value]) => Number.parseFloat(value));
