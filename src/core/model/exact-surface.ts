import { isMeshLike } from "./cad-schema.ts";
import { hasLiveMods } from "./mods-schema.ts";
import type { Body } from "./types.ts";

/** Taper and live modifiers are no part of the recipe: a body that has them must not be drawn from its exact solid. */
export const isReshaped = (body: Body): boolean =>
  body.type !== "cad" && (Math.abs(body.taper ?? 0) >= 0.001 || hasLiveMods(body.mods));

/** Whether the body can be drawn from its exact solid only, which the CAD worker has to compute first. */
export function needsExactSurface(body: Body): boolean {
  if (body.type === "cad") return true;
  const faces = Object.keys(body.faceColors ?? {});
  return faces.some((key) => key.startsWith("c:")) && !isMeshLike(body) && !isReshaped(body);
}
