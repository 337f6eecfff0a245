/** Solids made from nothing, from outlines, and moved. */
import type { gp_Trsf, TopoDS_Shape, TopoDS_Wire } from "replicad-opencascadejs";
import { scaled } from "../../core/geometry/vectors.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { faceBasis } from "../recipe-frames.ts";
import type { KernelScope } from "./kernel.ts";
import { axes, direction, ORIGIN, type Plane, point, vector } from "./wires.ts";

const RADIAN = Math.PI / 180;
const UP: Vec3 = [0, 1, 0];

export function box(scope: KernelScope, size: Vec3): TopoDS_Shape {
  const { oc, keep } = scope;
  const corners = [point(scope, scaled(size, -0.5)), point(scope, scaled(size, 0.5))] as const;
  return keep(keep(new oc.BRepPrimAPI_MakeBox(...corners)).Solid());
}

export function sphere({ oc, keep }: KernelScope, radius: number): TopoDS_Shape {
  return keep(keep(new oc.BRepPrimAPI_MakeSphere(radius)).Shape());
}

/** This kernel can't stretch a solid, but the control points of a sphere's surface can be moved. */
export function ellipsoid(scope: KernelScope, [a, b, c]: Vec3): TopoDS_Shape {
  const { oc, keep } = scope;
  const ball = keep(new oc.gp_Sphere(keep(new oc.gp_Ax3(axes(scope, ORIGIN, UP, [1, 0, 0]))), 1));
  const surface = keep(oc.GeomConvert.SurfaceToBSplineSurface(keep(new oc.Geom_SphericalSurface(ball))));
  for (let u = 1; u <= surface.NbUPoles(); u++) {
    for (let v = 1; v <= surface.NbVPoles(); v++) {
      const pole = keep(surface.Pole(u, v));
      surface.SetPole(u, v, point(scope, [pole.X() * a, pole.Y() * b, pole.Z() * c]));
    }
  }
  const shell = keep(keep(new oc.BRepBuilderAPI_MakeShell(surface, false)).Shell());
  return keep(keep(new oc.ShapeFix_Solid()).SolidFromShell(shell));
}

export function cylinder(scope: KernelScope, radius: number, base: Vec3, along: Vec3, length: number): TopoDS_Shape {
  const { oc, keep } = scope;
  const frame = axes(scope, base, along, faceBasis(along).u);
  return keep(keep(new oc.BRepPrimAPI_MakeCylinder(frame, radius, length)).Shape());
}

export function prism(scope: KernelScope, face: TopoDS_Shape, by: Vec3): TopoDS_Shape {
  const { oc, keep } = scope;
  return keep(keep(new oc.BRepPrimAPI_MakePrism(face, vector(scope, by), false, true)).Shape());
}

/** A prism that narrows towards the line through the plane's origin, down to the share `end` (above 0) at its top. */
export function taperedPrism(
  scope: KernelScope,
  plane: Plane,
  outline: TopoDS_Wire,
  height: number,
  end: number,
): TopoDS_Shape {
  const { oc, keep } = scope;
  const law = keep(new oc.Law_Linear());
  law.Set(0, 1, height, end);
  const { origin, normal } = plane;
  const top: Vec3 = [origin[0] + normal[0] * height, origin[1] + normal[1] * height, origin[2] + normal[2] * height];
  const axis = keep(keep(new oc.BRepBuilderAPI_MakeEdge(point(scope, origin), point(scope, top))).Edge());
  const spine = keep(keep(new oc.BRepBuilderAPI_MakeWire(axis)).Wire());
  const maker = keep(new oc.BRepOffsetAPI_MakePipeShell(spine));
  maker.SetLaw(outline, law, false, false);
  maker.Build();
  maker.MakeSolid();
  return keep(maker.Shape());
}

/** The face turned about the Y axis. */
export function revolved(scope: KernelScope, face: TopoDS_Shape, degrees: number): TopoDS_Shape {
  const { oc, keep } = scope;
  const axis = keep(new oc.gp_Ax1(point(scope, ORIGIN), direction(scope, UP)));
  const maker =
    degrees === 360
      ? new oc.BRepPrimAPI_MakeRevol(face, axis, false)
      : new oc.BRepPrimAPI_MakeRevol(face, axis, degrees * RADIAN, false);
  return keep(keep(maker).Shape());
}

/** A smooth solid between two outlines. */
export function lofted(scope: KernelScope, bottom: TopoDS_Wire, top: TopoDS_Wire): TopoDS_Shape {
  const { oc, keep } = scope;
  const maker = keep(new oc.BRepOffsetAPI_ThruSections(true, false, 1e-6));
  maker.AddWire(bottom);
  maker.AddWire(top);
  maker.Build();
  return keep(maker.Shape());
}

/** The outline drawn together into one point. */
export function cone(scope: KernelScope, outline: TopoDS_Wire, tip: Vec3): TopoDS_Shape {
  const { oc, keep } = scope;
  const maker = keep(new oc.BRepOffsetAPI_ThruSections(true, true, 1e-6));
  maker.AddWire(outline);
  maker.AddVertex(keep(keep(new oc.BRepBuilderAPI_MakeVertex(point(scope, tip))).Vertex()));
  maker.Build();
  return keep(maker.Shape());
}

export function moved(scope: KernelScope, shape: TopoDS_Shape, by: Vec3): TopoDS_Shape {
  const move = scope.keep(new scope.oc.gp_Trsf());
  move.SetTranslation(vector(scope, by));
  return transformed(scope, shape, move);
}

/** The shape turned about a line through the origin. */
export function turned(scope: KernelScope, shape: TopoDS_Shape, axis: Vec3, degrees: number): TopoDS_Shape {
  const { oc, keep } = scope;
  const turn = keep(new oc.gp_Trsf());
  turn.SetRotation(keep(new oc.gp_Ax1(point(scope, ORIGIN), direction(scope, axis))), degrees * RADIAN);
  return transformed(scope, shape, turn);
}

export function transformed({ oc, keep, watcher }: KernelScope, shape: TopoDS_Shape, how: gp_Trsf): TopoDS_Shape {
  const there = keep(keep(new oc.BRepBuilderAPI_Transform(shape, how, false, false)).Shape());
  watcher?.carry(shape, there);
  return there;
}
