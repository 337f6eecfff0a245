import { SVGPathData } from "svg-pathdata";
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { type ImportedOutline, largest } from "./outline.ts";

export function outlineFromSVG(text: string): ImportedOutline {
  const file = new DOMParser().parseFromString(text, "image/svg+xml");
  const root = file.querySelector("svg");
  // A browser may hand over the beginning of a damaged file; its largest shape would be the wrong one.
  if (!root || file.querySelector("parsererror")) throw new Refusal("Soubor není platné SVG.");
  const points = largest(shapesIn(root));
  if (!points) throw new Refusal("V SVG jsem nenašel žádný uzavřený tvar.");
  const factor = unitOf(root.getAttribute("width"), root.getAttribute("viewBox"));
  return factor ? { points: points.map(([x, y]): Vec2 => [x * factor, y * factor]), mm: true } : { points, mm: false };
}

const UNITS = new Map([
  ["mm", 1],
  ["cm", 10],
  ["in", 25.4],
]);

/** Millimetres in a unit of the drawing, when the file says so. */
export function unitOf(width: string | null, viewBox: string | null): number | undefined {
  const [, , drawn = 0] = (viewBox ?? "")
    .trim()
    .split(/[\s,]+/)
    .map(Number);
  const factor = (Number.parseFloat(width ?? "") * (UNITS.get(width?.trim().slice(-2) ?? "") ?? 0)) / drawn;
  return factor > 0 && factor < Infinity ? factor : undefined;
}

function* shapesIn(root: Element): Generator<readonly Vec2[]> {
  for (const shape of root.querySelectorAll("path, polygon, polyline, rect, circle, ellipse")) {
    const transforms: string[] = [];
    for (let element: Element | null = shape; element && element !== root; element = element.parentElement) {
      transforms.unshift(element.getAttribute("transform") ?? "");
    }
    yield* loopsOf(
      pathOf(shape.localName, (name) => shape.getAttribute(name)),
      transforms.join(" "),
    );
  }
}

/** A shape as the data of a path; empty when its size makes no sense. */
export function pathOf(shape: string, attribute: (name: string) => string | null): string {
  const length = (name: string) => Number.parseFloat(attribute(name) ?? "") || 0;
  if (shape === "path") return attribute("d") ?? "";
  if (shape === "polygon" || shape === "polyline") return `M${attribute("points") ?? ""}z`;
  if (shape !== "rect") {
    const [rx, ry] = shape === "circle" ? [length("r"), length("r")] : [length("rx"), length("ry")];
    if (!(rx > 0 && ry > 0)) return "";
    const [x, y] = [length("cx"), length("cy")];
    return `M${x + rx} ${y}A${rx} ${ry} 0 0 1 ${x - rx} ${y}A${rx} ${ry} 0 0 1 ${x + rx} ${y}z`;
  }
  const [x, y, width, height] = [length("x"), length("y"), length("width"), length("height")];
  if (!(width > 0 && height > 0)) return "";
  // One radius stands for both.
  const rx = Math.min(length("rx") || length("ry"), width / 2);
  const ry = Math.min(length("ry") || length("rx"), height / 2);
  const [across, down] = [width - 2 * rx, height - 2 * ry];
  const corner = (dx: number, dy: number) => (rx > 0 ? `a${rx} ${ry} 0 0 1 ${dx} ${dy}` : "");
  return `M${x + rx} ${y}h${across}${corner(rx, ry)}v${down}${corner(-rx, ry)}h${-across}${corner(-rx, -ry)}v${-down}z`;
}

/** The points of a curve between two others. */
const CURVE_POINTS = 24;

/** Each subpath is a shape of its own: the hole of a plate is no part of its outline. */
export function loopsOf(path: string, transforms = ""): Vec2[][] {
  const loops: Vec2[][] = [];
  for (const command of drawn(path, transforms)) {
    const loop = loops.at(-1);
    const from = loop?.at(-1);
    if (command.type === SVGPathData.MOVE_TO) loops.push([[command.x, command.y]]);
    else if (!loop || !from) continue;
    else if (command.type === SVGPathData.LINE_TO) loop.push([command.x, command.y]);
    // What follows a closed loop without a new beginning starts where that one did.
    else if (command.type === SVGPathData.CLOSE_PATH) loops.push([loop[0]!]);
    else if (command.type === SVGPathData.CURVE_TO) {
      const { x1, y1, x2, y2, x, y } = command;
      for (let i = 1; i <= CURVE_POINTS; i++) {
        const t = i / CURVE_POINTS;
        const [a, b, c, d] = [(1 - t) ** 3, 3 * (1 - t) ** 2 * t, 3 * (1 - t) * t ** 2, t ** 3];
        loop.push([a * from[0] + b * x1 + c * x2 + d * x, a * from[1] + b * y1 + c * y2 + d * y]);
      }
    }
  }
  return loops.map(withoutRepeatedEnd).filter(({ length }) => length > 2);
}

/** Lines and cubic curves with absolute coordinates. A fault in the data leaves nothing of the shape. */
function drawn(path: string, transforms: string) {
  try {
    const data = new SVGPathData(path).toAbs().normalizeHVZ(false).normalizeST().qtToC().aToC();
    for (const [, name = "", list = ""] of [...transforms.matchAll(/([a-zA-Z]+)\s*\(([^)]*)\)/g)].reverse()) {
      const matrix = matrixOf(
        name,
        list
          .trim()
          .split(/[\s,]+/)
          .map(Number),
      );
      if (matrix) data.matrix(...matrix);
    }
    return data.commands;
  } catch {
    return [];
  }
}

type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number];

function matrixOf(name: string, [a = 0, b, c, d = 0, e = 0, f = 0]: readonly number[]): Matrix | undefined {
  const angle = (a * Math.PI) / 180;
  const [cos, sin, tan] = [Math.cos(angle), Math.sin(angle), Math.tan(angle)];
  if (name === "matrix") return [a, b ?? 0, c ?? 0, d, e, f];
  if (name === "translate") return [1, 0, 0, 1, a, b ?? 0];
  if (name === "scale") return [a, 0, 0, b ?? a, 0, 0];
  if (name === "skewX") return [1, 0, tan, 1, 0, 0];
  if (name === "skewY") return [1, tan, 0, 1, 0, 0];
  const [x, y] = [b ?? 0, c ?? 0];
  return name === "rotate" ? [cos, sin, -sin, cos, x - cos * x + sin * y, y - sin * x - cos * y] : undefined;
}

function withoutRepeatedEnd(loop: Vec2[]): Vec2[] {
  const [first, last] = [loop[0]!, loop.at(-1)!];
  return loop.length > 1 && Math.hypot(first[0] - last[0], first[1] - last[1]) < 1e-9 ? loop.slice(0, -1) : loop;
}
