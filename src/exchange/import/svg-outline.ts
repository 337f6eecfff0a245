import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { area, type ImportedOutline, largest } from "./outline.ts";
import { pathPieces } from "./path-pieces.ts";

const SVG = "http://www.w3.org/2000/svg";

/** The shapes that are read, with the attributes that make their geometry. Nothing else of a file enters the page. */
const GEOMETRY: Readonly<Record<string, readonly string[]>> = {
  path: ["d"],
  polygon: ["points"],
  polyline: ["points"],
  rect: ["x", "y", "width", "height", "rx", "ry"],
  circle: ["cx", "cy", "r"],
  ellipse: ["cx", "cy", "rx", "ry"],
};

const STEP = 0.5;
const FEWEST = 24;
const MOST = 1500;

export function outlineFromSVG(text: string): ImportedOutline {
  const file = new DOMParser().parseFromString(text, "image/svg+xml");
  const root = file.querySelector("svg");
  // A browser may hand over the beginning of a damaged file; its largest shape would be the wrong one.
  if (!root || file.querySelector("parsererror")) throw new Refusal("Soubor není platné SVG.");
  const points = largest(shapesIn(root));
  if (!points) throw new Refusal("V SVG jsem nenašel žádný uzavřený tvar.");
  const factor = millimetres(root);
  return factor ? { points: points.map(([x, y]): Vec2 => [x * factor, y * factor]), mm: true } : { points, mm: false };
}

/** Millimetres in a unit of the drawing, when the file says so. */
function millimetres(root: Element): number | undefined {
  const width = root.getAttribute("width")?.trim() ?? "";
  const [, , drawn = 0] = (root.getAttribute("viewBox") ?? "")
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const factor = width.endsWith("mm") ? Number.parseFloat(width) / drawn : 0;
  return factor > 0 && factor < Infinity ? factor : undefined;
}

/**
 * Each shape in its own units, measured by the browser on a bare copy. That takes long, and a shape is never larger than
 * its box: those that cannot be the largest one are passed over.
 */
function* shapesIn(root: Element): Generator<readonly Vec2[]> {
  const host = document.createElementNS(SVG, "svg");
  host.setAttribute("width", "1");
  host.setAttribute("height", "1");
  host.setAttribute("aria-hidden", "true");
  Object.assign(host.style, { position: "fixed", left: "-9999px", visibility: "hidden" });
  document.body.append(host);
  let most = 0;
  try {
    for (const shape of root.querySelectorAll(Object.keys(GEOMETRY).join())) {
      const copy = document.createElementNS(SVG, shape.localName);
      for (const name of GEOMETRY[shape.localName] ?? []) {
        const value = shape.getAttribute(name);
        if (value !== null) copy.setAttribute(name, value);
      }
      host.replaceChildren(copy);
      if (!(copy instanceof SVGGeometryElement)) continue;
      const box = copy.getBBox();
      if (!(box.width * box.height > most)) continue;
      const points = sampled(piecesOf(copy, host));
      const size = area(points);
      if (size > most && size < Infinity) most = size;
      yield points;
    }
  } finally {
    host.remove();
  }
}

/** Characters of a path that is cut into pieces, and the segments in each of them. */
const LONG = 20_000;
const PIECE = 100;

/** The browser walks a shape from its beginning for every point that it is asked for, which takes seconds for a long one. */
function piecesOf(shape: SVGGeometryElement, host: SVGSVGElement): SVGGeometryElement[] {
  const points = shape.getAttribute("points");
  const path = shape.getAttribute("d") ?? (points && `M${points}${shape.localName === "polygon" ? "z" : ""}`);
  if (!path || path.length < LONG) return [shape];
  const pieces = pathPieces(path, PIECE).map((data) => {
    const piece = document.createElementNS(SVG, "path");
    piece.setAttribute("d", data);
    return piece;
  });
  host.replaceChildren(...pieces);
  return pieces;
}

function sampled(pieces: readonly SVGGeometryElement[]): Vec2[] {
  const lengths = pieces.map((piece) => piece.getTotalLength());
  const length = lengths.reduce((sum, own) => sum + own, 0);
  if (!(length > 0)) return [];
  const count = Math.min(MOST, Math.max(FEWEST, Math.ceil(length / STEP)));
  let piece = 0;
  let passed = 0;
  const points = Array.from({ length: count }, (_, i): Vec2 => {
    const way = (length * i) / count;
    while (piece < pieces.length - 1 && way >= passed + lengths[piece]!) passed += lengths[piece++]!;
    const { x, y } = pieces[piece]!.getPointAtLength(way - passed);
    return [x, y];
  });
  return withCorners(points, length / count);
}

/** How much a line has to turn to be a corner, in radians. */
const SHARP = 0.2;

/**
 * Samples hardly ever fall on a corner, which would come out cut off. Where two straight pieces meet between two samples,
 * the nearer one moves onto their meeting point.
 */
export function withCorners(points: readonly Vec2[], step: number): Vec2[] {
  const exact = [...points];
  const at = (i: number) => points[(i + points.length) % points.length] as Vec2;
  // Only a straight way, or the one around the corner, is as long as a step along the shape.
  const isStep = (length: number) => Math.abs(length - step) < 0.002 * step;
  for (let i = 0; i < points.length; i++) {
    const [before, from, to, after] = [at(i - 1), at(i), at(i + 1), at(i + 2)];
    if (!isStep(distance(before, from)) || !isStep(distance(to, after))) continue;
    const corner = meeting(before, from, to, after);
    if (!corner) continue;
    const [first, second] = [distance(from, corner), distance(corner, to)];
    if (isStep(first + second)) exact[first <= second ? i : (i + 1) % points.length] = corner;
  }
  return exact;
}

const distance = (a: Vec2, b: Vec2) => Math.hypot(a[0] - b[0], a[1] - b[1]);

/** Where the line a→b, drawn on, meets the line d→c, unless they run nearly the same way. */
function meeting(a: Vec2, b: Vec2, c: Vec2, d: Vec2): Vec2 | undefined {
  const [ux, uy, vx, vy] = [b[0] - a[0], b[1] - a[1], d[0] - c[0], d[1] - c[1]];
  const turn = ux * vy - uy * vx;
  if (!(Math.abs(turn) > Math.sin(SHARP) * Math.hypot(ux, uy) * Math.hypot(vx, vy))) return undefined;
  const along = ((c[0] - b[0]) * vy - (c[1] - b[1]) * vx) / turn;
  return [b[0] + along * ux, b[1] + along * uy];
}
