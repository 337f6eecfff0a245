/** Reads a STEP file as triangle meshes, one for each solid: an exact part is a recipe, and a foreign file has none. */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import { mapped, perAxis } from "../../core/model/axes.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec3 } from "../../core/model/types.ts";
import type { StepImportOptions, StepImportResult, StepPart } from "../cad-interface.ts";
import { type Kernel, type KernelScope, withKernel } from "./kernel.ts";
import { meshOf } from "./mesh-extract.ts";
import { solidsOf } from "./topology.ts";

const MAX_PARTS = 32;
const MAX_TRIANGLES = 250_000;

export function importStepMeshes(oc: Kernel, bytes: Uint8Array, options: StepImportOptions = {}): StepImportResult {
  const { tolerance = 0.08, angularTolerance: angle = 0.25 } = options;
  return withKernel(oc, (scope) => {
    const whole = readShape(scope, bytes);
    const solids = solidsOf(scope, whole);
    const pieces = solids.length ? solids.slice(0, MAX_PARTS) : [whole];
    const parts: StepPart[] = [];
    let totalTriangles = 0;
    for (const piece of pieces) {
      const { triangles, vertices } = meshOf(scope, piece, { tolerance, angle });
      if (!triangles.length) continue;
      totalTriangles += triangles.length / 3;
      if (totalTriangles > MAX_TRIANGLES) {
        throw new Refusal("Model STEP má příliš mnoho trojúhelníků (> 250 000). Zvol nižší kvalitu sítě (Rychlá).");
      }
      parts.push(unindexed(triangles, vertices));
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
    return { parts, totalTriangles, rawMin, rawMax, rawSize, leftOut: Math.max(0, solids.length - MAX_PARTS) };
  });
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
    positions,
    triangles: triangles.length / 3,
    min: perAxis((axis) => min[axis]!),
    max: perAxis((axis) => max[axis]!),
  };
}

const extreme = (pick: (...values: number[]) => number, points: readonly Vec3[]): Vec3 =>
  perAxis((axis) => pick(...points.map((point) => point[axis])));
