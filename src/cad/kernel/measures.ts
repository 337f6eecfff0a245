/** Volume, soundness and extent of a shape. */
import type { TopoDS_Face, TopoDS_Shape } from "replicad-opencascadejs";
import { add, cross, dot, length, scaled, subtract } from "../../core/geometry/vectors.ts";
import { perAxis, withAxis } from "../../core/model/axes.ts";
import type { CadResult, Vec3 } from "../../core/model/types.ts";
import { faceBasis } from "../recipe-frames.ts";
import type { KernelScope } from "./kernel.ts";
import { compound, faceMiddle, facesOf, surfaceType, wiresOf } from "./topology.ts";
import { direction, ORIGIN, point, vertex } from "./wires.ts";

/** Each step of a recipe compares with the volume of the one before, which was measured there already. */
const measured = new WeakMap<TopoDS_Shape, number>();

export function volumeOf({ oc, keep }: KernelScope, shape: TopoDS_Shape): number {
  const known = measured.get(shape);
  if (known !== undefined) return known;
  const mass = keep(new oc.GProp_GProps());
  oc.BRepGProp.VolumeProperties(shape, mass, false, false, false);
  const volume = mass.Mass();
  measured.set(shape, volume);
  return volume;
}

export interface Mass {
  readonly volume: number;
  readonly centre: Vec3;
}

/**
 * The volume and the centre of mass. Measured once over, they are wrong where a face has an odd outline; `again` measures
 * until the volume stays, which on ovals puts the centre beside.
 */
export function massOf({ oc, keep }: KernelScope, shape: TopoDS_Shape, { again }: { again: boolean }): Mass {
  const mass = keep(new oc.GProp_GProps());
  if (again) oc.BRepGProp.VolumeProperties(shape, mass, 1e-5, false, false);
  else oc.BRepGProp.VolumeProperties(shape, mass, false, false, false);
  const centre = keep(mass.CentreOfMass());
  return { volume: mass.Mass(), centre: [centre.X(), centre.Y(), centre.Z()] };
}

/** The least distance between two shapes. */
export function gapBetween({ oc, keep }: KernelScope, a: TopoDS_Shape, b: TopoDS_Shape): number {
  const search = keep(new oc.BRepExtrema_DistShapeShape());
  search.LoadS1(a);
  search.LoadS2(b);
  search.Perform();
  return search.IsDone() ? search.Value() : NaN;
}

export const gapTo = (scope: KernelScope, place: Vec3, shape: TopoDS_Shape): number =>
  gapBetween(scope, vertex(scope, place), shape);

/** Where a straight way meets a shape, if it does. */
export function metOnWay(scope: KernelScope, from: Vec3, to: Vec3, shape: TopoDS_Shape): Vec3 | undefined {
  const { oc, keep } = scope;
  const way = keep(keep(new oc.BRepBuilderAPI_MakeEdge(point(scope, from), point(scope, to))).Edge());
  const search = keep(new oc.BRepExtrema_DistShapeShape());
  search.LoadS1(way);
  search.LoadS2(shape);
  search.Perform();
  if (!search.IsDone() || search.Value() > SLACK) return undefined;
  const met = keep(search.PointOnShape1(1));
  return [met.X(), met.Y(), met.Z()];
}

/** The kernel's full check. An impossible rounding often gives a shape that only this check refuses. */
export function isSound(scope: KernelScope, shape: TopoDS_Shape): boolean {
  const { oc, keep } = scope;
  const check = keep(new oc.BRepCheck_Analyzer(shape, true, false, false));
  const sound = check.IsValid();
  // The check holds its shape and the findings until it gets another one.
  check.Init(compound(scope, []), false);
  return sound;
}

/** How far the triangles may lie off the surface everywhere at once, in mm. Far more than they ever do. */
const FARTHEST = 0.1;

/**
 * Whether the triangles hold as much as the solid. The full check doesn't notice sides that pass through each other, such
 * as those of a wall that is thicker than its part.
 */
export function isFilled({ triangles, vertices }: CadResult["mesh"], volume: number): boolean {
  const corner = (i: number) => perAxis((axis) => vertices[3 * triangles[i]! + axis]!);
  let [held, surface] = [0, 0];
  for (let i = 0; i < triangles.length; i += 3) {
    const a = corner(i);
    const across = cross(subtract(corner(i + 1), a), subtract(corner(i + 2), a));
    held += dot(a, across) / 6;
    surface += length(across) / 2;
  }
  return Math.abs(held - volume) <= surface * FARTHEST;
}

/** Below this difference the exact box of a face cannot widen the whole. */
const SLACK = 3e-7;

/** The tight box. The exact method is slow on curved faces, so it runs only for those that can still widen the box. */
export function boundsOf(scope: KernelScope, shape: TopoDS_Shape): { min: Vec3; max: Vec3 } {
  let whole: Reach = [-Infinity, -Infinity, -Infinity, -Infinity, -Infinity, -Infinity];
  const faces = facesOf(scope, shape);
  const flat = faces.filter((face) => surfaceType(scope, face) === "PLANE");
  for (const face of new Set([...flat, ...faces])) {
    if (reachOf(scope, face, false).every((value, side) => value <= whole[side]! + SLACK)) continue;
    const reach = surfaceType(scope, face) === "SPHERE" ? ballReach(scope, face) : reachOf(scope, face, true);
    whole = whole.map((value, side) => Math.max(value, reach[side]!)) as Reach;
  }
  const [left, bottom, back, right, top, front] = whole.map(settled) as Reach;
  return { min: [0 - left, 0 - bottom, 0 - back], max: [right, top, front] };
}

/** The middle of a flat face's outline: half way between its ends along each of the face's two directions. */
export function outlineMiddle(scope: KernelScope, face: TopoDS_Face, normal: Vec3): Vec3 {
  const { oc, keep } = scope;
  const { u, v } = faceBasis(normal);
  const frame = keep(new oc.gp_Ax3(point(scope, ORIGIN), direction(scope, normal), direction(scope, u)));
  const turn = keep(new oc.gp_Trsf());
  turn.SetTransformation(frame);
  const rim = keep(keep(oc.BRepTools.OuterWire(face)).Moved(keep(new oc.TopLoc_Location(turn)), false));
  const [left, low, below, right, high, above] = reachOf(scope, rim, true);
  return add(add(scaled(u, (right - left) / 2), scaled(v, (high - low) / 2)), scaled(normal, (above - below) / 2));
}

/** How far a box reaches in −X, −Y, −Z, X, Y and Z. */
type Reach = [number, number, number, number, number, number];

function reachOf({ oc, keep }: KernelScope, face: TopoDS_Shape, exact: boolean): Reach {
  const box = keep(new oc.Bnd_Box());
  if (exact) oc.BRepBndLib.AddOptimal(face, box, false, false);
  else oc.BRepBndLib.Add(face, box, false);
  return [-box.GetXMin(), -box.GetYMin(), -box.GetZMin(), box.GetXMax(), box.GetYMax(), box.GetZMax()];
}

/** The kernel's box around a piece of a ball may hold what was cut off: either a pole lies on the piece, or its rim reaches farthest. */
function ballReach(scope: KernelScope, face: TopoDS_Face): Reach {
  const rim = reachOf(scope, compound(scope, wiresOf(scope, face)), true);
  const [a, b] = [faceMiddle(scope, face, [0.3, 0.5]), faceMiddle(scope, face, [0.7, 0.5])];
  const turn = subtract(a.normal, b.normal);
  const radius = dot(subtract(a.at, b.at), turn) / dot(turn, turn);
  const centre = subtract(a.at, scaled(a.normal, radius));
  return reachOf(scope, face, true).map((reach, side) => {
    if (reach < rim[side]! + SLACK) return reach;
    const pole = withAxis(centre, side % 3, centre[side % 3]! + (side < 3 ? -1 : 1) * Math.abs(radius));
    return gapTo(scope, pole, face) < SLACK ? reach : rim[side]!;
  }) as Reach;
}

/** Curved faces push their side of the box out by a ten-millionth; left in, a centred part would look off its centre. */
function settled(value: number): number {
  const round = Math.round(value * 1e6) / 1e6;
  return Math.abs(value - round) < 1.5e-7 ? round : value;
}
