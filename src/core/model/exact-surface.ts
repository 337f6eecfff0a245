import { isMeshLike } from "./cad-schema.ts";
import { hasLiveMods } from "./mods-schema.ts";
import type { Body } from "./types.ts";

/** Taper and live modifiers are no part of the recipe: a body that has them must not be drawn from its exact solid. */
export const isReshaped = (body: Body): boolean =>
  body.type !== "cad" && (Math.abs(body.taper ?? 0) >= 0.001 || hasLiveMods(body.mods));

export const isPainted = ({ faceColors = {} }: Body): boolean => Object.keys(faceColors).length > 0;

/** Whether single exact faces of the body are painted. */
export const hasPaintedFaces = (body: Body): boolean =>
  Object.keys(body.faceColors ?? {}).some((key) => key.startsWith("c:")) && !isMeshLike(body);

/** Whether the exact solid must be known: the body is drawn from it, or its faces say where the colours are. */
export const needsExactSolid = (body: Body): boolean => body.type === "cad" || hasPaintedFaces(body);

/** Whether the body can be drawn from its exact solid only, which the CAD worker has to compute first. */
export const needsExactSurface = (body: Body): boolean => needsExactSolid(body) && !isReshaped(body);
