/** One step of a recipe on a solid that has changed under it: its edges, faces and tool go with what they belong to. */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import { dot, subtract } from "../../../core/geometry/vectors.ts";
import type { EdgeReference, FaceReference, RecipeNode } from "../../../core/model/types.ts";
import { faceBasis, sameEdge } from "../../recipe-frames.ts";
import type { KernelScope } from "../kernel.ts";
import { outlineMiddle } from "../measures.ts";
import { findFace } from "../recipe-build.ts";
import { edgeDescriptor, faceNormal, surfaceType } from "../topology.ts";
import type { FaceNames, FacePlaces, Place } from "./face-names.ts";
import { NEAR } from "./placement-rule.ts";
import { type Beneath, type Named, successors } from "./succession.ts";

export interface StepChange {
  readonly scope: KernelScope;
  readonly names: FaceNames;
  readonly places: FacePlaces;
  /** The same step as it was, with what it worked on and what it made. */
  readonly before: { readonly node: RecipeNode; readonly source: TopoDS_Shape; readonly shape: TopoDS_Shape };
  /** What the step works on now. */
  readonly source: TopoDS_Shape;
  /** Whether a face of this name is the wall of a hole. */
  isHole(name: string): boolean;
  /** What a deleted step had been cut into or built on, by the name of the face that it had put there instead. */
  readonly beneath: Beneath;
  /** Whether a number of the step follows an expression, and so nothing else. */
  isBound(path: string): boolean;
}

/** A reference that leads nowhere stays as it is: the builder refuses it in words, unless something lies at the very place. */
export function movedStep(step: RecipeNode, change: StepChange): RecipeNode {
  switch (step.kind) {
    case "fillet":
    case "chamfer":
      return { ...step, edges: movedEdges(step.edges, change) };
    case "shell": {
      const moved = movedFace(step.face, change);
      // Only one face can be left open.
      return moved && moved.pieces === 1 ? { ...step, face: moved.reference } : step;
    }
    case "draft":
      return { ...step, face: movedFace(step.face, change)?.reference ?? step.face };
    default:
      return step;
  }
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

interface MovedFace {
  readonly reference: FaceReference;
  /** What it consists of now; the reference is to the largest. */
  readonly pieces: number;
}

/** A sketch needs no more of its face than the plane: where that lies in other pieces than before, any of them will do. */
export function movedFace(
  { center, normal }: FaceReference,
  change: StepChange,
  { isSketch = false } = {},
): MovedFace | undefined {
  const { scope, places, before, source } = change;
  const drawnOn = findFace(scope, before.source, { center, normal });
  const old = places.of(before.source);
  const picked = old.filter(({ face }) => drawnOn?.IsSame(face));
  const now = places.of(source).filter(({ face }) => surfaceType(scope, face) === "PLANE");
  const called = (items: readonly Place[], names: readonly (string | undefined)[]) =>
    items.filter(({ name }) => names.includes(name));
  const names = picked.map(({ name }) => name);
  const isInPlane = ({ face, at }: Place) =>
    dot(faceNormal(scope, face), normal) > 0.99999 && Math.abs(dot(subtract(at, center), normal)) < NEAR;
  const found = [
    () => successors(picked, old, now),
    () => called(now, names.map(change.beneath)),
    () => (isSketch && called(old, names).every(isInPlane) ? called(now, names) : []),
  ];
  const pieces = found.reduce((best: Place[], find) => (best.length ? best : find()), []);
  pieces.sort((a, b) => b.area - a.area);
  const [next] = pieces;
  if (!next) return undefined;
  const turnedTo = faceNormal(scope, next.face);
  // A sketch on a face that turned over would be turned with it, and one that looks elsewhere is another face.
  if (dot(turnedTo, normal) < 0.7 || dot(faceBasis(turnedTo).u, faceBasis(normal).u) < 0.7) return undefined;
  const middle = isSketch && { middle: outlineMiddle(scope, next.face, turnedTo) };
  return { reference: { center: next.at, normal: turnedTo, ...middle }, pieces: pieces.length };
}
