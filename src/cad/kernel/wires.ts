/** Outlines drawn on a plane, and the faces that they bound. */
import type { TopoDS_Edge, TopoDS_Face, TopoDS_Wire } from "replicad-opencascadejs";
import { add, cross, scaled } from "../../core/geometry/vectors.ts";
import type { Vec2, Vec3 } from "../../core/model/types.ts";
import type { KernelScope } from "./kernel.ts";
import { circleOf, type Side } from "./outline.ts";
import { faceArea, wiresOf } from "./topology.ts";

export const ORIGIN: Vec3 = [0, 0, 0];

/** A point (s, t) of an outline lies at `origin` + s · `x` + t · (`normal` × `x`). */
export interface Plane {
  readonly origin: Vec3;
  readonly x: Vec3;
  readonly normal: Vec3;
}

export const point = ({ oc, keep }: KernelScope, [x, y, z]: Vec3) => keep(new oc.gp_Pnt(x, y, z));
export const vertex = (scope: KernelScope, at: Vec3) =>
  scope.keep(scope.keep(new scope.oc.BRepBuilderAPI_MakeVertex(point(scope, at))).Vertex());
export const direction = ({ oc, keep }: KernelScope, [x, y, z]: Vec3) => keep(new oc.gp_Dir(x, y, z));
export const vector = ({ oc, keep }: KernelScope, [x, y, z]: Vec3) => keep(new oc.gp_Vec(x, y, z));
export const axes = (scope: KernelScope, origin: Vec3, normal: Vec3, x: Vec3) =>
  scope.keep(new scope.oc.gp_Ax2(point(scope, origin), direction(scope, normal), direction(scope, x)));

function place({ origin, x, normal }: Plane, [s, t]: Vec2): Vec3 {
  return add(add(origin, scaled(x, s)), scaled(cross(normal, x), t));
}

export function wire(scope: KernelScope, plane: Plane, sides: readonly Side[]): TopoDS_Wire {
  const { oc, keep } = scope;
  const maker = keep(new oc.BRepBuilderAPI_MakeWire());
  for (const side of sides) maker.Add(edge(scope, plane, side));
  return keep(maker.Wire());
}

function edge(scope: KernelScope, plane: Plane, side: Side): TopoDS_Edge {
  const { oc, keep } = scope;
  const at = (position: Vec2) => point(scope, place(plane, position));
  if (side.kind === "curve") {
    const poles = keep(new oc.NCollection_Array1_gp_Pnt(1, 4));
    [side.from, ...side.controls, side.to].forEach((pole, index) => {
      poles.SetValue(index + 1, at(pole));
    });
    return keep(keep(new oc.BRepBuilderAPI_MakeEdge(keep(new oc.Geom_BezierCurve(poles)))).Edge());
  }
  const round = side.kind === "arc" ? circleOf(side) : undefined;
  if (!round) return keep(keep(new oc.BRepBuilderAPI_MakeEdge(at(side.from), at(side.to))).Edge());
  const normal = round.left ? plane.normal : scaled(plane.normal, -1);
  const circle = keep(new oc.gp_Circ(axes(scope, place(plane, round.centre), normal, plane.x), round.radius));
  return keep(keep(new oc.BRepBuilderAPI_MakeEdge(circle, at(side.from), at(side.to))).Edge());
}

/** Equal radii give a true circle, so that the side of a cylinder is a cylinder for the kernel too. */
export function ellipse(scope: KernelScope, plane: Plane, radii: Vec2, centre: Vec2 = [0, 0]): TopoDS_Wire {
  const { oc, keep } = scope;
  const [s, t] = radii;
  const origin = place(plane, centre);
  const long = s >= t ? plane.x : cross(plane.normal, plane.x);
  const frame = axes(scope, origin, plane.normal, long);
  const rim =
    Math.abs(s - t) < 1e-9
      ? new oc.BRepBuilderAPI_MakeEdge(keep(new oc.gp_Circ(frame, s)))
      : new oc.BRepBuilderAPI_MakeEdge(keep(new oc.gp_Elips(frame, Math.max(s, t), Math.min(s, t))));
  return keep(keep(new oc.BRepBuilderAPI_MakeWire(keep(keep(rim).Edge()))).Wire());
}

export function face(scope: KernelScope, outer: TopoDS_Wire, holes: readonly TopoDS_Wire[] = []): TopoDS_Face {
  const { oc, keep } = scope;
  const maker = keep(new oc.BRepBuilderAPI_MakeFace(outer, true));
  if (!holes.length) return keep(maker.Face());
  for (const hole of holes) maker.Add(hole);
  const repair = keep(new oc.ShapeFix_Face(keep(maker.Face())));
  // Holes may run either way round.
  repair.FixOrientation();
  return keep(repair.Face());
}

/** The outline moved outward with round joins, or inward by a negative distance, where it may fall into several. */
export function offsetOutlines(scope: KernelScope, outline: TopoDS_Wire, by: number): TopoDS_Wire[] {
  const { oc, keep } = scope;
  const { GeomAbs_Arc } = oc.GeomAbs_JoinType;
  const area = (outlines: readonly TopoDS_Wire[]) =>
    outlines.reduce((sum, each) => sum + faceArea(scope, face(scope, each)), 0);
  const moved = (distance: number) => {
    const maker = keep(new oc.BRepOffsetAPI_MakeOffset(face(scope, outline), GeomAbs_Arc, false));
    maker.Perform(distance, 0);
    return wiresOf(scope, keep(maker.Shape()));
  };
  const outlines = moved(by);
  // A circle is moved the other way when its axis and its face look in opposite directions.
  return area(outlines) > area([outline]) === by > 0 ? outlines : moved(-by);
}
