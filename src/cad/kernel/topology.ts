/** The solids, faces and edges of a shape, and how they are described. */
import type { gp_Pnt, TopoDS_Edge, TopoDS_Face, TopoDS_Shape, TopoDS_Solid, TopoDS_Wire } from "replicad-opencascadejs";
import { cross, scaled, unit } from "../../core/geometry/vectors.ts";
import type { EdgeReference, Vec2, Vec3 } from "../../core/model/types.ts";
import type { KernelScope } from "./kernel.ts";
import { ShapeMap } from "./shape-map.ts";

export const solidsOf = (scope: KernelScope, shape: TopoDS_Shape): TopoDS_Solid[] =>
  distinct(scope, shape, "SOLID").map((found) => scope.keep(scope.oc.TopoDS.Solid(found)));

export const facesOf = (scope: KernelScope, shape: TopoDS_Shape): TopoDS_Face[] =>
  distinct(scope, shape, "FACE").map((found) => scope.keep(scope.oc.TopoDS.Face(found)));

export const wiresOf = (scope: KernelScope, shape: TopoDS_Shape): TopoDS_Wire[] =>
  distinct(scope, shape, "WIRE").map((found) => scope.keep(scope.oc.TopoDS.Wire(found)));

export const edgesOf = (scope: KernelScope, shape: TopoDS_Shape): TopoDS_Edge[] =>
  distinct(scope, shape, "EDGE").map((found) => scope.keep(scope.oc.TopoDS.Edge(found)));

type Kind = "SOLID" | "SHELL" | "FACE" | "WIRE" | "EDGE";

/**
 * In the kernel's own order, which is the same at every evaluation. Only shapes of one hash are compared. `outside`: what is
 * part of such a shape is left out.
 */
export function distinct(scope: KernelScope, shape: TopoDS_Shape, what: Kind, outside?: Kind): TopoDS_Shape[] {
  const { oc, keep } = scope;
  const { [`TopAbs_${what}` as const]: kind, TopAbs_SHAPE } = oc.TopAbs_ShapeEnum;
  const avoided = outside ? oc.TopAbs_ShapeEnum[`TopAbs_${outside}`] : TopAbs_SHAPE;
  const walk = keep(new oc.TopExp_Explorer(shape, kind, avoided));
  const found: TopoDS_Shape[] = [];
  const seen = new ShapeMap<true>(scope);
  for (; walk.More(); walk.Next()) {
    const item = keep(walk.Current());
    if (seen.add(item, true)) found.push(item);
  }
  // The walk holds its shape until it is sent somewhere else.
  walk.Init(compound(scope, []), kind, TopAbs_SHAPE);
  return found;
}

/** Several shapes as one. */
export function compound(scope: KernelScope, parts: readonly TopoDS_Shape[]): TopoDS_Shape {
  const [only] = parts;
  if (only && parts.length === 1) return only;
  const { oc, keep } = scope;
  const whole = keep(new oc.TopoDS_Compound());
  const builder = keep(new oc.TopoDS_Builder());
  builder.MakeCompound(whole);
  for (const part of parts) builder.Add(whole, part);
  return whole;
}

/** Stored with the edges of a recipe and compared as text: these names must never change. */
const CURVES: Readonly<Record<string, string>> = {
  GeomAbs_Line: "LINE",
  GeomAbs_Circle: "CIRCLE",
  GeomAbs_Ellipse: "ELLIPSE",
  GeomAbs_Hyperbola: "HYPERBOLA",
  GeomAbs_Parabola: "PARABOLA",
  GeomAbs_BezierCurve: "BEZIER_CURVE",
  GeomAbs_BSplineCurve: "BSPLINE_CURVE",
  GeomAbs_OffsetCurve: "OFFSET_CURVE",
};

const SURFACES: Readonly<Record<string, string>> = {
  GeomAbs_Plane: "PLANE",
  GeomAbs_Cylinder: "CYLINDRE",
  GeomAbs_Cone: "CONE",
  GeomAbs_Sphere: "SPHERE",
  GeomAbs_Torus: "TORUS",
  GeomAbs_BezierSurface: "BEZIER_SURFACE",
  GeomAbs_BSplineSurface: "BSPLINE_SURFACE",
  GeomAbs_SurfaceOfRevolution: "REVOLUTION_SURFACE",
  GeomAbs_SurfaceOfExtrusion: "EXTRUSION_SURFACE",
  GeomAbs_OffsetSurface: "OFFSET_SURFACE",
};

export function surfaceType({ oc, keep }: KernelScope, face: TopoDS_Face): string {
  return SURFACES[keep(new oc.BRepAdaptor_Surface(face, false)).GetType()] ?? "OTHER_SURFACE";
}

/** The centre of mass, which lies beside the face where that has a hole or a bend. */
export const faceCentre = (scope: KernelScope, face: TopoDS_Face): Vec3 =>
  coordinates(scope.keep(surfaceMass(scope, face).CentreOfMass()));

export const faceArea = (scope: KernelScope, face: TopoDS_Face): number => surfaceMass(scope, face).Mass();

function surfaceMass({ oc, keep }: KernelScope, face: TopoDS_Face) {
  const mass = keep(new oc.GProp_GProps());
  oc.BRepGProp.SurfaceProperties(face, mass, false, false);
  return mass;
}

/** The point in the middle of the face's parameter range, or at other shares of it, and the outward normal there. */
export function faceMiddle({ oc, keep }: KernelScope, face: TopoDS_Face, [u, v]: Vec2 = [0.5, 0.5]) {
  const range = oc.BRepTools.UVBounds(face);
  const surface = keep(new oc.BRepAdaptor_Surface(face, false));
  const [at, alongU, alongV] = [keep(new oc.gp_Pnt()), keep(new oc.gp_Vec()), keep(new oc.gp_Vec())];
  const between = (from: number, to: number, share: number) => from * (1 - share) + to * share;
  surface.D1(between(range.UMin, range.UMax, u), between(range.VMin, range.VMax, v), at, alongU, alongV);
  const normal = unit(cross(coordinates(alongU), coordinates(alongV)));
  const isReversed = face.Orientation() === oc.TopAbs_Orientation.TopAbs_REVERSED;
  return { at: coordinates(at), normal: isReversed ? scaled(normal, -1) : normal };
}

export const faceNormal = (scope: KernelScope, face: TopoDS_Face, where?: Vec2): Vec3 =>
  faceMiddle(scope, face, where).normal;

export function edgeDescriptor({ oc, keep }: KernelScope, edge: TopoDS_Edge): EdgeReference {
  const curve = keep(new oc.BRepAdaptor_Curve(edge));
  const [first, last] = [curve.FirstParameter(), curve.LastParameter()];
  const at = (parameter: number) => coordinates(keep(curve.Value(parameter)));
  const mass = keep(new oc.GProp_GProps());
  oc.BRepGProp.LinearProperties(edge, mass, false, false);
  return {
    type: CURVES[curve.GetType()] ?? "OTHER_CURVE",
    start: at(first),
    end: at(last),
    mid: at((first + last) / 2),
    length: mass.Mass(),
  };
}

/** Some points along an edge, its ends among them. */
export function pointsOn({ oc, keep }: KernelScope, edge: TopoDS_Edge): Vec3[] {
  const curve = keep(new oc.BRepAdaptor_Curve(edge));
  const [first, last] = [curve.FirstParameter(), curve.LastParameter()];
  return [0, 0.2, 0.4, 0.6, 0.8, 1].map((share) => coordinates(keep(curve.Value(first + share * (last - first)))));
}

const coordinates = (point: Pick<gp_Pnt, "X" | "Y" | "Z">): Vec3 => [point.X(), point.Y(), point.Z()];
