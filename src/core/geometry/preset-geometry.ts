/*
 * Builds the geometry of a preset from its shape, size and parameters. Mesh presets go to
 * `shipGeometry`, some shapes are put together in the switch, and the rest are drawn as profile
 * commands, which `outline` flattens into corners for `extrude`. Wall, radius and tube are lengths
 * in the unit of the size, so they are divided by it to fit the unit box.
 */
import { type BufferGeometry, ConeGeometry, TorusGeometry } from "three";
import { RoundedBoxGeometry } from "three/addons/geometries/RoundedBoxGeometry.js";
import { MESH_PRESETS } from "../model/cad-schema.ts";
import { type ProfileCommand, presetDefaults, profileCommands } from "../model/preset-schema.ts";
import type { PresetBody, Vec2 } from "../model/types.ts";
import { ellipse, extrude } from "./extrusion.ts";
import { shipGeometry } from "./ship-geometry.ts";
import { geometryOf } from "./three-surface.ts";

const QUARTER_TURN = Math.PI / 2;

/** A preset shape in the unit box, as its size and parameters make it. */
export function presetGeometry({ preset, size }: PresetBody): BufferGeometry {
  const [width, height, depth] = size;
  const { wall, radius, tube } = { ...presetDefaults(preset.shape), ...preset.params };
  if (MESH_PRESETS.has(preset.shape)) return geometryOf(shipGeometry(preset.shape, preset.params));
  switch (preset.shape) {
    case "prow":
      return new ConeGeometry(0.5, 1, 64).rotateX(-QUARTER_TURN);
    case "wedge":
      return extrude(WEDGE).rotateX(QUARTER_TURN);
    case "tube": {
      // Each axis has its own divisor, so the wall keeps its thickness once the box is stretched
      // to its size: a wall of 2 in a width of 20 leaves a half-width of 0.4, which is 8 of 10.
      const opening: Vec2 = [0.5 - wall / width, 0.5 - wall / depth];
      return extrude(ellipse([0, 0], [0.5, 0.5], 1), [ellipse([0, 0], opening, -1)]);
    }
    case "torus":
      // Built at full size and then shrunk, so that the tube is round again at the real size. A
      // width of 40 and a tube of 8 give a ring radius of 16 plus 4 of tube, just half the width.
      return new TorusGeometry((width - tube) / 2, tube / 2, 24, 96)
        .rotateX(QUARTER_TURN)
        .scale(1 / width, 1 / height, 1 / depth);
    case "rounded":
      return new RoundedBoxGeometry(width, height, depth, 4, radius).scale(1 / width, 1 / height, 1 / depth);
    default:
      return extrude(outline(profileCommands(preset.shape, preset.params)));
  }
}

const WEDGE: readonly Vec2[] = [
  [-0.5, -0.5],
  [0.5, -0.5],
  [-0.5, 0.5],
];

const CURVE_SEGMENTS = 32;

/** The corners of an outline that is drawn along X and Z. Z runs against the sketch's second axis, hence the way back. */
function outline(commands: readonly ProfileCommand[]): Vec2[] {
  const corners: Vec2[] = [];
  for (const command of commands) {
    if (command[0] !== "C") {
      corners.push([command[1], command[2]]);
      continue;
    }
    const [, x1, y1, x2, y2, x, y] = command;
    const [startX, startY] = corners.at(-1) ?? [0, 0];
    // Starts at 1 because the curve's start is already the last corner.
    for (let i = 1; i <= CURVE_SEGMENTS; i++) {
      const t = i / CURVE_SEGMENTS;
      corners.push([bezier(t, startX, x1, x2, x), bezier(t, startY, y1, y2, y)]);
    }
  }
  // A curve that returns to the start repeats it.
  const [first, last] = [corners[0], corners.at(-1)];
  // Exact comparison is enough: at t = 1 `bezier` returns its end point without rounding.
  if (first && last && first[0] === last[0] && first[1] === last[1]) corners.pop();
  return corners.map(([x, z]): Vec2 => [x, -z]).reverse();
}

const bezier = (t: number, a: number, b: number, c: number, d: number): number =>
  a * (1 - t) ** 3 + 3 * b * t * (1 - t) ** 2 + 3 * c * t ** 2 * (1 - t) + d * t ** 3;
