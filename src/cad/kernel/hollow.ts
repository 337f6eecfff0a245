/** Hollow solids: a wall of even thickness inside the outer faces, with one plane face left open. */
import type { GeomAbs_JoinType, TopoDS_Face, TopoDS_Shape, TopoDS_Wire } from "replicad-opencascadejs";
import { add, dot, length, scaled, subtract } from "../../core/geometry/vectors.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { ifPossible, type KernelScope } from "./kernel.ts";
import { gapBetween, gapTo, isSound, volumeOf } from "./measures.ts";
import { cut, cutByAll, listOf } from "./operations.ts";
import { prism } from "./solids.ts";
import {
  compound,
  faceArea,
  faceCentre,
  faceMiddle,
  faceNormal,
  facesOf,
  solidsOf,
  surfaceType,
  wiresOf,
} from "./topology.ts";
import { face, offsetOutlines } from "./wires.ts";

/** Comparing every face with every other takes too long where there are more, as on a text. */
const MANY_FACES = 150;

/** Nothing when no way leads there. The kernel's own one refuses many a shape that another can hollow. */
export function hollowed(
  scope: KernelScope,
  shape: TopoDS_Shape,
  open: TopoDS_Face,
  wall: number,
): TopoDS_Shape | undefined {
  const { GeomAbs_Arc, GeomAbs_Intersection } = scope.oc.GeomAbs_JoinType;
  const isSimple = facesOf(scope, shape).length <= MANY_FACES;
  const ways = [
    () => thickened(scope, shape, open, wall),
    () => sunk(scope, shape, open, wall),
    () => carved(scope, shape, open, wall, { join: GeomAbs_Arc, isSimple }),
    // The only one that finds the tip of a cone.
    () => isSimple && carved(scope, shape, open, wall, { join: GeomAbs_Intersection, isSimple }),
  ];
  for (const way of ways) {
    const hollow = ifPossible(way);
    if (hollow && isEmptied(scope, hollow, shape)) return hollow;
  }
  return undefined;
}

interface Carving {
  /** How the walls meet at an edge. */
  readonly join: GeomAbs_JoinType;
  readonly isSimple: boolean;
}

/** Too thick a wall gives the solid back as it was, or one that is none. */
function isEmptied(scope: KernelScope, hollow: TopoDS_Shape, shape: TopoDS_Shape): boolean {
  const share = volumeOf(scope, hollow) / volumeOf(scope, shape);
  return share > 0 && share < 1 - 1e-6 && isSound(scope, hollow);
}

const ACCURACY = 1e-3;

function thickened(scope: KernelScope, shape: TopoDS_Shape, open: TopoDS_Face, wall: number): TopoDS_Shape {
  const { oc, keep } = scope;
  const { BRepOffset_Skin } = oc.BRepOffset_Mode;
  const { GeomAbs_Arc } = oc.GeomAbs_JoinType;
  const maker = keep(new oc.BRepOffsetAPI_MakeThickSolid());
  const faces = listOf(scope, [open]);
  maker.MakeThickSolidByJoin(shape, faces, -wall, ACCURACY, BRepOffset_Skin, false, false, GeomAbs_Arc, false);
  const hollow = keep(maker.Shape());
  scope.watcher?.follow(maker, [shape], true);
  return hollow;
}

/** Sinks the floor plan of a straight prism into it, smaller by the wall: flat outlines of any kind can be drawn smaller. */
function sunk(scope: KernelScope, shape: TopoDS_Shape, open: TopoDS_Face, wall: number): TopoDS_Shape {
  const depth = prismHeight(scope, shape, open) - wall;
  if (!(depth > 0)) throw new Error("This is no prism, or its floor would be thicker than itself.");
  const down = scaled(faceNormal(scope, open), -depth);
  const rim = scope.keep(scope.oc.BRepTools.OuterWire(open));
  const columns = (outlines: readonly TopoDS_Wire[], by: number) =>
    outlines
      .flatMap((outline) => offsetOutlines(scope, outline, by))
      .map((outline) => prism(scope, face(scope, outline), down));
  const inside = compound(scope, columns([rim], -wall));
  nameWalls(scope, shape, inside, wall);
  const holes = wiresOf(scope, open).filter((outline) => !outline.IsSame(rim));
  if (!holes.length) return cut(scope, shape, inside);
  const around = columns(holes, wall);
  for (const column of around) nameWalls(scope, shape, column, -wall);
  return cut(scope, shape, cutByAll(scope, inside, around));
}

/**
 * Each face of a tool makes the wall behind a side of the shape, `wall` ahead of it. Where the kernel thickens a shape itself
 * it tells which; here it can't, and a wall must keep its name when it becomes too thick for the one way or the other.
 */
function nameWalls(scope: KernelScope, shape: TopoDS_Shape, tool: TopoDS_Shape, wall: number): void {
  if (!scope.watcher) return;
  const sides = facesOf(scope, shape);
  for (const made of facesOf(scope, tool)) {
    const { at, normal } = faceMiddle(scope, made);
    const ahead = add(at, scaled(normal, wall));
    const [side] = sides
      .filter((each) => surfaceType(scope, each) === surfaceType(scope, made))
      .map((each) => ({ side: each, gap: gapTo(scope, ahead, each) }))
      // The place may lie in a hole of a flat side.
      .filter(({ side, gap }) => gap < ACCURACY || isInPlane(scope, side, ahead, normal))
      .sort((a, b) => a.gap - b.gap);
    if (side) scope.watcher.derive(made, side.side);
  }
}

function isInPlane(scope: KernelScope, side: TopoDS_Face, place: Vec3, normal: Vec3): boolean {
  const isParallel = Math.abs(dot(faceNormal(scope, side), normal)) > 0.99999;
  const isFlat = surfaceType(scope, side) === "PLANE";
  return isFlat && isParallel && Math.abs(dot(subtract(place, faceCentre(scope, side)), normal)) < ACCURACY;
}

/** How far a shape reaches straight down from one of its faces, or NaN when its floor plan changes on the way. */
function prismHeight(scope: KernelScope, shape: TopoDS_Shape, top: TopoDS_Face): number {
  const normal = faceNormal(scope, top);
  const middle = faceCentre(scope, top);
  const depths = facesOf(scope, shape).map((side) => {
    const slope = Math.abs(dot(faceNormal(scope, side), normal));
    if (slope < 1e-6) return 0;
    return slope > 1 - 1e-6 ? dot(subtract(middle, faceCentre(scope, side)), normal) : NaN;
  });
  const height = Math.max(...depths);
  const volume = volumeOf(scope, shape);
  return Math.abs(faceArea(scope, top) * height - volume) < volume * 1e-6 ? height : NaN;
}

/** Takes the inside out, and with it what lies between the inside and the open face. */
function carved(scope: KernelScope, shape: TopoDS_Shape, open: TopoDS_Face, wall: number, how: Carving): TopoDS_Shape {
  const normal = faceNormal(scope, open);
  const under = add(faceCentre(scope, open), scaled(normal, -wall));
  const core = shrunk(scope, shape, wall, how);
  const [ceiling] = facesOf(scope, core)
    .filter((face) => surfaceType(scope, face) === "PLANE" && dot(faceNormal(scope, face), normal) > 0.99999)
    .map((face) => ({ face, away: subtract(faceCentre(scope, face), under) }))
    .filter(({ away }) => Math.abs(dot(away, normal)) < ACCURACY)
    .sort((a, b) => length(a.away) - length(b.away));
  if (!ceiling) throw new Error("The inside lies nowhere under the open face.");
  const walls = facesOf(scope, shape).filter((face) => !face.IsSame(open));
  // What is thinner than its walls, such as a pin, may be turned inside out.
  if (how.isSimple && !(gapBetween(scope, core, compound(scope, walls)) > wall - ACCURACY)) {
    throw new Error("The wall is too thin.");
  }
  const opening = prism(scope, ceiling.face, scaled(normal, wall + 0.01));
  const rest = cutByAll(scope, shape, [core, opening]);
  if (solidsOf(scope, rest).length > 1) throw new Error("The wall falls apart.");
  return rest;
}

/** When all faces are compared, the neighbours of a rounding that is smaller than the wall meet behind it. */
function shrunk(scope: KernelScope, shape: TopoDS_Shape, by: number, { join, isSimple }: Carving): TopoDS_Shape {
  const { oc, keep } = scope;
  const { BRepOffset_Skin } = oc.BRepOffset_Mode;
  const maker = keep(new oc.BRepOffsetAPI_MakeOffsetShape());
  maker.PerformByJoin(shape, -by, ACCURACY, BRepOffset_Skin, isSimple, false, join, false);
  const inner = keep(maker.Shape());
  scope.watcher?.follow(maker, [shape], true);
  if (inner.ShapeType() !== oc.TopAbs_ShapeEnum.TopAbs_SHELL) return inner;
  return keep(keep(new oc.ShapeFix_Solid()).SolidFromShell(keep(oc.TopoDS.Shell(inner))));
}
