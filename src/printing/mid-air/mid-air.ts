/** Where a print would begin over nothing, or on next to nothing: no printer can lay a line into the air. */
import type { CrossSection, ManifoldToplevel } from "manifold-3d";
import { rangeOf } from "../../core/geometry/surface.ts";
import { createKeeper, regionOf } from "../layer-skins.ts";
import { type IndexedMesh, sliceMesh } from "../mesh-slicing.ts";
import type { BadStart } from "../printing-interface.ts";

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
 * What a part holds in its first layer, against what it holds 2 mm higher: a tip, an edge or a rounded underside has a
 * twentieth at most, a round bar that lies on the bed a fifth. Small feet under a large box hold it with `enough` mm².
 */
const TIP = { foot: 0.1, body: 2, share: 0.1, enough: 150 };

/**
 * The parts that can't be begun where they stand. `bed` is the height of the bed. A part is looked at by itself: one that only
 * stands beside another is not held by it.
 */
export function badStarts(
  { CrossSection: Region }: ManifoldToplevel,
  meshes: readonly IndexedMesh[],
  bed: number,
): BadStart[] {
  const topOf = ({ highest }: IndexedMesh) => highest.reduce((most, each) => Math.max(most, each), -Infinity);
  const places = meshes.map(({ vertices }) => [rangeOf(vertices, 0), rangeOf(vertices, 2)]);
  /** Those that a part may touch, itself among them. */
  const around = (part: number) =>
    meshes.filter((_, other) =>
      places[part]!.every(([low, high], i) => {
        const [otherLow, otherHigh] = places[other]![i]!;
        return otherLow <= high + TOUCH && low <= otherHigh + TOUCH;
      }),
    );

  function isHeld(part: number, start: number): boolean {
    const mesh = meshes[part]!;
    const { keep, release } = createKeeper();
    const piecesAt = (height: number) =>
      keep(regionOf(Region, sliceMesh(mesh, height)))
        .decompose()
        .map(keep);
    const meet = (piece: CrossSection, others: readonly CrossSection[]) =>
      others.some((other) => !keep(piece.intersect(other)).isEmpty());
    function leansOn(piece: CrossSection, wall: CrossSection): boolean {
      const contact = keep(keep(piece.offset(TOUCH, "Miter")).intersect(wall));
      if (contact.isEmpty()) return false;
      const carried = keep(keep(contact.hull()).offset(REACH, "Miter"));
      return keep(piece.intersect(carried)).area() > piece.area() / 2;
    }
    try {
      const top = topOf(mesh);
      const under = [0.1, 0.3, SAG].map((depth) => start - depth * (1 + 1e-6)).filter((height) => height > bed);
      const others = around(part);
      const below = keep(
        regionOf(
          Region,
          under.flatMap((height) => others.flatMap((other) => sliceMesh(other, height))),
        ),
      );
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

  function standsOnTip(part: number): boolean {
    const { keep, release } = createKeeper();
    const bottom = meshes[part]!.lowest[0]!;
    const heights = [TIP.foot, Math.min(TIP.body, (topOf(meshes[part]!) - bottom) / 2)].map((rise) => bottom + rise);
    const sectionsOf = (mesh: IndexedMesh) => heights.map((height) => keep(regionOf(Region, sliceMesh(mesh, height))));
    const isTip = (sections: readonly CrossSection[][]) => {
      const [foot, body] = [0, 1].map((i) => sections.reduce((sum, each) => sum + each[i]!.area(), 0));
      return foot! < Math.min(TIP.enough, TIP.share * body!);
    };
    try {
      const own = sectionsOf(meshes[part]!);
      if (!isTip([own])) return false;
      // What grows into others stands on their feet, too.
      const grown = [own];
      const others = around(part)
        .filter((mesh) => mesh !== meshes[part])
        .map(sectionsOf);
      for (const one of grown) {
        const reached = one.map((section) => keep(section.offset(TOUCH, "Miter")));
        for (let i = others.length - 1; i >= 0; i--) {
          const isJoined = others[i]!.some((section, k) => !keep(section.intersect(reached[k]!)).isEmpty());
          if (isJoined) grown.push(...others.splice(i, 1));
        }
      }
      return isTip(grown);
    } finally {
      release();
    }
  }

  return meshes.flatMap((mesh, part): BadStart[] => {
    const lowest = mesh.lowest[0]!;
    // A part that stands keeps its place while one of its edges sags down to the bed.
    const onBed = bed + (lowest > bed + ON_BED ? ON_BED : SAG);
    const start = startsOf(mesh).find((height) => height > onBed && !isHeld(part, height));
    if (start !== undefined) {
      return [{ part, kind: start - lowest < STEP ? "in-air" : "place-in-air", height: start - bed }];
    }
    return standsOnTip(part) ? [{ part, kind: "on-tip", height: lowest - bed }] : [];
  });
}

/** The heights at which something of the surface begins: corners without a lower neighbour, from the bottom up. */
function startsOf({ vertices, corners }: IndexedMesh): number[] {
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
