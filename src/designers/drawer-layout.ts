/** The trays that fill a drawer: rectangles of a grid, each with its own height and compartments. */
import { Refusal } from "../core/model/refusal.ts";
import type { RecipePart } from "./design-template.ts";
import { block, cut } from "./recipe-nodes.ts";

export interface Tray {
  /** The first column and row, and how many of them the tray spans. */
  readonly x: number;
  readonly z: number;
  readonly w: number;
  readonly d: number;
  /** In millimetres. */
  readonly height: number;
  readonly across: number;
  readonly down: number;
}

const NEW_TRAY = { w: 1, d: 1, height: 30, across: 1, down: 1 };

export const singleTrays = (cols: number, rows: number): Tray[] =>
  Array.from({ length: cols * rows }, (_, i) => ({ ...NEW_TRAY, x: i % cols, z: Math.floor(i / cols) }));

/** Trays are called by their place in the list, which runs by rows and columns. */
export const trayName = (index: number): string => `Miska ${String(index + 1).padStart(2, "0")}`;

/** Both trays as one, with the height and the compartments of the first; undefined when they form no rectangle. */
export function mergedTray(first: Tray, second: Tray): Tray | undefined {
  const x = Math.min(first.x, second.x);
  const z = Math.min(first.z, second.z);
  const w = Math.max(first.x + first.w, second.x + second.w) - x;
  const d = Math.max(first.z + first.d, second.z + second.d) - z;
  return w * d === first.w * first.d + second.w * second.d ? { ...first, x, z, w, d } : undefined;
}

/** One tray for every cell of this one. */
export const splitTray = ({ x, z, w, d, height }: Tray): Tray[] =>
  singleTrays(w, d).map((tray) => ({ ...tray, x: x + tray.x, z: z + tray.z, height }));

export const replacedTrays = (trays: readonly Tray[], old: readonly Tray[], fresh: readonly Tray[]): Tray[] =>
  [...trays.filter((tray) => !old.includes(tray)), ...fresh].sort((a, b) => a.z - b.z || a.x - b.x);

/** The inside of the drawer in millimetres. */
export interface Drawer {
  readonly width: number;
  readonly depth: number;
  readonly cols: number;
  readonly rows: number;
  /** Between the trays, and between them and the drawer. */
  readonly gap: number;
  readonly wall: number;
}

/** A tray in the drawer, measured from the corner at its first column and row. */
interface PlacedTray {
  readonly name: string;
  readonly x: number;
  readonly z: number;
  readonly w: number;
  readonly d: number;
}

export function placedTrays(trays: readonly Tray[], { width, depth, cols, rows, gap }: Drawer): PlacedTray[] {
  const column = (width - gap) / cols;
  const row = (depth - gap) / rows;
  return trays.map(({ x, z, w, d }, i) => ({
    name: trayName(i),
    x: gap + x * column,
    z: gap + z * row,
    w: w * column - gap,
    d: d * row - gap,
  }));
}

export function trayParts(trays: readonly Tray[], drawer: Drawer): RecipePart[] {
  return placedTrays(trays, drawer).map((place, i) => ({
    name: place.name,
    root: trayRecipe(trays[i]!, place, drawer.wall),
    color: i % 2 ? "#92a6bc" : "#78ac9f",
    x: place.x + place.w / 2 - drawer.width / 2,
    z: place.z + place.d / 2 - drawer.depth / 2,
  }));
}

function trayRecipe({ height, across, down }: Tray, { name, w, d }: PlacedTray, wall: number) {
  const isCount = (count: number) => Number.isInteger(count) && count >= 1 && count <= 5;
  if (!(height > wall && height <= 200 && isCount(across) && isCount(down))) {
    throw new Refusal(`${name} potřebuje platnou výšku a 1 až 5 přihrádek v každém směru.`);
  }
  const width = (w - (across + 1) * wall) / across;
  const depth = (d - (down + 1) * wall) / down;
  if (Math.min(width, depth, height - wall) < 1) {
    throw new Refusal("Zvětši misku nebo sniž počet přepážek. Každá přihrádka potřebuje alespoň 1 mm.");
  }
  const compartments = Array.from({ length: across * down }, (_, i) => {
    const x = -w / 2 + wall + width / 2 + (i % across) * (width + wall);
    const z = -d / 2 + wall + depth / 2 + Math.floor(i / across) * (depth + wall);
    return block([width, height - wall + 1, depth], [x, (height + wall + 1) / 2, z]);
  });
  return cut(block([w, height, d], [0, height / 2, 0]), ...compartments);
}

/** The drawer from above, in true size. */
export function drawerPlan(trays: readonly PlacedTray[], { width, depth }: Pick<Drawer, "width" | "depth">): string {
  const drawn = trays.map(({ name, x, z, w, d }) => {
    const size = Math.min(5, w / 9, d / 4);
    return (
      `<rect x="${x}" y="${z}" width="${w}" height="${d}" fill="#eff3ee" stroke="black"/>` +
      `<text x="${x + w / 2}" y="${z + d / 2}" font-size="${size}" text-anchor="middle">${name}</text>`
    );
  });
  const page = `width="${width}mm" height="${depth}mm" viewBox="0 0 ${width} ${depth}"`;
  return `<svg xmlns="http://www.w3.org/2000/svg" ${page}>${drawn.join("")}</svg>`;
}
