/** One step of a recipe on a solid that has changed under it: its edges, faces and tool go with what they belong to. */
import type { TopoDS_Face, TopoDS_Shape } from "replicad-opencascadejs";
import { add, dot, scaled, subtract } from "../../core/geometry/vectors.ts";
import { rounded } from "../../core/model/numbers.ts";
import type { EdgeReference, FaceReference, FeatureNode, RecipeNode, Vec2, Vec3 } from "../../core/model/types.ts";
import { faceBasis, sameEdge } from "../recipe-frames.ts";
import type { FaceNames } from "./face-names.ts";
import type { KernelScope } from "./kernel.ts";
import { findFace } from "./recipe-build.ts";
import { withTypedPlace } from "./sketch-place.ts";
import { movedTool } from "./tool-transfer.ts";
import { edgeDescriptor, edgesOf, faceArea, faceCentre, faceNormal, facesOf, surfaceType } from "./topology.ts";

export interface StepChange {
  readonly scope: KernelScope;
  readonly names: FaceNames;
  /** The same step as it was, with what it worked on and what it made. */
  readonly before: { readonly node: RecipeNode; readonly source: TopoDS_Shape; readonly shape: TopoDS_Shape };
  /** The step as the person wants it. */
  readonly wanted: RecipeNode;
  /** What the step works on now. */
  readonly source: TopoDS_Shape;
  /** Whether a number of the step follows an expression, and so nothing else. */
  isBound(path: string): boolean;
}

/** A reference that leads nowhere stays as it is: the builder refuses it in words, unless something lies at the very place. */
export function movedStep(step: RecipeNode, change: StepChange): RecipeNode {
  switch (step.kind) {
    case "fillet":
    case "chamfer":
      return { ...step, edges: movedEdges(step.edges, change) };
    case "feature":
      return movedFeature(step, change);
    case "shell": {
      const moved = movedFace(step.face, change);
      // Only one face can be left open.
      return moved && moved.pieces === 1 ? { ...step, face: moved.reference } : step;
    }
    case "draft":
      return { ...step, face: movedFace(step.face, change)?.reference ?? step.face };
    case "boolean":
      return { ...step, right: movedTool(step, change) };
    default:
      return step;
  }
}

interface Named {
  readonly name: string;
  /** Tells those of the same name apart. */
  readonly at: Vec3;
}

/** In the order in which they lie along the direction where they are farthest apart; that outlives a change of sizes. */
function inOrder<Item extends Named>(items: readonly Item[], like: readonly Named[] = items): Item[] {
  const spread = (axis: number) => {
    const values = like.map(({ at }) => at[axis]!);
    return Math.max(...values) - Math.min(...values);
  };
  const axes = [0, 1, 2].sort((a, b) => spread(b) - spread(a));
  return items.toSorted((a, b) => {
    const axis = axes.find((each) => Math.abs(a.at[each]! - b.at[each]!) > 1e-3);
    return axis === undefined ? 0 : a.at[axis]! - b.at[axis]!;
  });
}

/** What some of the old things have become; empty when that can't be told. */
function successors<Item extends Named>(picked: readonly Item[], old: readonly Item[], now: readonly Item[]): Item[] {
  const names = new Set(picked.map(({ name }) => name));
  return [...names].flatMap((name) => {
    const isAlike = (item: Item) => item.name === name;
    const [were, chosen] = [inOrder(old.filter(isAlike)), picked.filter(isAlike)];
    const are = inOrder(now.filter(isAlike), were);
    if (were.length === are.length) return chosen.map((item) => are[were.indexOf(item)]!);
    // Whatever it has been split into, or put together from, is meant as long as all of it was.
    return chosen.length === were.length ? are : [];
  });
}

/** The thing of before that this one was, or was a piece of. */
export function predecessor<Item extends Named>(item: Item, now: readonly Item[], old: readonly Item[]) {
  const isAlike = ({ name }: Named) => name === item.name;
  const were = inOrder(old.filter(isAlike));
  const are = inOrder(now.filter(isAlike), were);
  return were[were.length === are.length ? are.indexOf(item) : 0];
}

interface EdgePlace extends Named {
  readonly reference: EdgeReference;
}

function movedEdges(edges: readonly EdgeReference[], { scope, names, before, source }: StepChange) {
  const placesOf = (shape: TopoDS_Shape): EdgePlace[] =>
    names.edgesOf(shape).map(({ edge, name }) => {
      const reference = edgeDescriptor(scope, edge);
      return { name, reference, at: reference.mid };
    });
  const [old, now] = [placesOf(before.source), placesOf(source)];
  const picked = edges.flatMap((wanted) => old.filter(({ reference }) => sameEdge(wanted, reference)));
  if (picked.length !== edges.length) return edges;
  const moved = successors(picked, old, now);
  return moved.length ? moved.map(({ reference }) => reference) : edges;
}

interface FacePlace extends Named {
  readonly face: TopoDS_Face;
}

interface MovedFace {
  readonly reference: FaceReference;
  /** How the face has moved as a whole; holes that were made in it don't count. */
  readonly by: Vec3;
  /** What it consists of now; the reference is to the largest. */
  readonly pieces: number;
}

function movedFace({ center, normal }: FaceReference, change: StepChange): MovedFace | undefined {
  const { scope, names, before, source } = change;
  const found = findFace(scope, before.source, { center, normal });
  if (!found) return undefined;
  const name = names.of(found);
  const placesOf = (shape: TopoDS_Shape): FacePlace[] =>
    facesOf(scope, shape)
      .filter((face) => names.of(face) === name && surfaceType(scope, face) === "PLANE")
      .map((face) => ({ name, face, at: faceCentre(scope, face) }));
  const [old, now] = [placesOf(before.source), placesOf(source)];
  const picked = old.filter(({ face }) => face.IsSame(found));
  const pieces = successors(picked, old, now).sort((a, b) => faceArea(scope, b.face) - faceArea(scope, a.face));
  const [next] = pieces;
  if (!next) return undefined;
  const turnedTo = faceNormal(scope, next.face);
  // A sketch on a face that turned over would be turned with it, and one that looks elsewhere is another face.
  if (dot(turnedTo, normal) < 0.7 || dot(faceBasis(turnedTo).u, faceBasis(normal).u) < 0.7) return undefined;
  // A face that has been split, or put together, has moved as little as all of it.
  const [were, are] = old.length === now.length ? [picked, [next]] : [old, now];
  const along = subtract(middleOf(scope, are, normal), middleOf(scope, were, normal));
  const by = add(along, scaled(normal, dot(subtract(next.at, center), normal)));
  return { reference: { center: next.at, normal: turnedTo }, by, pieces: pieces.length };
}

/** The middle of the outline of some faces within their plane. */
function middleOf(scope: KernelScope, places: readonly FacePlace[], normal: Vec3): Vec3 {
  const { u, v } = faceBasis(normal);
  const points = places.flatMap(({ face }) =>
    edgesOf(scope, scope.keep(scope.oc.BRepTools.OuterWire(face))).flatMap((edge) => {
      const { start, mid, end } = edgeDescriptor(scope, edge);
      return [start, mid, end].map((point): Vec2 => [dot(point, u), dot(point, v)]);
    }),
  );
  const middle = (axis: 0 | 1) => {
    const values = points.map((point) => point[axis]);
    return (Math.min(...values) + Math.max(...values)) / 2;
  };
  return add(scaled(u, middle(0)), scaled(v, middle(1)));
}

/** A sketch stays where it was on its face, also when a hole beside it has moved the centre that it is measured from. */
function movedFeature(step: FeatureNode, change: StepChange): RecipeNode {
  const moved = movedFace(step.face, change);
  if (!moved) return step;
  const { u, v } = faceBasis(step.face.normal);
  const middle = add(add(step.face.center, moved.by), add(scaled(u, step.u), scaled(v, step.v)));
  const from = subtract(middle, moved.reference.center);
  const basis = faceBasis(moved.reference.normal);
  const placed = {
    ...step,
    face: moved.reference,
    u: rounded(dot(from, basis.u), 6),
    v: rounded(dot(from, basis.v), 6),
  };
  return withTypedPlace(change.scope, change.source, placed, step, change.isBound);
}
