import { geometry } from "../../core/geometry/display-geometry.ts";
import { mostAlike, type Patch } from "../../core/geometry/patches.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { add, cross, length, scaled, subtract, turned } from "../../core/geometry/vectors.ts";
import type { Body, Vec3 } from "../../core/model/types.ts";
import { changed } from "../state/body-edits.ts";
import { meshRegions } from "./face-regions.ts";

/**
 * The mirrored copy of a body with the colours of its flat regions where the mirror image has them. A mesh keeps the order
 * of its triangles, and so the names of its regions; other shapes are built anew.
 */
export function withMirroredPaint(body: Body, copy: Body): Body {
  const painted = Object.entries(body.faceColors ?? {}).filter(([key]) => key.startsWith("m:"));
  if (!painted.length || body.type === "mesh") return copy;
  const [were, are] = [regionsOf(body), regionsOf(copy)];
  const names = [...are.keys()];
  const patches = [...are.values()];
  const colors = painted.flatMap(([key, color]) => {
    const region = were.get(key);
    if (!region) return [];
    const [x, y, z] = region.at;
    return [[names[mostAlike({ ...region, at: [0 - x, y, z] }, patches)], color]];
  });
  return { ...copy, faceColors: Object.fromEntries(colors) };
}

/** The flat regions of a body, as they are before it is bent, by their face-paint keys; turned as the body is. */
function regionsOf(body: Body): Map<string, Patch> {
  const surface = geometry(changed(body, { taper: undefined, mods: undefined }));
  const corners = cornersOf(surface, body.size);
  const keys = meshRegions(surface);
  surface.dispose();
  const regions = new Map<string, Patch>();
  keys.forEach((key, triangle) => {
    if (!key) return;
    const corner = (i: number): Vec3 => {
      const at = 9 * triangle + 3 * i;
      return [corners[at]!, corners[at + 1]!, corners[at + 2]!];
    };
    const [a, b, c] = [corner(0), corner(1), corner(2)];
    const area = length(cross(subtract(b, a), subtract(c, a))) / 2;
    const middle = turned(scaled(add(a, add(b, c)), 1 / 3), body.rot);
    const { at, area: known } = regions.get(key) ?? { at: middle, area: 0 };
    const whole = known + area;
    regions.set(key, { area: whole, at: whole ? add(at, scaled(subtract(middle, at), area / whole)) : at });
  });
  return regions;
}
