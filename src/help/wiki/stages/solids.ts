/** Solid boxes as the 3D view shows them from its first position: X to the right, Z to the left, Y up. */
import { moving, type Point } from "./drawing.ts";

export type Size = readonly [x: number, y: number, z: number];

const round = (value: number) => Math.round(value * 10) / 10;

/** Where a point of the scene lies in the drawing, seen from its origin. */
export const project = ([x, y, z]: Size): Point => [round((x - z) * 0.866), round((x + z) * 0.5 - y)];

export const path = (points: readonly Size[]): string =>
  `M${points.map((point) => project(point).join(" ")).join("L")}Z`;

/** The three visible faces of a box that stands on the middle of its base. */
export function faces([width, height, depth]: Size): { top: string; front: string; side: string } {
  const [x, z] = [width / 2, depth / 2];
  return {
    top: path([
      [-x, height, -z],
      [x, height, -z],
      [x, height, z],
      [-x, height, z],
    ]),
    front: path([
      [-x, 0, z],
      [x, 0, z],
      [x, height, z],
      [-x, height, z],
    ]),
    side: path([
      [x, 0, -z],
      [x, 0, z],
      [x, height, z],
      [x, height, -z],
    ]),
  };
}

export function box([x, y]: Point, size: Size, kind = ""): string {
  const { top, front, side } = faces(size);
  return `<g transform="translate(${x} ${y})"><g class="${kind}">
<path class="wk-top" d="${top}"/><path class="wk-front" d="${front}"/><path class="wk-side" d="${side}"/></g></g>`;
}

/** A box of which the keyframes know how it looks while it turns by 45°. */
export const turningBox = (keyframes: string, seconds: number): string =>
  Object.entries(faces([46, 40, 46]))
    .map(([face, d]) => `<path class="wk-${face} wk-turning-${face}" d="${d}" ${moving(keyframes, seconds)}/>`)
    .join("");

/** The three arrows by which a part is moved, from its middle. */
export const arrows = (length: number): string =>
  `${arrow("z", [0, 0, length])}${arrow("x", [length, 0, 0])}${arrow("y", [0, length, 0])}<circle r="4.5" fill="var(--text)"/>`;

function arrow(axis: string, tip: Size): string {
  const [x, y] = project(tip);
  const angle = round((Math.atan2(y, x) * 180) / Math.PI);
  return `<g class="wk-axis wk-${axis}"><path d="M0 0L${x} ${y}"/>
<path d="M-3-6 9 0-3 6Z" transform="translate(${x} ${y}) rotate(${angle})"/></g>`;
}

/** A round hole in the top of a box with this height. */
export const hole = ([x, y]: Point, height: number, radius: number): string =>
  `<ellipse cx="${x}" cy="${y - height}" rx="${round(radius * Math.sqrt(1.5))}" ry="${round(radius * Math.SQRT1_2)}" class="wk-hole"/>`;

/** A box whose `lid` can be moved up by as much as it is high: the walls seem to grow with it. */
export function risingBox(at: Point, [width, height, depth]: Size): { body: string; lid: string } {
  const corners = (
    [
      [-1, 1],
      [1, 1],
      [1, -1],
    ] as const
  ).map(([x, z]) => project([(x * width) / 2, 0, (z * depth) / 2]));
  const walls = corners.map(([x, y]) => `M${x} ${y}v-${height}`).join("");
  const outline = (d: string) => `<path transform="translate(${at.join(" ")})" class="wk-outline" d="${d}"/>`;
  const plain = box(at, [width, height, depth]);
  return {
    body: `${plain}${outline(`${walls}M${corners.map((corner) => corner.join(" ")).join("L")}`)}`,
    lid: `${plain}${outline(`${walls}${faces([width, height, depth]).top}`)}`,
  };
}

/** A flat outline laid onto the ground and raised; `middle` is the point of it that stands at `at`. */
export function raisedOutline(at: Point, outline: string, middle: Point, height: number): string {
  const slice = (y: number, kind: string) =>
    `<path class="${kind}" transform="translate(${at[0]} ${at[1] - y}) matrix(0.866 0.5 -0.866 0.5 0 0) translate(${-middle[0]} ${-middle[1]})" d="${outline}"/>`;
  const walls = Array.from({ length: height / 2 }, (_, index) => slice(2 * index, "wk-side"));
  return `<g>${walls.join("")}${slice(height, "wk-top")}</g>`;
}
