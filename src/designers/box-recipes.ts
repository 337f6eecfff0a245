/** A box of plain blocks with one of five lids. The parts stand on the bed, a lid upside down beside its box. */
import { czechNumber } from "../core/model/numbers.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { RecipeNode } from "../core/model/types.ts";
import type { RecipePart } from "./design-template.ts";
import { block, cut, cylinder, join, wedge } from "./recipe-nodes.ts";

export type LidType = "none" | "snap" | "slide" | "latch" | "hinge";

/** Outer sizes in millimetres. */
export interface BoxOptions {
  readonly width: number;
  readonly depth: number;
  readonly height: number;
  /** Of the walls, the floor, the dividers and the lid's plate. */
  readonly wall: number;
  /** Between the lid and the box, on each side. */
  readonly clearance?: number;
  readonly lidType?: LidType;
  readonly dividers?: number;
  readonly bodyColor?: string;
  readonly lidColor?: string;
}

type Box = Required<BoxOptions>;

/** For a piece of filament of 1.75 mm; lying holes come out a little tight. */
const PIN_HOLE = 2.1;

export function boxRecipes(options: BoxOptions): RecipePart[] {
  const box: Box = {
    clearance: 0.3,
    lidType: "snap",
    bodyColor: "#3b82f6",
    lidColor: "#cbd5e1",
    ...options,
    dividers: Math.min(6, Math.max(0, Math.round(options.dividers ?? 0) || 0)),
  };
  refuseThin(box);
  refuseLoose(box);
  const { name, body, lid } = LIDS[box.lidType](box, hollowBox(box));
  const parts: RecipePart[] = [{ name, root: body, color: box.bodyColor, x: 0 }];
  if (lid) parts.push({ name: lid.name, root: lid.root, color: box.lidColor, x: box.width + lid.gap });
  return parts;
}

function refuseThin({ width, depth, height, wall, clearance }: Box) {
  const sizes = [width, depth, height];
  const isSound =
    sizes.every((size) => size >= 8 && size <= 500) &&
    wall >= 1 &&
    clearance >= 0 &&
    clearance <= 3 &&
    Math.min(width, depth) - 2 * (wall + clearance) >= 2 &&
    height - wall >= 2;
  if (isSound) return;
  throw new Refusal("Zkontroluj rozměry, tloušťku stěn a vůli. Vnitřní prostor musí mít alespoň 2 mm.");
}

/** From some clearance on, a lid falls out of what should hold it. */
function refuseLoose({ lidType, wall, clearance }: Box) {
  const most = {
    slide: 0.45 * grooveOf(wall),
    latch: 0.5,
    hinge: barrelOf(wall) - PIN_HOLE / 2 - 0.8,
    snap: 3,
    none: 3,
  }[lidType];
  const allowed = Math.floor(20 * most + 1e-9) / 20;
  if (clearance <= allowed) return;
  throw new Refusal(`Toto víko by při této stěně drželo jen s vůlí do ${czechNumber(allowed)} mm. Zmenši vůli víka.`);
}

/** How deep a sliding lid sits in each side wall: what is left above it is as thick as it is wide. */
const grooveOf = (wall: number): number => Math.min(0.55 * wall, 1.2);

/** From the pin of a hinge to the wall, and to the top of the closed lid. */
const barrelOf = (wall: number): number => Math.max(2.5, wall);

/** Its cells lie side by side along the width; what is left between them are the dividers. */
function hollowBox({ width, depth, height, wall, dividers }: Box): RecipeNode {
  const cells = dividers + 1;
  const cell = (width - (cells + 1) * wall) / cells;
  if (cell < 2) {
    throw new Refusal("Příliš mnoho přepážek pro zadanou šířku. Zvětši šířku nebo sniž počet přepážek.");
  }
  const cavities = Array.from({ length: cells }, (_, i) => {
    const x = -width / 2 + wall + cell / 2 + i * (cell + wall);
    return block([cell, height - wall + 1, depth - 2 * wall], [x, (height + wall + 1) / 2, 0]);
  });
  return cut(block([width, height, depth], [0, height / 2, 0]), ...cavities);
}

/** How far a box with its lid reaches beyond its walls, at the front or at the back. */
export function overhang({ lidType, wall, clearance = 0.3 }: BoxOptions): number {
  if (lidType === "hinge") return 2 * barrelOf(wall);
  return lidType === "latch" ? wall + clearance : 0;
}

interface LiddedBox {
  /** Of the box. */
  readonly name: string;
  readonly body: RecipeNode;
  readonly lid?: { readonly name: string; readonly root: RecipeNode; readonly gap: number };
}

const LIDS: Readonly<Record<LidType, (box: Box, body: RecipeNode) => LiddedBox>> = {
  none: (_, body) => ({ name: "Krabička", body }),
  snap: (box, body) => ({ name: "Krabička", body, lid: { name: "Víko", root: lippedLid(box), gap: 6 } }),
  slide: slidingLid,
  latch: latchingLid,
  hinge: hingedLid,
};

/** How deep a lid's lip reaches into the box. */
const lipOf = ({ height, wall }: Box): number => Math.min(3, Math.max(1.5, height - wall - 0.5));

/**
 * A plate with a lip that fits between the walls, with the play at the front and at the back that the lid's way needs. The
 * dividers reach up to the plate, so the lip leaves room for them.
 */
function lippedLid(box: Box, { front, back } = { front: box.clearance, back: box.clearance }): RecipeNode {
  const { width, depth, wall, clearance, dividers } = box;
  const lip = lipOf(box);
  const lid = join(
    block([width, wall, depth], [0, wall / 2, 0]),
    block(
      [width - 2 * (wall + clearance), lip + 0.1, depth - 2 * wall - front - back],
      [0, wall + (lip - 0.1) / 2, (back - front) / 2],
    ),
  );
  const pitch = (width - wall) / (dividers + 1);
  const slots = Array.from({ length: dividers }, (_, i) => {
    const x = -width / 2 + wall / 2 + (i + 1) * pitch;
    return block([wall + 2 * clearance, lip + 1, depth], [x, wall + (lip + 1) / 2, 0]);
  });
  return cut(lid, ...slots);
}

/** Slides in from the front, in grooves of the side walls. */
function slidingLid({ width, depth, height, wall, clearance }: Box, body: RecipeNode): LiddedBox {
  const groove = grooveOf(wall);
  const slot = wall + clearance;
  const opening = width - 2 * wall + 2 * groove;
  const lidWidth = Math.max(2, opening - 2 * clearance);
  const lidDepth = Math.max(2, depth - wall - clearance);
  const notch = { width: Math.min(18, 0.45 * lidWidth), depth: Math.min(6, 0.25 * lidDepth) };
  const floor = height - groove - slot;
  const above = slot + groove + 1;
  return {
    name: "Krabička",
    body: cut(
      body,
      block([opening, above, wall + 1], [0, floor + 0.1 + above / 2, (depth - wall) / 2]),
      block([opening, slot, depth - wall], [0, floor + slot / 2, wall / 2]),
      // The dividers end below the lid.
      block([width - 2 * wall, above, depth - 2 * wall], [0, floor + above / 2, 0]),
    ),
    lid: {
      name: "Zasouvací víko",
      root: cut(
        block([lidWidth, wall, lidDepth], [0, wall / 2, 0]),
        block([notch.width, 0.6 * wall, notch.depth], [0, 0.85 * wall, lidDepth / 2 - Math.min(5, 0.2 * lidDepth)]),
      ),
      gap: 6,
    },
  };
}

/** A tab of the lid hangs over the front wall and snaps over a catch, which finds room in its opening. */
function latchingLid(box: Box, body: RecipeNode): LiddedBox {
  const { width, depth, height, wall, clearance } = box;
  const wide = Math.min(18, 0.35 * width);
  const tall = Math.min(4, Math.max(2.2, 0.16 * height));
  const front = depth / 2;
  const bite = 0.4;
  // Sloping, so that the tab slides over it; more than this would break the tab.
  const deep = clearance + 0.6;

  const opening = [wide + 2 * clearance, tall + 0.3, wall + 1] as const;
  const tabWidth = opening[0] + 4;
  const tab = tall + wall + 2.5;
  const middle = front + clearance + wall / 2;
  return {
    name: "Krabička",
    body: join(body, wedge([deep + bite, tall, wide], [0, height - tall / 2, front + (deep - bite) / 2], [0, 270, 0])),
    lid: {
      name: "Víko se západkou",
      root: cut(
        join(
          lippedLid(box),
          block([tabWidth, wall, wall + clearance + 1], [0, wall / 2, front + (wall + clearance - 1) / 2]),
          block([tabWidth, tab, wall], [0, tab / 2, middle]),
        ),
        block(opening, [0, wall + opening[1] / 2, middle]),
      ),
      gap: 8,
    },
  };
}

/** The lip of a hinged lid doesn't come down straight: it swings past the edges of the walls, the closer the shallower the box. */
function swingingPlay(box: Box): { front: number; back: number } {
  const { depth, wall, clearance } = box;
  const radius = barrelOf(wall);
  // Seen from the pin: the upper edge of the back wall, and the lowest edge of the lip before the front wall.
  const [back, above] = [radius + wall, radius - wall];
  const [front, below] = [radius + depth - wall, lipOf(box) - above];
  const free = 0.05;
  return {
    front: Math.max(clearance, front - Math.sqrt(front ** 2 - below ** 2) + free),
    back: Math.max(clearance, Math.hypot(back, above) - back + free),
  };
}

/**
 * Two knuckles behind the box and one of the lid between them, on a pin of filament. The pin lies no deeper than the
 * closed lid's plate is thick, so that the lip swings free of the back wall.
 */
function hingedLid(box: Box, body: RecipeNode): LiddedBox {
  const { width, depth, height, wall, clearance } = box;
  const radius = barrelOf(wall);
  const play = Math.max(0.3, clearance);
  const barrel = 2 * (radius - play);
  const bite = 0.6;
  const side = Math.min(14, 0.24 * width);
  const offset = Math.max(side, 0.32 * width);
  const middle = Math.max(1, 2 * offset - side - 2 * clearance - 0.8);
  const back = -depth / 2;
  const pin = { y: height + wall - radius, z: back - radius };

  const rod = (diameter: number, length: number, x: number, y: number) =>
    cylinder([diameter, length, diameter], [x, y, pin.z], [0, 0, 90]);
  const hole = (y: number) => rod(PIN_HOLE, width, 0, y);
  const reach = radius + bite;
  const below = pin.y - barrel / 2;
  // From the wall to where the barrel's own underside is steep enough to be printed.
  const under = pin.y - barrel / 2 / Math.SQRT2;
  const slope = Math.min(reach + barrel / 2 / Math.SQRT2, under);
  const knuckle = (x: number) => [
    rod(barrel, side, x, pin.y),
    block([side, height - below, reach], [x, (height + below) / 2, pin.z + reach / 2]),
    // Carries the knuckle while it is printed.
    wedge([slope, slope, side], [x, under - slope / 2, pin.z + reach - slope / 2], [0, 270, 180]),
  ];
  return {
    name: "Krabička s pantem",
    body: cut(join(body, ...knuckle(-offset), ...knuckle(offset)), hole(pin.y)),
    lid: {
      name: "Výklopné víko",
      root: cut(
        join(
          lippedLid(box, swingingPlay(box)),
          block([middle, wall, reach], [0, wall / 2, pin.z + reach / 2]),
          block([middle, radius, barrel], [0, radius / 2, pin.z]),
          rod(barrel, middle, 0, radius),
        ),
        hole(radius),
      ),
      gap: 8,
    },
  };
}
