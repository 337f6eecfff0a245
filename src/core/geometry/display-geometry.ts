import { BoxGeometry, type BufferGeometry, ConeGeometry, CylinderGeometry, SphereGeometry } from "three";
import type { Body } from "../model/types.ts";
import { profileExtrusion } from "./extrusion.ts";
import { applyTaper } from "./taper.ts";

/**
 * The triangles of a body in its unit frame: the caller scales them by `size`, turns them by `rot` and moves them to
 * `pos`. Every call gives a geometry of its own, which the caller may change and has to dispose.
 */
export function geometry(body: Body): BufferGeometry {
  // The exact surface comes from the CAD worker; until then its box stands in.
  if (body.type === "cad") return new BoxGeometry();
  const shape = baseGeometry(body);
  applyTaper(shape, body.taper);
  return shape;
}

function baseGeometry(body: Body): BufferGeometry {
  if (body.type === "extrusion" || body.holes?.length) return profileExtrusion(body);
  switch (body.type) {
    case "sphere":
      return new SphereGeometry(0.5, 40, 28);
    case "cone":
      return new ConeGeometry(0.5, 1, 48);
    case "cylinder":
      return new CylinderGeometry(0.5, 0.5, 1, 96);
    default:
      return new BoxGeometry();
  }
}
