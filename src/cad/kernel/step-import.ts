/** Reads a STEP file as triangle meshes, one for each solid: an exact part is a recipe, and a foreign file has none. */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import { enclosureOf } from "../../core/geometry/enclosure.ts";
import { facingOutwards } from "../../core/geometry/outward.ts";
import { mapped, perAxis } from "../../core/model/axes.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec3 } from "../../core/model/types.ts";
import type { StepImportOptions, StepImportResult, StepPart } from "../cad-interface.ts";
import { type Kernel, type KernelScope, withKernel } from "./kernel.ts";
import { type Fineness, meshOf } from "./mesh-extract.ts";
import { ShapeMap } from "./shape-map.ts";
import { compound, distinct, facesOf, solidsOf } from "./topology.ts";

const MAX_PARTS = 32;
const MAX_TRIANGLES = 250_000;
/** A flat face encloses nothing, and no part can be made of it. */
const THINNEST = 0.001;

export function importStepMeshes(oc: Kernel, bytes: Uint8Array, options: StepImportOptions = {}): StepImportResult {
  const { tolerance = 0.08, angularTolerance: angle = 0.25 } = options;
  return withKernel(oc, (scope) => {
    const whole = readShape(scope, bytes);
    const pieces = piecesOf(scope, whole);
    const parts: StepPart[] = [];
    let totalTriangles = 0;
    let unread = lostSolids(scope, bytes, whole);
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

/** Solids first. One that some program didn't quite close arrives as a shell beside them. */
const bodiesOf = (scope: KernelScope, whole: TopoDS_Shape): TopoDS_Shape[] => [
  ...solidsOf(scope, whole),
  ...distinct(scope, whole, "SHELL", "SOLID"),
];

function piecesOf(scope: KernelScope, whole: TopoDS_Shape): TopoDS_Shape[] {
  if (!solidsOf(scope, whole).length) return [whole];
  const faces = distinct(scope, whole, "FACE", "SHELL");
  return [...bodiesOf(scope, whole), ...(faces.length ? [compound(scope, faces)] : [])];
}

const SOLID = /\b(?:MANIFOLD_SOLID_BREP|BREP_WITH_VOIDS|FACETED_BREP)\s*\(/g;

/** The reader passes over a solid in silence when something in it is damaged. */
function lostSolids(scope: KernelScope, bytes: Uint8Array, whole: TopoDS_Shape): number {
  const { oc, keep } = scope;
  const named = new TextDecoder("latin1").decode(bytes).match(SOLID)?.length ?? 0;
  // One solid of the file may stand in many places.
  const own = new ShapeMap<true>(scope);
  const origin = keep(new oc.TopLoc_Location());
  const read = bodiesOf(scope, whole).filter((body) => own.add(keep(body.Located(origin, false)), true));
  return Math.max(0, named - read.length);
}

/** So little larger that no triangle shows it. */
const HARDLY_LARGER = 1 + 1e-9;

/**
 * The kernel finds no triangles for some round faces whose seam lies opposite the reference direction, as widespread programs
 * write them. It finds them in a copy whose numbers are rounded anew.
 */
function wholeMesh(scope: KernelScope, piece: TopoDS_Shape, fineness: Fineness) {
  const { oc, keep } = scope;
  const mesh = meshOf(scope, piece, fineness);
  const faces = facesOf(scope, piece).length;
  if (mesh.faceGroups.length >= faces) return mesh;
  const larger = keep(new oc.gp_Trsf());
  larger.SetScale(keep(new oc.gp_Pnt(0, 0, 0)), HARDLY_LARGER);
  const copy = keep(keep(new oc.BRepBuilderAPI_Transform(piece, larger, true, false)).Shape());
  const again = meshOf(scope, copy, fineness);
  return again.faceGroups.length > mesh.faceGroups.length ? again : mesh;
}

function readShape({ oc, keep }: KernelScope, bytes: Uint8Array): TopoDS_Shape {
  const file = "import.step";
  const reader = keep(new oc.STEPControl_Reader());
  oc.FS.writeFile(`/${file}`, bytes);
  try {
    if (reader.ReadFile(file) !== oc.IFSelect_ReturnStatus.IFSelect_RetDone) throw new Error("This is no STEP file.");
  } finally {
    oc.FS.unlink(`/${file}`);
  }
  reader.TransferRoots(keep(new oc.Message_ProgressRange()));
  const shape = keep(reader.OneShape());
  if (shape.IsNull()) throw new Refusal("Soubor STEP neobsahuje žádnou platnou 3D geometrii.");
  return shape;
}

function unindexed(triangles: Uint32Array, vertices: Float32Array): StepPart {
  const positions = new Float32Array(triangles.length * 3);
  const min = [Infinity, Infinity, Infinity];
  const max = [-Infinity, -Infinity, -Infinity];
  triangles.forEach((vertex, corner) => {
    for (let axis = 0; axis < 3; axis++) {
      const at = vertices[vertex * 3 + axis]!;
      positions[corner * 3 + axis] = at;
      if (at < min[axis]!) min[axis] = at;
      if (at > max[axis]!) max[axis] = at;
    }
  });
  return {
    // A shell that is no solid may face either way.
    positions: facingOutwards(positions),
    triangles: triangles.length / 3,
    isClosed: enclosureOf(positions).isClosed,
    min: perAxis((axis) => min[axis]!),
    max: perAxis((axis) => max[axis]!),
  };
}

const extreme = (pick: (...values: number[]) => number, points: readonly Vec3[]): Vec3 =>
  perAxis((axis) => pick(...points.map((point) => point[axis])));
