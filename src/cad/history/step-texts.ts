/** How the steps of a part's history are called, and which of their numbers a person may change. */
import { czechNumber, rounded } from "../../core/model/numbers.ts";
import { counted } from "../../core/model/phrases.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { LoftSection, PrimitiveType, RecipeNode } from "../../core/model/types.ts";
import { sameMeasure } from "./round-sides.ts";

type Node<Kind extends RecipeNode["kind"]> = Extract<RecipeNode, { kind: Kind }>;

const shownNumber = (value: number): string => typedNumber(rounded(value, 2));

/** A number as a person would type it. Fields are read back whole, so none of it may be lost there. */
export const typedNumber = (value: number): string => String(rounded(value, 6)).replace(".", ",");

const SHAPES: Record<PrimitiveType, string> = {
  box: "Kvádr",
  cylinder: "Válec",
  sphere: "Koule",
  cone: "Kužel",
  extrusion: "Vytažená skica",
};
const SECTIONS: Record<LoftSection["shape"], string> = { circle: "kruh", rect: "obdélník", polygon: "mnohoúhelník" };

export function stepLabel(node: RecipeNode, isThrough = false): string {
  switch (node.kind) {
    case "primitive": {
      const holes = node.holes?.length ? ` · ${counted(node.holes.length, "hole")}` : "";
      return `${SHAPES[node.type]} ${sizes(node.size)} mm${holes}`;
    }
    case "preset":
      return `Tvar „${node.shape}“`;
    case "photo-profile":
      return `Díl z fotky · výška ${shownNumber(node.height)} mm`;
    case "sketch": {
      const taper = node.taper ? ` · zúžení ${Math.round(node.taper * 100)} %` : "";
      return `Nakreslený tvar · výška ${shownNumber(node.height)} mm${taper}`;
    }
    case "revolve":
      return `Rotační těleso · ${shownNumber(node.angle)}°`;
    case "loft": {
      const [bottom, top] = [SECTIONS[node.bottom.shape], SECTIONS[node.top.shape]];
      return `Přechod ${bottom} → ${top} · výška ${shownNumber(node.height)} mm`;
    }
    case "draft":
      return `Úkos boků · ${shownNumber(Math.abs(node.angle))}° ${node.angle < 0 ? "dovnitř" : "ven"}`;
    case "shell":
      return `Skořepina · stěna ${shownNumber(node.thickness)} mm`;
    case "boolean":
      return node.op === "cut" ? `Odečtení: ${toolName(node.right)}` : `Přidání: ${toolName(node.right)}`;
    case "fillet":
      return `Zaoblení ${edgesOf(node)}`;
    case "chamfer":
      return `Sražení ${edgesOf(node)}`;
    case "feature":
      return featureLabel(node, isThrough);
    case "transform":
      return stepLabel(node.source);
  }
}

const sizes = (lengths: readonly number[]): string => lengths.map(shownNumber).join(" × ");

function toolName(node: RecipeNode): string {
  if (node.kind === "transform") return toolName(node.source);
  if (node.kind !== "primitive") return "jiného dílu";
  return `${SHAPES[node.type].toLowerCase()} ${sizes(node.size)} mm`;
}

function edgesOf({ radius, edges: { length } }: Node<"fillet" | "chamfer">): string {
  return `${shownNumber(radius)} mm · ${counted(length, "edge")}`;
}

function featureLabel(node: Node<"feature">, isThrough: boolean): string {
  const isCut = node.mode === "cut";
  const [width, depth, height] = [node.width, node.depth, node.height].map(shownNumber);
  const howDeep = isThrough ? "průchozí" : `hloubka ${height} mm`;
  if (node.profile === "text") return isCut ? `Vyrytý text „${node.text}“` : `Vystouplý text „${node.text}“`;
  if (node.profile === "circle") {
    return isCut ? `Díra Ø ${width} mm, ${howDeep}` : `Válcový výstupek Ø ${width} mm`;
  }
  return isCut ? `Kapsa ${width} × ${depth} mm, ${howDeep}` : `Výstupek ${width} × ${depth} mm, výška ${height} mm`;
}

/** A number of a step: its dotted path, its name, and the range that it may have. */
export type StepField = readonly [path: string, label: string, min: number, max: number];

export function refuseOutOfRange([, label, min, max]: StepField, value: number): void {
  if (value >= min && value <= max) return;
  const [from, to] = [min, max].map((limit) => czechNumber(limit, 4));
  throw new Refusal(
    `Hodnota ${typedNumber(value)} je mimo povolený rozsah. ${label}: zadej hodnotu od ${from} do ${to}.`,
  );
}

export function stepFields(node: RecipeNode): readonly StepField[] {
  switch (node.kind) {
    case "primitive":
      return [
        ...sizeFields("size", ["Šířka X (mm)", "Výška Y (mm)", "Hloubka Z (mm)"]),
        ...(node.holes ?? []).flatMap((_, index) => holeFields(index)),
      ];
    case "preset":
      return [
        ...(isRing(node) ? [] : sizeFields("size", ["Šířka X (mm)", "Výška Y (mm)", "Hloubka Z (mm)"])),
        ...(PRESET_FIELDS[node.shape] ?? []),
      ];
    case "photo-profile":
      return [["height", "Výška (mm)", 1, 1000]];
    case "sketch":
      return [
        ["height", "Výška (mm)", 0.1, 1000],
        ["taper", "Zúžení nahoru (0 až 0,95)", 0, 0.95],
      ];
    case "revolve":
      return [["angle", "Úhel otočení (°)", 1, 360]];
    case "loft":
      return [
        ["height", "Výška (mm)", 0.1, 1000],
        ["bottom.w", "Spodek – šířka (mm)", 0.5, 1000],
        ...(hasDepth(node, "bottom") ? [["bottom.d", "Spodek – hloubka (mm)", 0.5, 1000] as const] : []),
        ["top.w", "Vršek – šířka (mm)", 0.5, 1000],
        ...(hasDepth(node, "top") ? [["top.d", "Vršek – hloubka (mm)", 0.5, 1000] as const] : []),
      ];
    case "draft":
      return [["angle", "Úhel (°, záporný = zužovat)", -45, 45]];
    case "shell":
      return [["thickness", "Tloušťka stěny (mm)", 0.1, 100]];
    case "fillet":
      return [["radius", "Poloměr (mm)", 0.05, 200]];
    case "chamfer":
      return [["radius", "Velikost (mm)", 0.05, 200]];
    case "feature":
      return featureFields(node);
    case "boolean":
      return toolFields(node.right);
    case "transform":
      return [];
  }
}

/** What else than its three sizes makes a shape of the catalogue. */
const PRESET_FIELDS: Readonly<Record<string, readonly StepField[]>> = {
  star: [
    ["params.points", "Počet cípů", 3, 12],
    ["params.inner", "Poměr vnitřního poloměru", 0.2, 0.8],
  ],
  polygon: [["params.sides", "Počet stran", 3, 12]],
  tube: [["params.wall", "Tloušťka stěny (mm)", 0.1, 1000]],
  rounded: [["params.radius", "Poloměr zaoblení (mm)", 0.1, 1000]],
  // Its depth and its height follow from these two.
  torus: [
    ["size.0", "Průměr (mm)", 1, 1000],
    ["params.tube", "Průměr průřezu (mm)", 1, 1000],
  ],
};
const isRing = ({ shape }: Node<"preset">): boolean => shape === "torus";

/** A round end has one measure, unless it is oval. */
const hasDepth = (loft: Node<"loft">, end: "bottom" | "top"): boolean =>
  loft[end].shape !== "polygon" && loft[end].d !== undefined && !sameMeasure(loft, `${end}.w`).length;

const sizeFields = (path: string, labels: readonly string[]): StepField[] =>
  labels.map((label, axis) => [`${path}.${axis}`, label, 1, 1000]);

/** A through hole of the base shape. */
const holeFields = (index: number): StepField[] => [
  [`holes.${index}.diameter`, `Díra ${index + 1} – průměr (mm)`, 1, 1000],
  [`holes.${index}.x`, `Díra ${index + 1} – střed X (mm)`, -500, 500],
  [`holes.${index}.z`, `Díra ${index + 1} – střed Z (mm)`, -500, 500],
];

function featureFields({ profile, mode }: Node<"feature">): StepField[] {
  const profileFields: StepField[] = [
    ["width", profile === "circle" ? "Průměr (mm)" : "Šířka (mm)", 0.1, 1000],
    ["depth", "Délka (mm)", 0.1, 1000],
  ];
  return [
    // The size of a text belongs to its letters.
    ...profileFields.slice(0, { text: 0, circle: 1, rectangle: 2 }[profile]),
    ["height", mode === "cut" ? "Hloubka (mm)" : "Výška (mm)", 0.1, 20_000],
    ["u", "Posun vodorovně (mm)", -1000, 1000],
    ["v", "Posun svisle (mm)", -1000, 1000],
  ];
}

/** The tool of a join or cut can be changed as long as it is a plain shape, such as the cylinder of a hole. */
function toolFields(tool: RecipeNode): StepField[] {
  let path = "right";
  let node = tool;
  for (; node.kind === "transform"; node = node.source) path += ".source";
  if (node.kind !== "primitive") return [];
  const labels = ["Nástroj šířka X (mm)", "Nástroj výška Y (mm)", "Nástroj hloubka Z (mm)"];
  const place = ["Poloha X (mm)", "Poloha Y (mm)", "Poloha Z (mm)"].map(
    (label, axis): StepField => [`right.pos.${axis}`, label, -10_000, 10_000],
  );
  return [...sizeFields(`${path}.size`, labels), ...(tool.kind === "transform" ? place : [])];
}
