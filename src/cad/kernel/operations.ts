/** What is done to finished solids. The kernel's refusals are thrown as they come. */
import type {
  BRepAlgoAPI_BooleanOperation,
  BRepFilletAPI_LocalOperation,
  TopoDS_Edge,
  TopoDS_Face,
  TopoDS_Shape,
} from "replicad-opencascadejs";
import type { Vec3 } from "../../core/model/types.ts";
import type { KernelScope } from "./kernel.ts";
import { facesOf, surfaceType } from "./topology.ts";
import { direction, point } from "./wires.ts";

/** Faces that lie on one surface and edges on one curve are merged when they differ by less, in radians. */
const SAME_SURFACE = 1e-3;

export const fused = (scope: KernelScope, a: TopoDS_Shape, b: TopoDS_Shape): TopoDS_Shape =>
  combined(scope, new scope.oc.BRepAlgoAPI_Fuse(a, b), [a, b]);

export const cut = (scope: KernelScope, from: TopoDS_Shape, tool: TopoDS_Shape): TopoDS_Shape =>
  combined(scope, new scope.oc.BRepAlgoAPI_Cut(from, tool), [from, tool]);

/** Many tools in one pass: one search for intersections instead of one each. */
export function cutByAll(scope: KernelScope, from: TopoDS_Shape, tools: readonly TopoDS_Shape[]): TopoDS_Shape {
  const operation = new scope.oc.BRepAlgoAPI_Cut();
  operation.SetArguments(listOf(scope, [from]));
  operation.SetTools(listOf(scope, tools));
  operation.Build();
  return combined(scope, operation, [from, ...tools]);
}

function combined(
  scope: KernelScope,
  operation: BRepAlgoAPI_BooleanOperation,
  inputs: readonly TopoDS_Shape[],
): TopoDS_Shape {
  const { keep, watcher } = scope;
  try {
    if (operation.HasErrors()) throw new Error("The kernel could not combine the solids.");
    // It would turn a ring inside out.
    if (!inputs.some((shape) => facesOf(scope, shape).some((face) => isRing(scope, face)))) {
      operation.SimplifyResult(true, true, SAME_SURFACE);
    }
    const shape = keep(operation.Shape());
    watcher?.follow(operation, inputs);
    return shape;
  } finally {
    // Without it every operation leaves its working data in the heap for good.
    operation.Clear();
    operation.delete();
  }
}

/** Whether a face goes all the way round in both directions, so that it has neither a rim nor an end. */
function isRing(scope: KernelScope, face: TopoDS_Face): boolean {
  if (surfaceType(scope, face) !== "TORUS") return false;
  const { UMin, UMax, VMin, VMax } = scope.oc.BRepTools.UVBounds(face);
  return Math.min(UMax - UMin, VMax - VMin) > 2 * Math.PI - 1e-6;
}

export function filleted(scope: KernelScope, shape: TopoDS_Shape, edges: readonly TopoDS_Edge[], radius: number) {
  const { oc, keep } = scope;
  const maker = keep(new oc.BRepFilletAPI_MakeFillet(shape, oc.ChFi3d_FilletShape.ChFi3d_Rational));
  for (const edge of edges) maker.Add(radius, edge);
  return built(scope, maker, shape);
}

export function chamfered(scope: KernelScope, shape: TopoDS_Shape, edges: readonly TopoDS_Edge[], distance: number) {
  const { oc, keep } = scope;
  const maker = keep(new oc.BRepFilletAPI_MakeChamfer(shape));
  for (const edge of edges) maker.Add(distance, edge);
  return built(scope, maker, shape);
}

function built({ keep, watcher }: KernelScope, maker: BRepFilletAPI_LocalOperation, from: TopoDS_Shape): TopoDS_Shape {
  const shape = keep(maker.Shape());
  watcher?.follow(maker, [from], true);
  // Like the others it would leave its working data behind.
  maker.Reset();
  return shape;
}

/** The faces tilted about the line where they meet the plane through `origin` across `pull`. */
export function drafted(
  scope: KernelScope,
  shape: TopoDS_Shape,
  faces: readonly TopoDS_Face[],
  degrees: number,
  { origin, pull }: { origin: Vec3; pull: Vec3 },
): TopoDS_Shape {
  const { oc, keep } = scope;
  const maker = keep(new oc.BRepOffsetAPI_DraftAngle(shape));
  const neutral = keep(new oc.gp_Pln(point(scope, origin), direction(scope, pull)));
  for (const face of faces) {
    maker.Add(face, direction(scope, pull), (degrees * Math.PI) / 180, neutral, false);
    if (!maker.AddDone()) throw new Error("The kernel cannot tilt this face.");
  }
  maker.Build();
  const tilted = keep(maker.Shape());
  // The kernel doesn't tell what became of the tilted faces, but it leaves all of them in their order.
  scope.watcher?.carry(shape, tilted);
  return tilted;
}

export function listOf({ oc, keep }: KernelScope, shapes: readonly TopoDS_Shape[]) {
  const all = keep(new oc.NCollection_List_TopoDS_Shape());
  for (const shape of shapes) all.Append(shape);
  return all;
}
