import { Refusal } from "../core/model/refusal.ts";
import type { RecipeNode } from "../core/model/types.ts";
import { type DesignPart, defineDesign, neededUnlessNo, type ValuesOf, YES_NO } from "./design-template.ts";
import { block, cut, cylinder, join, preset } from "./recipe-nodes.ts";

const FIELDS = [
  [
    "shape",
    "Tvar květináče",
    "round",
    [
      ["round", "Kulatý"],
      ["hex", "Šestihranný"],
      ["oct", "Osmihranný"],
      ["square", "Čtvercový zaoblený"],
    ],
  ],
  ["diameter", "Průměr / šířka (mm)", 95, 40, 220],
  ["height", "Výška květináče (mm)", 100, 40, 240],
  ["wall", "Tloušťka stěny (mm)", 3.2, 2, 10],
  [
    "style",
    "Vzhled stěny",
    "rim",
    [
      ["smooth", "Hladký"],
      ["rim", "S horním lemem"],
      ["ribbed", "Žebrovaný"],
    ],
  ],
  ["drain", "Odtokový otvor ve dně", "yes", YES_NO],
  ["drainDiameter", "Průměr odtoku (mm)", 12, 6, 30],
  ["saucer", "Podmiska k tisku vedle", "yes", YES_NO],
] as const;

type Planter = ValuesOf<typeof FIELDS>;

export const planterDesign = defineDesign({
  name: "Květináč",
  fields: FIELDS,
  sync: neededUnlessNo("drain", "drainDiameter"),
  build(planter) {
    const parts: DesignPart[] = [{ name: "Květináč", root: pot(planter), color: "#c97b54", x: 0 }];
    if (planter.saucer === "yes") parts.push(saucer(planter));
    return parts;
  },
});

function pot({ shape, diameter, height, wall, style, drain, drainDiameter }: Planter): RecipeNode {
  const inside = diameter - 2 * wall;
  const floor = Math.max(wall, 3);
  if (inside < 20) {
    throw new Refusal("Vnitřní prostor květináče musí mít alespoň 20 mm. Zvětši průměr nebo ztenči stěnu.");
  }
  if (height - floor < 20) throw new Refusal("Výška květináče musí být alespoň o 20 mm větší než tloušťka dna.");
  if (drain === "yes" && drainDiameter >= inside - 6) {
    throw new Refusal("Odtokový otvor musí být menší než vnitřní dno květináče.");
  }

  const ribbed = style === "ribbed";
  const ribs = Math.max(18, 0.78 * diameter - 2 * wall);
  // A square body is rounded at the top, too, which would thin and shorten the wall: it is made taller and cut off.
  const above = shape === "square" && !ribbed ? Math.max(2, 0.16 * diameter) : 0;
  const depth = height - floor + 2;
  const outside = ribbed ? star(shape, diameter, height) : standing(shape, diameter, height, 0, above);
  const cavity = ribbed
    ? cylinder([ribs, depth, ribs], [0, floor + depth / 2, 0])
    : standing(shape, inside, depth, floor, above);
  const tools = [cavity];
  if (above) tools.push(block([2 * diameter, above + 1, 2 * diameter], [0, height + (above + 1) / 2, 0]));
  if (drain === "yes") tools.push(cylinder([drainDiameter, floor + 4, drainDiameter], [0, floor / 2, 0]));
  return cut(style === "rim" ? join(outside, rim(shape, diameter, height, wall)) : outside, ...tools);
}

function rim(shape: Planter["shape"], diameter: number, height: number, wall: number): RecipeNode {
  const tall = within(0.12 * height, 6, 14);
  return standing(shape, diameter + within(2 * wall, 4, 10), tall, height - tall);
}

/** The ribs are the points of a star. */
function star(shape: Planter["shape"], size: number, height: number): RecipeNode {
  const points = { hex: 6, oct: 8, round: 12, square: 12 }[shape];
  return preset("star", { points, inner: 0.8 }, [size, height, size], [0, height / 2, 0]);
}

/** A tray of the pot's outline, as thick at the bottom as at its wall; it lies beside the pot. */
function saucer({ shape, diameter, height, wall }: Planter): DesignPart {
  const thickness = within(wall, 2.4, 4);
  const tall = within(Math.round(0.14 * height), 12, 20);
  const size = diameter + Math.max(12, 4 * thickness);
  const root = cut(standing(shape, size, tall), standing(shape, size - 2 * thickness, tall, thickness));
  return { name: "Podmiska", root, color: "#8f5841", x: diameter / 2 + size / 2 + 12 };
}

/** A body of the pot's outline that stands on `bottom`; it may reach `above` its height without another rounding. */
function standing(shape: Planter["shape"], size: number, height: number, bottom = 0, above = 0): RecipeNode {
  const extents = [size, height + above, size] as const;
  const center = [0, bottom + extents[1] / 2, 0] as const;
  if (shape === "round") return cylinder(extents, center);
  if (shape === "square") {
    return preset("rounded", { radius: Math.max(2, Math.min(0.16 * size, 0.18 * height)) }, extents, center);
  }
  return preset("polygon", { sides: shape === "hex" ? 6 : 8 }, extents, center);
}

const within = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));
