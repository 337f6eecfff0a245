/** Reads a STEP file as triangle meshes, one for each solid: an exact part is a recipe, and a foreign file has none. */
import type { STEPControl_Reader, Standard_Transient, TopoDS_Shape } from "replicad-opencascadejs";
import { enclosureOf } from "../../core/geometry/enclosure.ts";
import { facingOutwards } from "../../core/geometry/outward.ts";
import { extentOf, spread } from "../../core/geometry/surface.ts";
import { mapped, perAxis } from "../../core/model/axes.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec3 } from "../../core/model/types.ts";
import type { StepImportOptions, StepImportResult, StepPart } from "../cad-interface.ts";
import { type Kernel, type KernelScope, withKernel } from "./kernel.ts";
import type { Fineness } from "./mesh-extract.ts";
import { meshesOf } from "./shape-meshes.ts";
import { compound, distinct, facesOf, solidsOf } from "./topology.ts";

const MAX_PARTS = 32;
const MAX_TRIANGLES = 250_000;
/** A flat face encloses nothing, and no part can be made of it. */
const THINNEST = 0.001;

export function importStepMeshes(oc: Kernel, bytes: Uint8Array, options: StepImportOptions = {}): StepImportResult {
  const { tolerance = 0.08, angularTolerance: angle = 0.25 } = options;
  return withKernel(oc, (scope) => {
    const { whole, lost } = readShape(scope, bytes);
    const pieces = piecesOf(scope, whole);
    const parts: StepPart[] = [];
    let totalTriangles = 0;
    let unread = lost;
    let loose = distinct(scope, whole, "EDGE", "FACE").length;
    for (const piece of pieces.slice(0, MAX_PARTS)) {
      const { triangles, vertices } = wholeMesh(scope, piece, { tolerance, angle });
      if (!triangles.length) {
        unread++;
        continue;
      }
      totalTriangles += triangles.length / 3;
      if (totalTriangles > MAX_TRIANGLES) {
        throw new Refusal("Model STEP má příliš mnoho trojúhelníků (> 250 000). Zvol nižší kvalitu sítě (Rychlá).");
      }
      const part = unindexed(triangles, vertices);
      if (part.max.every((end, axis) => end - part.min[axis]! >= THINNEST)) parts.push(part);
      else {
        loose++;
        totalTriangles -= part.triangles;
      }
    }
    if (!parts.length) throw new Refusal("Ze souboru STEP se nepodařilo vyčíst žádná tělesa.");
    const rawMin = extreme(
      Math.min,
      parts.map((part) => part.min),
    );
    const rawMax = extreme(
      Math.max,
      parts.map((part) => part.max),
    );
    const rawSize = mapped(rawMax, (end, axis) => end - rawMin[axis]);
    const leftOut = Math.max(0, pieces.length - MAX_PARTS);
    return { parts, totalTriangles, rawMin, rawMax, rawSize, leftOut, unread, loose };
  });
}

function piecesOf(scope: KernelScope, whole: TopoDS_Shape): TopoDS_Shape[] {
  const solids = solidsOf(scope, whole);
  if (!solids.length) return [whole];
  // A solid that some program didn't quite close arrives as a shell beside the others.
  const shells = distinct(scope, whole, "SHELL", "SOLID");
  const faces = distinct(scope, whole, "FACE", "SHELL");
  return [...solids, ...shells, ...(faces.length ? [compound(scope, faces)] : [])];
}

/** What a file calls its bodies: solids of all kinds, and surfaces that stand for themselves. */
const BODY = /(?:_BREP|BREP_WITH_VOIDS|(?:AREA|FACE|CSG|TESSELLATED)_SOLID|SOLID_REPLICA|SURFACE_MODEL)\b/;
const LAST_RESULT = 1;

/** The reader passes over a body in silence when something in it is damaged, or when it doesn't know bodies of that kind. */
function lostBodies({ keep }: KernelScope, reader: STEPControl_Reader): number {
  const [model, session] = [keep(reader.Model()), keep(reader.WS())];
  const hasShape = (entity: Standard_Transient): boolean => {
    const result = session.Result(entity, LAST_RESULT);
    return Boolean(result && keep(result).IsKind("TransferBRep_ShapeBinder"));
  };
  let lost = 0;
  for (let number = model.NbEntities(); number > 0; number--) {
    const entity = model.Value(number);
    if (BODY.test(model.TypeName(entity, false)) && !hasShape(entity)) lost++;
    entity.delete();
  }
  return lost;
}

/** So little larger that no triangle shows it. */
const HARDLY_LARGER = 1 + 1e-9;

/**
 * The kernel finds no triangles for some round faces whose seam lies opposite the reference direction, as widespread programs
 * write them. It finds them in a copy whose numbers are rounded anew.
 */
function wholeMesh(scope: KernelScope, piece: TopoDS_Shape, fineness: Fineness) {
  const { oc, keep } = scope;
  const { mesh } = meshesOf(scope, piece, fineness);
  const faces = facesOf(scope, piece).length;
  if (mesh.faceGroups.length >= faces) return mesh;
  const larger = keep(new oc.gp_Trsf());
  larger.SetScale(keep(new oc.gp_Pnt(0, 0, 0)), HARDLY_LARGER);
  const copy = keep(keep(new oc.BRepBuilderAPI_Transform(piece, larger, true, false)).Shape());
  const { mesh: again } = meshesOf(scope, copy, fineness);
  return again.faceGroups.length > mesh.faceGroups.length ? again : mesh;
}

function readShape(scope: KernelScope, bytes: Uint8Array): { whole: TopoDS_Shape; lost: number } {
  const { oc, keep } = scope;
  const file = "import.step";
  const reader = keep(new oc.STEPControl_Reader());
  oc.FS.writeFile(`/${file}`, bytes);
  try {
    if (reader.ReadFile(file) !== oc.IFSelect_ReturnStatus.IFSelect_RetDone) throw new Error("This is no STEP file.");
  } finally {
    oc.FS.unlink(`/${file}`);
  }
  reader.TransferRoots(keep(new oc.Message_ProgressRange()));
  const whole = keep(reader.OneShape());
  if (whole.IsNull()) throw new Refusal("Soubor STEP neobsahuje žádnou platnou 3D geometrii.");
  return { whole, lost: lostBodies(scope, reader) };
}

function unindexed(triangles: Uint32Array, vertices: Float32Array): StepPart {
  const positions = spread(vertices, triangles);
  const { min, max } = extentOf(positions);
  return {
    // A shell that is no solid may face either way.
    positions: facingOutwards(positions),
    triangles: triangles.length / 3,
    isClosed: enclosureOf(positions).isClosed,
    min,
    max,
  };
}

const extreme = (pick: (...values: number[]) => number, points: readonly Vec3[]): Vec3 =>
  perAxis((axis) => pick(...points.map((point) => point[axis])));
