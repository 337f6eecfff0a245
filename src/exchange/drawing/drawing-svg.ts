/*
 * Writes a finished layout as the text of an SVG sheet: the frame, the views with their labels and
 * dimensions, and the title block. The lines arrive in millimetres of the paper, so the scale
 * serves only to place the dimensions and to be named in the block. The lengths written beside the
 * dimensions come from the unscaled extents and are true at any scale.
 */
import { escapeXml } from "../../core/model/escape-xml.ts";
import { rounded } from "../../core/model/numbers.ts";
import { type DrawingLayout, type DrawingView, SHEET, type ViewName } from "./drawing.ts";
import type { Line } from "./visible-lines.ts";

interface SheetTexts {
  readonly title?: string;
  readonly author?: string;
  readonly date?: string;
}

const LABELS: Readonly<Record<ViewName, string>> = {
  front: "Pohled zepředu",
  top: "Pohled shora",
  side: "Pohled z boku",
  iso: "Izometrie",
};

const FONT = 'font-family="Arial"';
/**
 * At this length the title is written at 98 / (0.7 × 40) = 3.5 mm; up to 28 letters keep the full
 * 5 mm.
 */
const LONGEST_TITLE = 40;
/** A long title is written smaller, so that it stays in its block: a bold letter is at most this much of its height wide. */
const titleSize = (title: string) => Math.min(5, rounded(98 / (0.7 * title.length), 1));

/** The sheet as an SVG file whose unit is a millimetre of the paper. */
export function drawingSVG(layout: DrawingLayout, texts: SheetTexts = {}): string {
  const { w, h } = SHEET;
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<svg xmlns="http://www.w3.org/2000/svg" width="${w}mm" height="${h}mm" viewBox="0 0 ${w} ${h}">`,
    `<rect x="0" y="0" width="${w}" height="${h}" fill="#fff"/><rect x="5" y="5" width="${w - 10}" height="${h - 10}" fill="none" stroke="#000" stroke-width=".5"/>`,
    ...layout.views.flatMap((view) => viewElements(view, layout.scale)),
    ...titleBlock(layout, texts),
    "</svg>",
  ].join("\n");
}

function viewElements({ name, lines, box, model, origin }: DrawingView, scale: number): string[] {
  const drawn = lines.map(([x1, y1, x2, y2]) => {
    const [fromX, fromY, toX, toY] = [x1, y1, x2, y2].map((value) => value.toFixed(2));
    return `<line x1="${fromX}" y1="${fromY}" x2="${toX}" y2="${toY}"/>`;
  });
  const width = name === "iso" ? "0.2" : "0.3";
  const elements = [
    `<g stroke="#000" stroke-width="${width}" stroke-linecap="round">${drawn.join("")}</g>`,
    `<text x="${box.x}" y="${box.y + box.h + 5}" font-size="3.2" ${FONT} fill="#444">${LABELS[name]}</text>`,
  ];
  // The isometric view shows no true lengths. A view without lines may have infinite extents,
  // which must not get into the file as coordinates.
  if (name === "iso" || !lines.length) return elements;

  // The same mapping that placed the lines. A box 50 mm wide at scale 1 has its origin at 14 +
  // (120 − 50) / 2 = 49, so its dimension runs from 49 to 99.
  const [left, right] = [model.x0 * scale + origin[0], model.x1 * scale + origin[0]];
  const [top, bottom] = [model.y0 * scale + origin[1], model.y1 * scale + origin[1]];
  return [
    ...elements,
    dimension([left, bottom + 6, right, bottom + 6], decimal(model.w)),
    extension([left, bottom + 1, left, bottom + 7.5]) + extension([right, bottom + 1, right, bottom + 7.5]),
    dimension([left - 6, top, left - 6, bottom], decimal(model.h)),
    extension([left - 1, top, left - 7.5, top]) + extension([left - 1, bottom, left - 7.5, bottom]),
  ];
}

const line = ([x1, y1, x2, y2]: Line, width: string) =>
  `<line x1="${x1}" y1="${y1}" x2="${x2}" y2="${y2}" stroke="#000" stroke-width="${width}"/>`;
const extension = (ends: Line) => line(ends, ".13");

/** A line with an arrow head at each end and its length beside it. One that stands upright is read from the right. */
function dimension(ends: Line, length: string): string {
  const [x1, y1, x2, y2] = ends;
  // An exact comparison is enough, since the caller passes the very same number for both ends.
  const upright = x1 === x2;
  const [dx, dy] = upright ? [0, 1] : [1, 0];
  const x = upright ? x1 - 1.2 : (x1 + x2) / 2;
  const y = upright ? (y1 + y2) / 2 : y1 - 1.2;
  // Turned about its own anchor, the text stays centred beside the line and runs from the bottom
  // up.
  const turn = upright ? ` transform="rotate(-90 ${x} ${y})"` : "";
  const text = `<text x="${x}" y="${y}" font-size="3" text-anchor="middle" ${FONT}${turn}>${length}</text>`;
  // Both heads have their tips at the ends of the line and their bodies towards its middle, hence
  // the opposite directions.
  return line(ends, ".18") + arrow(x1, y1, dx, dy) + arrow(x2, y2, 0 - dx, 0 - dy) + text;
}

/**
 * The tip lies at the point and the head extends along the direction, 2.2 mm long and 1.6 mm wide.
 * For the direction (1, 0) the path goes by (2.2, 0.8), then by (0, −1.6), and closes.
 */
function arrow(x: number, y: number, dx: number, dy: number): string {
  const side = `${2.2 * dx - 0.8 * dy} ${2.2 * dy + 0.8 * dx}`;
  return `<path d="M${x} ${y} l${side} l${1.6 * dy} ${-1.6 * dx} z" fill="#000"/>`;
}

/**
 * The defaults stand in only for what is undefined; an empty author is replaced further down. The
 * group opened in the first string is closed in the last.
 */
function titleBlock({ dims, scale }: DrawingLayout, { title = "Díl", author = "", date = today() }: SheetTexts) {
  // Cut before it is escaped, so that no escaped sign is cut in half.
  const name = title.slice(0, LONGEST_TITLE);
  const text = (x: number, y: number, content: string) => `<text x="${x}" y="${y}" font-size="2.8">${content}</text>`;
  return [
    `<g ${FONT} fill="#000"><rect x="185" y="180" width="102" height="22" fill="none" stroke="#000" stroke-width=".4"/>`,
    line([185, 189, 287, 189], ".25") + line([245, 189, 245, 202], ".25"),
    `<text x="187" y="186.5" font-size="${titleSize(name)}" font-weight="bold">${escapeXml(name)}</text>`,
    text(187, 194, `Rozměry: ${[dims.w, dims.h, dims.d].map(decimal).join(" × ")} mm`),
    text(187, 199, `${escapeXml(author || "Zelvorn")} · ${escapeXml(date)}`),
    text(247, 194, `Měřítko ${scale >= 1 ? `${decimal(scale)} : 1` : `1 : ${decimal(1 / scale)}`}`),
    `${text(247, 199, "Jednotky: mm")}</g>`,
  ];
}

const today = () => new Date().toLocaleDateString("cs-CZ");

const decimal = (value: number) => String(rounded(value, 1)).replace(".", ",");
