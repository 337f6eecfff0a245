/** The shapes of an SVG as lines from point to point. */
import { SVGPathData } from "svg-pathdata";
import type { Vec2 } from "../../core/model/types.ts";
import type { Stroke } from "./found-outline.ts";
import { CURVE_STEP } from "./outline.ts";

/** A line, rectangle, circle or ellipse as the data of a path; empty when its size makes no sense. */
export function pathOf(shape: string, length: (name: string) => number): string {
  if (shape === "line") return `M${length("x1")} ${length("y1")}L${length("x2")} ${length("y2")}`;
  if (shape === "circle" || shape === "ellipse") {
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
  return `M${x + rx} ${y}h${across}${corner(rx, ry)}v${down}${corner(-rx, ry)}h${-across}${corner(-rx, -ry)}v${-down}${corner(rx, -ry)}z`;
}

/** The most pieces of a curve between two points. */
const FINE = 64;

/**
 * Each subpath is a shape of its own: the hole of a plate is no part of its outline. Nothing for damaged data.
 * The step is how far from the tangent at a point of a curve the next one may lie.
 */
export function strokesOf(path: string, step = CURVE_STEP): Stroke[] | undefined {
  const strokes: { points: Vec2[]; isClosed: boolean }[] = [];
  const commands = commandsOf(path);
  if (!commands) return undefined;
  for (const command of commands) {
    const stroke = strokes.at(-1);
    const from = stroke?.points.at(-1);
    if (command.type === SVGPathData.MOVE_TO) strokes.push({ points: [[command.x, command.y]], isClosed: false });
    else if (!stroke || !from) continue;
    else if (command.type === SVGPathData.LINE_TO) stroke.points.push([command.x, command.y]);
    else if (command.type === SVGPathData.CLOSE_PATH) {
      stroke.isClosed = true;
      // What follows a closed shape without a new beginning starts where that one did.
      strokes.push({ points: [stroke.points[0]!], isClosed: false });
    } else if (command.type === SVGPathData.CURVE_TO) {
      const { x1, y1, x2, y2, x, y } = command;
      const bend = Math.max(
        Math.hypot(from[0] - 2 * x1 + x2, from[1] - 2 * y1 + y2),
        Math.hypot(x1 - 2 * x2 + x, y1 - 2 * y2 + y),
      );
      const count = Math.min(FINE, Math.max(4, Math.ceil(Math.sqrt((3 * bend) / step))));
      for (let i = 1; i <= count; i++) {
        const t = i / count;
        const [a, b, c, d] = [(1 - t) ** 3, 3 * (1 - t) ** 2 * t, 3 * (1 - t) * t ** 2, t ** 3];
        stroke.points.push([a * from[0] + b * x1 + c * x2 + d * x, a * from[1] + b * y1 + c * y2 + d * y]);
      }
    }
  }
  return strokes.filter(({ points }) => points.length > 1).map(withoutRepeatedEnd);
}

/** Lines and cubic curves with absolute coordinates. */
function commandsOf(path: string) {
  let data: SVGPathData;
  try {
    data = new SVGPathData(path);
  } catch (error) {
    if (error instanceof SyntaxError) return undefined;
    throw error;
  }
  const first = data.commands[0];
  if (first && first.type !== SVGPathData.MOVE_TO) return undefined;
  return data.toAbs().normalizeHVZ(false).normalizeST().qtToC().aToC().commands;
}

function withoutRepeatedEnd({ points, isClosed }: Stroke): Stroke {
  const [first, last] = [points[0]!, points.at(-1)!];
  const isWhole = points.length > 3 && Math.hypot(first[0] - last[0], first[1] - last[1]) < 1e-9;
  return isWhole ? { points: points.slice(0, -1), isClosed: true } : { points, isClosed };
}
