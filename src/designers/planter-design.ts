/*
 * Turns the planter's fields into one or two parts: the pot, and a saucer beside it if wanted.
 * Both stand on y = 0 and are made by cutting a hollow out of a full solid, with the saucer
 * repeating the pot's shape in a larger size. The pot checks its measures before it makes any
 * geometry, and a `Refusal` there ends the whole build.
 */
import { clamped } from "../core/model/numbers.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { RecipeNode } from "../core/model/types.ts";
import { type DesignPart, defineDesign, neededUnlessNo, type ValuesOf, YES_NO } from "./design-template.ts";
import { cut, join, preset } from "./recipe-nodes.ts";
import { corbelled, type Outline, standing, widened } from "./standing-outline.ts";

/**
 * `as const` keeps the choices as literals, from which `Planter` and `Shape` get their exact
 * unions.
 */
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
type Shape = Planter["shape"];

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
  // The floor is 3 mm thick even under a thinner wall.
  const floor = Math.max(wall, 3);
  if (inside < 20) {
    throw new Refusal("Vnitřní prostor květináče musí mít alespoň 20 mm. Zvětši průměr nebo ztenči stěnu.");
  }
  if (height - floor < 20) throw new Refusal("Výška květináče musí být alespoň o 20 mm větší než tloušťka dna.");
  // More than 3 mm of floor must remain on each side of the hole: with the default 88.6 mm inside,
  // it has to be narrower than 82.6 mm.
  if (drain === "yes" && drainDiameter >= inside - 6) {
    throw new Refusal("Odtokový otvor musí být menší než vnitřní dno květináče.");
  }

  const ribbed = style === "ribbed";
  const outside = ribbed ? star(shape, diameter, height) : standing({ shape, size: diameter }, 0, height);
  // A ribbed pot is round inside whatever its shape. At 95 mm with a 3.2 mm wall the cavity is
  // 74.1 - 6.4 = 67.7 mm wide; at 40 mm with a 10 mm wall the formula gives 11.2, so 18 applies.
  const cavity: Outline = ribbed
    ? { shape: "round", size: Math.max(18, 0.78 * diameter - 2 * wall) }
    : widened({ shape, size: diameter }, -wall);
  // Tools reach 2 mm past the faces they open, because a cut that ends exactly on a face can leave
  // a thin skin.
  const tools = [standing(cavity, floor, height + 2)];
  if (drain === "yes") tools.push(standing({ shape: "round", size: drainDiameter }, -2, floor + 2));
  // The rim is joined before the cut, since the cavity has to go through it too.
  return cut(style === "rim" ? join(outside, rim({ shape, size: diameter }, height, wall)) : outside, ...tools);
}

/** The ribs are the points of a star. */
function star(shape: Shape, size: number, height: number): RecipeNode {
  // The shape decides only the number of ribs here, so round and square give the same star.
  const points = { hex: 6, oct: 8, round: 12, square: 12 }[shape];
  return preset("star", { points, inner: 0.8 }, [size, height, size], [0, height / 2, 0]);
}

function rim(pot: Outline, height: number, wall: number): RecipeNode {
  const out = clamped(wall, 2, 5);
  // A pot 100 mm high gets a rim over its top 12 mm, from 88 to 100.
  return corbelled(widened(pot, out), height - clamped(0.12 * height, 6, 14), out, height);
}

/** A tray of the pot's outline, as thick at the bottom as at its wall; it lies beside the pot. */
function saucer({ shape, diameter, height, wall }: Planter): DesignPart {
  const thickness = clamped(wall, 2.4, 4);
  const tall = clamped(Math.round(0.14 * height), 12, 20);
  // The tray is wider than the pot by at least 12 mm, and by more once the wall passes 3 mm: 3.2
  // mm gives 12.8, so a 95 mm pot gets a 107.8 mm tray.
  const size = diameter + Math.max(12, 4 * thickness);
  const tray = { shape, size };
  const root = cut(standing(tray, 0, tall), standing(widened(tray, -thickness), thickness, thickness + tall));
  // Half of each width plus 12 mm keeps the two apart: 47.5 + 53.9 + 12 = 113.4. A rim takes its
  // overhang out of those 12 mm.
  return { name: "Podmiska", root, color: "#8f5841", x: diameter / 2 + size / 2 + 12 };
}
