/** Where a print would begin over nothing: no printer can lay a line into the air. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { createKeeper } from "../layer-skins.ts";
import { buildMesh, type Loop, sliceMesh } from "../mesh-slicing.ts";
import type { AirStart } from "../printing-interface.ts";

type Mesh = ReturnType<typeof buildMesh>;

/** What begins this little above the bed sticks to it all the same. */
const ON_BED = 0.2;
/** A line sinks so far, in mm, and is held by what it finds there. What grows together within that height hangs on its neighbours. */
const SAG = 0.5;
/** Starts at almost the same height are looked at together. */
const STEP = 0.2;
/** So small, in mm² and mm, are the burrs of a rough surface: the lines around take them along. */
const BURR = { area: 1, height: 2 };
/** Sides that lie against one another become one wall, which carries what reaches hardly beyond it, such as raised letters. */
const TOUCH = 0.02;
const REACH = 1;

/**
 * The parts (nine numbers for each triangle, in mm with Y up) that begin over nothing, or have a place that does. `bed` is the
 * height of the bed. A part is looked at by itself: one that only stands beside another is not held by it.
 */
export function partsInAir(
  { CrossSection: Region }: ManifoldToplevel,
  parts: readonly ArrayLike<number>[],
  bed: number,
): AirStart[] {
  const meshes = parts.map(buildMesh);

  function isHeld(mesh: Mesh, start: number): boolean {
    const { keep, release } = createKeeper();
    const regionOf = (loops: Loop[]): CrossSection => keep(new Region(loops.length ? loops : [[]], "NonZero"));
    const piecesAt = (height: number) => regionOf(sliceMesh(mesh, height)).decompose().map(keep);
    const meet = (piece: CrossSection, others: readonly CrossSection[]) =>
      others.some((other) => !keep(piece.intersect(other)).isEmpty());
    function leansOn(piece: CrossSection, wall: CrossSection): boolean {
      const contact = keep(keep(piece.offset(TOUCH, "Miter")).intersect(wall));
      if (contact.isEmpty()) return false;
      const carried = keep(keep(contact.hull()).offset(REACH, "Miter"));
      return keep(piece.intersect(carried)).area() > piece.area() / 2;
    }
    try {
      const top = mesh.highest.reduce((most, each) => Math.max(most, each), start);
      const under = [0.1, 0.3, SAG].map((depth) => start - depth * (1 + 1e-6)).filter((height) => height > bed);
      const below = regionOf(under.flatMap((height) => meshes.flatMap((other) => sliceMesh(other, height))));
      let layer = piecesAt(Math.min(start + STEP, (start + top) / 2));
      let loose = layer.filter((piece) => !meet(piece, [below]) && !leansOn(piece, below));
      for (let rise = SAG; loose.length; rise += SAG) {
        const next = piecesAt(Math.min(start + rise, (start + top) / 2));
        const held = [below, ...layer.filter((piece) => !loose.includes(piece))];
        const ended = loose.filter((piece) => !meet(piece, next));
        loose = next.filter((piece) => meet(piece, loose) && !meet(piece, held));
        layer = next;
        if ([...ended, ...loose].some((piece) => piece.area() > BURR.area || rise > BURR.height)) return false;
      }
      return true;
    } finally {
      release();
    }
  }

  return meshes.flatMap((mesh, part) => {
    const lowest = mesh.lowest[0]!;
    // A part that stands keeps its place while one of its edges sags down to the bed.
    const onBed = bed + (lowest > bed + ON_BED ? ON_BED : SAG);
    const start = startsOf(mesh).find((height) => height > onBed && !isHeld(mesh, height));
    if (start === undefined) return [];
    return { part, height: start - bed, isWhole: start - lowest < STEP };
  });
}

/** The heights at which something of the surface begins: corners without a lower neighbour, from the bottom up. */
function startsOf({ vertices, corners }: Mesh): number[] {
  const hasLower = new Uint8Array(vertices.length / 3);
  const height = (vertex: number) => vertices[3 * vertex + 1]!;
  for (let face = 0; face < corners.length; face += 3) {
    for (let i = 0; i < 3; i++) {
      const [a, b] = [corners[face + i]!, corners[face + ((i + 1) % 3)]!];
      if (height(a) !== height(b)) hasLower[height(a) > height(b) ? a : b] = 1;
    }
  }
  const heights = new Map<number, number>();
  for (const [vertex, isHigher] of hasLower.entries()) {
    if (isHigher) continue;
    const step = Math.floor(height(vertex) / STEP);
    heights.set(step, Math.min(heights.get(step) ?? Infinity, height(vertex)));
  }
  return [...heights.values()].sort((a, b) => a - b);
}
