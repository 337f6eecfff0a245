/** The outline of the part in a DXF drawing. */
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { strokeOf } from "./dxf-curves.ts";
import {
  type DrawingFile,
  type Entity,
  isMirrored,
  isTilted,
  nameOf,
  numberOf,
  pointOf,
  pointsOf,
  readDXF,
} from "./dxf-file.ts";
import { edgesOf } from "./dxf-hatch.ts";
import { type FoundOutline, foundOutline, type LeftOut, type Stroke, type Writing } from "./found-outline.ts";
import { CURVE_STEP, type ImportedOutline } from "./outline.ts";

/** Of all lines together, also those of blocks that are inserted again and again. */
const MOST_POINTS = 400_000;
/** Of blocks within blocks. */
const DEEPEST = 100;

/** Millimetres in the units that a file's header can name. */
const UNITS = new Map([
  ["1", 25.4],
  ["2", 304.8],
  ["4", 1],
  ["5", 10],
  ["6", 1000],
  ["9", 0.0254],
  ["10", 914.4],
  ["13", 0.001],
  ["14", 100],
]);

/** Objects that explain the part and don't belong to it. */
const EXPLANATIONS = new Set([
  ...["TEXT", "MTEXT", "ATTRIB", "ATTDEF", "LEADER", "MULTILEADER", "TOLERANCE", "ACAD_TABLE"],
  ...["DIMENSION", "ARC_DIMENSION", "LARGE_RADIAL_DIMENSION", "POINT", "XLINE", "RAY"],
  ...["VIEWPORT", "IMAGE", "WIPEOUT", "OLEFRAME", "OLE2FRAME", "SEQEND", "ENDSEC", "EOF"],
]);

/** What a file begins with whose numbers are no text. */
const BINARY = /^.{0,20}Binary DXF/;

export function outlineFromDXF(text: string): ImportedOutline {
  if (BINARY.test(text))
    throw new Refusal("DXF je uložené binárně. Ulož ho z původního programu jako textové (ASCII).");
  const file = readDXF(text);
  const factor = UNITS.get(file.unit);
  const step = CURVE_STEP / (factor ?? 1);
  const drawing = drawn(file.shown, file.blocks, step);
  const found = drawing.strokes.length
    ? foundOutline(drawing.strokes, drawing.leftOut, drawing.writings)
    : hiddenOutline(file, step);
  if (!found) throw new Refusal("V DXF jsem nenašel uzavřený obrys (LWPOLYLINE, CIRCLE nebo spojené čáry).");
  return {
    ...found,
    points: factor && factor !== 1 ? found.points.map(([x, y]): Vec2 => [x * factor, y * factor]) : found.points,
    mm: true,
    doubt: found.doubt ?? (factor ? undefined : "soubor neuvádí jednotky"),
  };
}

/** A file may hold nothing but blocks, or have everything on a sheet for the printer. */
function hiddenOutline({ blocks, hidden }: DrawingFile, step: number): FoundOutline | undefined {
  // These marks stand before what the program made for itself, such as the lines of a dimension and their arrows.
  const named = [...blocks].filter(([name]) => !/^[*_]/.test(name));
  for (const entities of [named.flatMap(([, block]) => block.entities), hidden]) {
    const found = foundOutline(drawn(entities, blocks, step).strokes);
    if (found) return { ...found, doubt: found.doubt ?? "je z části výkresu, která není vidět" };
  }
  return undefined;
}

type Place = (point: Vec2) => Vec2;

/** How much longer a line becomes there, on the whole. */
function scaleOf(place: Place): number {
  const [[x, y], [ax, ay], [bx, by]] = [place([0, 0]), place([1, 0]), place([0, 1])];
  return Math.sqrt(Math.abs((ax - x) * (by - y) - (ay - y) * (bx - x)));
}

interface Drawing {
  readonly strokes: readonly Stroke[];
  readonly leftOut: readonly LeftOut[];
  readonly writings: readonly Writing[];
}

/** Everything where it is seen, with y downwards, as the sketch has it. */
function drawn(entities: readonly Entity[], blocks: DrawingFile["blocks"], step: number): Drawing {
  const strokes: Stroke[] = [];
  const leftOut: LeftOut[] = [];
  const writings: Writing[] = [];
  const around = new Set<string>();
  let size = 0;

  function count(more: number): void {
    size += more;
    if (size > MOST_POINTS || around.size > DEEPEST) {
      throw new Refusal("Výkres je příliš složitý. Ulož do DXF jen obrys dílu.");
    }
  }

  function add(entity: Entity, outer: Place): void {
    if (isTilted(entity)) {
      leftOut.push(unread(entity, outer));
      return;
    }
    const place: Place = isMirrored(entity) ? ([x, y]) => outer([0 - x, y]) : outer;
    const stroke = strokeOf(entity, step);
    const points = stroke?.points.map(place) ?? [];
    count(1 + points.length);
    if (stroke && areSound(points)) strokes.push({ ...stroke, points, width: (stroke.width ?? 0) * scaleOf(place) });
    else if (entity.type === "INSERT") insert(entity, place);
    else if (entity.type === "TEXT" || entity.type === "MTEXT") {
      writings.push({ at: place(pointOf(entity, "10", "20")), height: numberOf(entity, "40") * scaleOf(place) });
    } else if (entity.type === "HATCH") for (const edge of edgesOf(entity)) add(edge, place);
    else if (!EXPLANATIONS.has(entity.type)) leftOut.push(unread(entity, place));
  }

  function insert(entity: Entity, place: Place): void {
    const name = nameOf(entity);
    const block = blocks.get(name);
    if (!block) {
      leftOut.push({ what: "chybí v něm blok z jiného souboru" });
      return;
    }
    if (around.has(name)) throw new Refusal("V DXF je blok, který obsahuje sám sebe. Ulož do něj jen obrys dílu.");
    around.add(name);
    for (const inserted of insertions(entity, block.base)) {
      count(1);
      for (const part of block.entities) add(part, (point) => place(inserted(point)));
    }
    around.delete(name);
  }

  for (const entity of entities) add(entity, ([x, y]) => [x, 0 - y]);
  return { strokes, leftOut, writings };
}

/** Where a point of a block lies in the drawing: scaled, turned and moved, once for each place of a grid of them. */
function* insertions(entity: Entity, [baseX, baseY]: Vec2): Generator<Place> {
  const [scaleX, scaleY] = [numberOf(entity, "41") || 1, numberOf(entity, "42") || 1];
  const angle = ((numberOf(entity, "50") || 0) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  const [toX, toY, across, down] = ["10", "20", "44", "45"].map((code) => numberOf(entity, code) || 0) as Four;
  const [columns, rows] = [numberOf(entity, "70") || 1, numberOf(entity, "71") || 1];
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) {
      yield (point) => {
        const x = (point[0] - baseX) * scaleX + column * across;
        const y = (point[1] - baseY) * scaleY + row * down;
        return [toX + cos * x - sin * y, toY + sin * x + cos * y];
      };
    }
  }
}

type Four = [number, number, number, number];

const areSound = (points: readonly Vec2[]): boolean => points.every((point) => point.every(Number.isFinite));

function unread(entity: Entity, place: Place): LeftOut {
  const points = pointsOf(entity, "10", "20").map(place);
  return { ...(points.length > 1 && areSound(points) && { points }), what: `chybí v něm objekt typu ${entity.type}` };
}
