import type { TopoDS_Shape } from "replicad-opencascadejs";
import type { FaceReference, FeatureNode } from "../../core/model/types.ts";
import { middleOffset } from "../recipe-frames.ts";
import type { KernelScope } from "./kernel.ts";
import { outlineMiddle } from "./measures.ts";
import { findFace } from "./recipe-build.ts";

/**
 * A sketch whose face is another one now. A place that follows an expression keeps its distance from the middle of the
 * outline, where the person measures it from; `isBound` tells which.
 */
export function withTypedPlace(
  scope: KernelScope,
  source: TopoDS_Shape,
  step: FeatureNode,
  typed: FeatureNode,
  isBound: (axis: string) => boolean,
): FeatureNode {
  const face = measuredFace(scope, source, step.face);
  // Expressions of sketches that don't know the middle yet were typed for the centre of mass.
  const isOld = !typed.face.middle && (isBound("u") || isBound("v"));
  const [was, is] = [middleOffset(typed.face), middleOffset(isOld ? step.face : face)];
  const place = (axis: "u" | "v") => (isBound(axis) ? typed[axis] - was[axis] + is[axis] : step[axis]);
  return { ...step, face: isOld ? step.face : face, u: place("u"), v: place("v") };
}

function measuredFace(scope: KernelScope, source: TopoDS_Shape, { center, normal }: FaceReference): FaceReference {
  const face = findFace(scope, source, { center, normal });
  return { center, normal, ...(face && { middle: outlineMiddle(scope, face, normal) }) };
}
