/*
 * Turns the solids read from a STEP file into mesh bodies of the project. One origin is worked out
 * for the whole assembly, and each part is then measured and placed against it, so the distances
 * between parts survive. The mesh itself holds only the shape, shrunk to a unit box; the true
 * dimensions are in size and the place in pos. The up axis has to be treated alike in all three,
 * or a part would be stretched or moved the wrong way.
 */
import type { StepImportResult } from "../../cad/cad-interface.ts";
import { encodePositions, FILE_UNITS, type ImportOptions, importedSize } from "../../core/model/mesh-data.ts";
import { rounded } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, Vec3 } from "../../core/model/types.ts";

const COLORS = ["#63b5a0", "#deb979", "#8fa9c2", "#c78e80", "#38bdf8", "#a78bfa"];
const THINNEST = 0.001;
const LONGEST = 1000;

/** The solids of a STEP file as mesh parts that keep their places; together they stand on the middle of the bed. */
export function prepareSTEPBodies(step: StepImportResult, options: Required<ImportOptions>): Body[] {
  const { unit, up, scale } = options;
  const factor = (FILE_UNITS.get(unit) ?? 1) * scale;
  const [x, y, z] = middleOf(step.rawMin, step.rawMax);
  // The middle along the two level axes and the lowest point along the upright one, so the
  // assembly stands at height zero.
  const origin: Vec3 = up === "Z" ? [x, y, step.rawMin[2]] : [x, step.rawMin[1], z];

  return step.parts.map(({ positions, triangles, min, max }, index) => {
    const center = middleOf(min, max);
    // A flat part has no extent along one axis, and unitBox would divide by zero there. Dividing
    // by the factor makes the least thickness 0.001 mm after scaling, whatever the unit.
    const extents = vector((axis) => Math.max(max[axis] - min[axis], THINNEST / factor));
    const size = importedSize(extents, up, factor);
    // One part that is too long refuses the whole import, as the throw leaves map before anything
    // is returned.
    if (size.some((length) => length > LONGEST)) {
      throw new Refusal("Rozměry dílu přesahují 1 000 mm. Uprav jednotky nebo měřítko.");
    }
    const place = vector((axis) => (center[axis] - origin[axis]) * factor);
    return {
      id: crypto.randomUUID(),
      type: "mesh",
      name: partName(options.name, index, step.parts.length),
      size: vector((axis) => rounded(size[axis], 3)),
      pos: vector((axis) => rounded(inWorld(place, up)[axis], 3)),
      rot: [0, 0, 0],
      color: COLORS[index % COLORS.length]!,
      mesh: { encoding: "float32-le", triangles, positions: encodePositions(unitBox(positions, center, extents, up)) },
    };
  });
}

/** The corners in their own box, which spans −0.5 to 0.5 along every axis that isn't too thin. */
function unitBox(positions: Float32Array, center: Vec3, extents: Vec3, up: "Y" | "Z"): Float32Array {
  const unit = new Float32Array(positions.length);
  const share = (at: number, axis: 0 | 1 | 2) => (positions[at + axis]! - center[axis]) / extents[axis];
  for (let at = 0; at < unit.length; at += 3) {
    unit[at] = share(at, 0);
    unit[at + 1] = up === "Z" ? share(at, 2) : share(at, 1);
    // Swapping y and z alone would mirror the part and turn its triangles inside out; the minus
    // makes it a rotation. inWorld has to do the same to the positions.
    unit[at + 2] = up === "Z" ? -share(at, 1) : share(at, 2);
  }
  return unit;
}

/**
 * 0 − y gives plain 0 for a zero, where −y would give −0.
 */
const inWorld = ([x, y, z]: Vec3, up: "Y" | "Z"): Vec3 => (up === "Z" ? [x, z, 0 - y] : [x, y, z]);

const vector = (at: (axis: 0 | 1 | 2) => number): Vec3 => [at(0), at(1), at(2)];

const middleOf = (min: Vec3, max: Vec3): Vec3 => vector((axis) => (min[axis] + max[axis]) / 2);

/**
 * A single part keeps the name as typed. Several get a number from 1, and the text is cut to 90
 * characters to leave room for it: "Box" becomes "Box 1" and "Box 2".
 */
function partName(name: string, index: number, count: number): string {
  const typed = name.trim();
  return count === 1 ? typed.slice(0, 100) || "Import STEP" : `${typed.slice(0, 90) || "STEP"} ${index + 1}`;
}
