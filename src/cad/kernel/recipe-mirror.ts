/** Mirrors the recipe of a solid, and makes sure that it gives the mirror image. */
import type { TopoDS_Edge, TopoDS_Shape } from "replicad-opencascadejs";
import { mostAlike } from "../../core/geometry/patches.ts";
import { between, dot, length, subtract } from "../../core/geometry/vectors.ts";
import { validRecipe } from "../../core/model/cad-schema.ts";
import type { EdgeReference, RecipeNode, Vec3 } from "../../core/model/types.ts";
import { mirroredRecipe, opposite, oppositeEdge, type Rounding } from "../mirrored-recipe.ts";
import { mergedMoves, sameEdge } from "../recipe-frames.ts";
import type { KernelScope } from "./kernel.ts";
import { gapBetween, type Mass, massOf } from "./measures.ts";
import { buildShape } from "./recipe-build.ts";
import { ShapeMap } from "./shape-map.ts";
import { edgeDescriptor, edgesOf, faceArea, faceCentre, facesOf, pointsOn } from "./topology.ts";
import { vertex } from "./wires.ts";

interface Mirrored {
  /** Its solid is known to the scope. */
  readonly root: RecipeNode;
  /** For each face of the mirrored solid the index of the one that it is the image of. */
  earlierFaces(): number[];
}

/** The share by which a solid and its image may differ. */
const SAME = 1e-3;

export function mirrored(scope: KernelScope, root: RecipeNode): Mirrored {
  const image = mirroredRecipe(root, (step, source) => imagesOfEdges(scope, step, source));
  const [before, after] = [buildShape(scope, root), buildShape(scope, image)];
  if (![false, true].some((again) => areImages(scope, before, after, again))) {
    throw new Error("The mirrored recipe gives another solid.");
  }
  // Shapes that had to be turned over may make a long recipe too long.
  const kept = [image, mergedMoves(image)].find(validRecipe);
  if (!kept) throw new Error("The mirrored recipe can't be stored.");
  return {
    root: kept,
    earlierFaces: () => imagesOfFaces(scope, before, after),
  };
}

function areImages(scope: KernelScope, before: TopoDS_Shape, after: TopoDS_Shape, again: boolean): boolean {
  const [was, is] = [before, after].map((shape) => massOf(scope, shape, { again })) as [Mass, Mass];
  const beside = length(subtract(is.centre, opposite(was.centre)));
  return Math.abs(is.volume / was.volume - 1) < SAME && beside < SAME * Math.cbrt(was.volume);
}

/** How far (mm) an image may lie from where it belongs: the kernel approximates where curved faces meet. */
const ACCURACY = 1e-3;

interface FoundEdge {
  readonly edge: TopoDS_Edge;
  readonly reference: EdgeReference;
}

function imagesOfEdges(scope: KernelScope, step: Rounding, source: RecipeNode): EdgeReference[] {
  const describe = (edge: TopoDS_Edge): FoundEdge => ({ edge, reference: edgeDescriptor(scope, edge) });
  const old = rimsOf(scope, buildShape(scope, step.source)).map(describe);
  const present = rimsOf(scope, buildShape(scope, source)).map(describe);
  const found = step.edges.flatMap((wanted) => {
    const original = old.find(({ reference }) => sameEdge(wanted, reference));
    if (!original) return [];
    const image = oppositeEdge(wanted);
    const same = present.find(({ reference }) => sameEdge(image, reference));
    if (same) return same;
    // A round edge begins elsewhere, and may be cut there: one piece of it stands for the whole, as it is rounded as a whole.
    const images = present.filter((edge) => isImage(scope, original, edge));
    if (!images.length) throw new Error("An edge has no mirror image.");
    return images;
  });
  return [...new Set(found)].map(({ reference }) => reference);
}

/**
 * The edges where two faces meet. The others, where a round face begins or ends in a tip, lie elsewhere on the mirror image;
 * they may have been picked with the rest, but nothing is rounded there.
 */
function rimsOf(scope: KernelScope, shape: TopoDS_Shape): TopoDS_Edge[] {
  const seen = new ShapeMap<true>(scope);
  const rims = new ShapeMap<true>(scope);
  for (const edge of facesOf(scope, shape).flatMap((face) => edgesOf(scope, face))) {
    if (!seen.add(edge, true)) rims.add(edge, true);
  }
  return edgesOf(scope, shape).filter((edge) => rims.get(edge));
}

/** Whether one of the two lies along the mirror image of the other. */
function isImage(scope: KernelScope, original: FoundEdge, edge: FoundEdge): boolean {
  const liesAlong = (one: FoundEdge, { edge: other, reference }: FoundEdge) => {
    const line = pointsOn(scope, other);
    return pointsOn(scope, one.edge).every((point) => {
      const at = opposite(point);
      // The kernel needs long for the exact distance, and most edges run somewhere else.
      const isNear = distanceToLine(at, line) < reference.length / 10 + ACCURACY;
      return isNear && gapBetween(scope, vertex(scope, at), other) < ACCURACY;
    });
  };
  return liesAlong(original, edge) || liesAlong(edge, original);
}

function distanceToLine(at: Vec3, line: readonly Vec3[]): number {
  const distances = line.slice(1).map((to, index) => {
    const from = line[index]!;
    const along = subtract(to, from);
    const share = dot(subtract(at, from), along) / (dot(along, along) || 1);
    return length(subtract(at, between(from, to, Math.min(1, Math.max(0, share)))));
  });
  return Math.min(...distances);
}

function imagesOfFaces(scope: KernelScope, before: TopoDS_Shape, after: TopoDS_Shape): number[] {
  const patches = (shape: TopoDS_Shape) =>
    facesOf(scope, shape).map((face) => ({ at: faceCentre(scope, face), area: faceArea(scope, face) }));
  const images = patches(before).map(({ at, area }) => ({ at: opposite(at), area }));
  return patches(after).map((face) => mostAlike(face, images));
}
