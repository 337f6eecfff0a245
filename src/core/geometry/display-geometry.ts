import { BoxGeometry, type BufferGeometry, ConeGeometry, CylinderGeometry, SphereGeometry } from "three";
import { decodePositions } from "../model/mesh-data.ts";
import { hasLiveMods } from "../model/mods-schema.ts";
import { RecentCache } from "../model/recent-cache.ts";
import { holesOf } from "../model/through-holes.ts";
import type { Body } from "../model/types.ts";
import { profileExtrusion } from "./extrusion.ts";
import { applyLiveMods } from "./live-mods.ts";
import { meshSurface } from "./mesh-surface.ts";
import { creasedNormals, flatNormals, SMOOTH_ANGLE } from "./normals.ts";
import { presetGeometry } from "./preset-geometry.ts";
import { type Surface, spread } from "./surface.ts";
import { isTapered, tapered } from "./taper.ts";
import { geometryOf, surfaceOf } from "./three-surface.ts";

/**
 * Undoing, hiding, thumbnails and exports ask for the same triangles again and again: what was built once is only
 * copied. A project's meshes need a quarter of this room, 200 plates full of holes a half.
 */
const surfaces = new RecentCache<string, Surface>(
  { entries: 1000, size: 128_000_000 },
  ({ positions, normals, index }) => positions.byteLength + normals.byteLength + (index?.byteLength ?? 0),
);

/**
 * The triangles of a body in its unit frame: the caller scales them by `size`, turns them by `rot` and moves them to
 * `pos`. Every call gives a geometry of its own, which the caller may change and has to dispose.
 *
 * Geometries with the same triangles carry the same object in `userData.source`: a key for what others work out from
 * the triangles and want to keep, such as face regions. A clone carries it too, even when it is changed afterwards.
 */
export function geometry(body: Body): BufferGeometry {
  return copyOf(surfaceFor(body));
}

/**
 * The same for a picture of a project that isn't open. A large mesh is not kept: with those of all projects the page would
 * fill, and forget what the person works on.
 */
export function passingGeometry(body: Body): BufferGeometry {
  return body.type === "mesh" ? copyOf(surfaces.peek(keyOf(body)) ?? build(body)) : geometry(body);
}

function copyOf(surface: Surface): BufferGeometry {
  const copy = geometryOf(surface);
  copy.userData.source = surface;
  return copy;
}

/** How many triangles `geometry` would give, without copying any. */
export function displayedTriangles(body: Body): number {
  const { positions, index, row } = surfaceFor(body);
  return ((index?.length ?? positions.length / 3) / 3) * (row?.count ?? 1);
}

function surfaceFor(body: Body): Surface {
  const key = keyOf(body);
  const known = surfaces.get(key);
  if (known) return known;
  const surface = build(body);
  surfaces.set(key, surface);
  return surface;
}

/** Everything that shapes the triangles, and nothing else. The size counts only where the shape depends on it. */
function keyOf(body: Body): string {
  const { type, size, smooth, taper, mods } = body;
  if (type === "cad") return type;
  const holes = holesOf(body);
  const modified = hasLiveMods(mods);
  const creased = smooth === true && (modified || type === "mesh");
  const sized = modified || creased || type === "preset" || holes.length;
  return JSON.stringify([
    type,
    sized ? size : 0,
    creased,
    type === "mesh" && [numberOf(decodePositions(body.mesh)), body.sculpted === true],
    type === "extrusion" && body.profile,
    holes,
    type === "preset" && body.preset,
    isTapered(taper) && taper,
    modified && mods,
  ]);
}

/** A number for every decoded mesh: its text, millions of characters long, would be copied with every key. */
const meshNumbers = new WeakMap<Float32Array, number>();
let lastNumber = 0;

function numberOf(mesh: Float32Array): number {
  const number = meshNumbers.get(mesh) ?? ++lastNumber;
  meshNumbers.set(mesh, number);
  return number;
}

function build(body: Body): Surface {
  // The exact surface comes from the CAD worker; until then its box stands in.
  if (body.type === "cad") return surfaceOf(new BoxGeometry());
  const { mods, ...unmodified } = body;
  if (hasLiveMods(mods)) {
    const { positions, index } = surfaceFor(unmodified);
    const shading = body.smooth
      ? (corners: Float32Array) => creasedNormals(corners, SMOOTH_ANGLE, body.size)
      : flatNormals;
    return applyLiveMods(index ? spread(positions, index) : positions, mods, body.size, shading);
  }
  const { taper, ...straight } = unmodified;
  return isTapered(taper) ? tapered(surfaceFor(straight), taper) : baseSurface(body);
}

function baseSurface(body: Body): Surface {
  if (body.type === "mesh") {
    return meshSurface(body.mesh, body.smooth ? "creased" : body.sculpted === true ? "sculpted" : "flat", body.size);
  }
  return surfaceOf(baseGeometry(body));
}

function baseGeometry(body: Body): BufferGeometry {
  if (body.type === "extrusion" || holesOf(body).length) return profileExtrusion(body);
  switch (body.type) {
    case "preset":
      return presetGeometry(body);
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
