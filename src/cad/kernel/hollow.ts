/** Hollow solids: a wall of even thickness inside the outer faces, with one plane face left open. */
import type { TopoDS_Face, TopoDS_Shape } from "replicad-opencascadejs";
import { add, dot, length, scaled, subtract } from "../../core/geometry/vectors.ts";
import { ifPossible, type KernelScope } from "./kernel.ts";
import { isSound, volumeOf } from "./measures.ts";
import { cutByAll, listOf } from "./operations.ts";
import { prism } from "./solids.ts";
import { faceCentre, faceNormal, facesOf, solidsOf, surfaceType } from "./topology.ts";

/** The kernel's own way cannot open a face that runs smoothly into its neighbours, as on a rounded box. */
export function hollowed(scope: KernelScope, shape: TopoDS_Shape, open: TopoDS_Face, wall: number): TopoDS_Shape {
  for (const way of [thickened, carved]) {
    const hollow = ifPossible(() => way(scope, shape, open, wall));
    if (hollow && isEmptied(scope, hollow, shape)) return hollow;
  }
  throw new Error("Skořepina se nepovedla. Zkus menší tloušťku stěny.");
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
  return keep(maker.Shape());
}

/** Takes the inside out, and with it what lies between the inside and the open face. */
function carved(scope: KernelScope, shape: TopoDS_Shape, open: TopoDS_Face, wall: number): TopoDS_Shape {
  const normal = faceNormal(scope, open);
  const under = add(faceCentre(scope, open), scaled(normal, -wall));
  const core = shrunk(scope, shape, wall);
  const [ceiling] = facesOf(scope, core)
    .filter((face) => surfaceType(scope, face) === "PLANE" && dot(faceNormal(scope, face), normal) > 0.99999)
    .map((face) => ({ face, away: subtract(faceCentre(scope, face), under) }))
    .filter(({ away }) => Math.abs(dot(away, normal)) < ACCURACY)
    .sort((a, b) => length(a.away) - length(b.away));
  if (!ceiling) throw new Error("The inside lies nowhere under the open face.");
  const opening = prism(scope, ceiling.face, scaled(normal, wall + 0.01));
  const rest = cutByAll(scope, shape, [core, opening]);
  if (solidsOf(scope, rest).length > 1) throw new Error("The wall falls apart.");
  return rest;
}

function shrunk({ oc, keep }: KernelScope, shape: TopoDS_Shape, by: number): TopoDS_Shape {
  const { BRepOffset_Skin } = oc.BRepOffset_Mode;
  const { GeomAbs_Arc } = oc.GeomAbs_JoinType;
  const maker = keep(new oc.BRepOffsetAPI_MakeOffsetShape());
  maker.PerformByJoin(shape, -by, ACCURACY, BRepOffset_Skin, false, false, GeomAbs_Arc, false);
  const inner = keep(maker.Shape());
  if (inner.ShapeType() !== oc.TopAbs_ShapeEnum.TopAbs_SHELL) return inner;
  return keep(keep(new oc.ShapeFix_Solid()).SolidFromShell(keep(oc.TopoDS.Shell(inner))));
}
