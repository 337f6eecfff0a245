/** Ready-made groups of parts for a spaceship; those with a left and a right side come as a pair. */

import type { Bodies, Body, PresetParams, Vec3 } from "../../core/model/types.ts";
import { inLanguage } from "../../core/platform/i18n.ts";

/**
 * The conditional type makes `Omit` work on each member of the `Body` union in turn. A plain
 * `Omit<Body, "id">` would keep only the keys that the members share, and lose `preset` from the
 * type.
 */
type Unnumbered<Part> = Part extends Body ? Omit<Part, "id"> : never;
type KitPart = Unnumbered<Body>;

/**
 * Parameters that a kit leaves out are stored as an empty record, not filled in with defaults
 * here.
 */
function shape(
  name: string,
  [id, params]: readonly [id: string, params?: PresetParams],
  size: Vec3,
  pos: Vec3,
  color: string,
  rot: Vec3 = [0, 0, 0],
): KitPart {
  return { name, type: "preset", size, pos, rot, color, preset: { shape: id, params: params ?? {} } };
}

/**
 * The quarter turn about X lays the height, the middle number of `size`, along Z. A rod of [3.5,
 * 32, 3.5] at z = -16 thus reaches from -32 to 0.
 */
function rod(name: string, size: Vec3, pos: Vec3, color: string): KitPart {
  return { name, type: "cylinder", size, pos, rot: [90, 0, 0], color };
}

/**
 * Positions are centres, so a part that is moved or resized has to be checked against its
 * neighbours. The hull spans z from -23 to 47 and the prow from -57 to -23, so they just meet. The
 * wings start at x = 13, 2 inside the hull's side at 15.
 */
const KITS = new Map<string, readonly KitPart[]>([
  [
    "hull",
    [
      shape("Trup lodi", ["rounded", { radius: 3 }], [30, 14, 70], [0, 10, 12], "#334155"),
      shape("Příď lodi", ["prow"], [30, 14, 34], [0, 10, -40], "#475569"),
    ],
  ],
  [
    "wings",
    [
      shape("Pravé křídlo", ["wedge"], [42, 42, 4], [34, 9, 14], "#1e293b", [-90, 0, 0]),
      shape("Levé křídlo", ["wedge"], [42, 42, 4], [-34, 9, 14], "#1e293b", [90, 0, 180]),
    ],
  ],
  [
    "engines",
    [
      shape("Pravý motor", ["tube", { wall: 2.2 }], [12, 24, 12], [13, 10, 44], "#475569", [90, 0, 0]),
      shape("Levý motor", ["tube", { wall: 2.2 }], [12, 24, 12], [-13, 10, 44], "#475569", [90, 0, 0]),
      rod("Pravá tryska", [7, 8, 7], [13, 10, 53], "#38bdf8"),
      rod("Levá tryska", [7, 8, 7], [-13, 10, 53], "#38bdf8"),
    ],
  ],
  [
    "cockpit",
    [{ name: "Kokpit", type: "sphere", size: [18, 10, 32], pos: [0, 17, -6], rot: [0, 0, 0], color: "#38bdf8" }],
  ],
  [
    "cannons",
    [
      rod("Pravé dělo", [3.5, 32, 3.5], [24, 9, -16], "#94a3b8"),
      rod("Levé dělo", [3.5, 32, 3.5], [-24, 9, -16], "#94a3b8"),
      rod("Pravý laser", [2.4, 6, 2.4], [24, 9, -34], "#ef4444"),
      rod("Levý laser", [2.4, 6, 2.4], [-24, 9, -34], "#ef4444"),
    ],
  ],
  [
    "reactor",
    [
      shape("Štítový reaktor", ["polygon", { sides: 6 }], [18, 8, 18], [0, 16, 20], "#0284c7"),
      shape("Prstenec štítu", ["torus", { tube: 4 }], [22, 4, 22], [0, 16, 20], "#38bdf8"),
    ],
  ],
  ["fin", [shape("Stabilizátor", ["wedge"], [26, 18, 4], [0, 24, 26], "#64748b", [0, 90, 0])]],
]);

/** New parts of a kit, or none of an unknown one. */
export const shipKit = (kind: string): Bodies =>
  (KITS.get(kind) ?? []).map((part) => ({ ...part, name: inLanguage(part.name), id: crypto.randomUUID() }));
