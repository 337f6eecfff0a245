/** What the app learns of a recipe's solid: its size, volume, faces, edges and a mesh to show, or a STEP file. */

import type { TopoDS_Shape } from "replicad-opencascadejs";
import { mapped } from "../../core/model/axes.ts";
import { validRecipe } from "../../core/model/cad-schema.ts";
import { FARTHEST } from "../../core/model/limits.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { CadEdge, CadFace, CadResult, RecipeNode } from "../../core/model/types.ts";
import type { AnalyzeOptions } from "../cad-interface.ts";
import { inputOf } from "../history/history-steps.ts";
import { faceBasis, unmoved } from "../recipe-frames.ts";
import type { KeptSolids } from "./kept-solids.ts";
import { type Kernel, type KernelScope, withKernel } from "./kernel.ts";
import { boundsOf, isFilled, isSound, outlineMiddle, volumeOf } from "./measures.ts";
import { fused } from "./operations.ts";
import { buildShape } from "./recipe-build.ts";
import { mirrored } from "./recipe-mirror.ts";
import { revised } from "./revision/recipe-revision.ts";
import { hashOf } from "./shape-map.ts";
import { meshesOf } from "./shape-meshes.ts";
import { moved } from "./solids.ts";
import { edgeDescriptor, edgesOf, faceCentre, faceNormal, facesOf, solidsOf, surfaceType } from "./topology.ts";
import { ORIGIN } from "./wires.ts";

/** Small roundings need no more triangles than these: they lie as close to the surface as those of large ones. */
const DISPLAY = { tolerance: 0.025, angle: 0.3 };

/** With `kept` only the steps are computed that are new, and the result is there for the next one. */
export function analyzeRecipe(
  oc: Kernel,
  root: RecipeNode,
  options: AnalyzeOptions = {},
  kept?: KeptSolids,
): CadResult {
  return withKernel(oc, (scope) => {
    // Faces are told from one another by how they were made, so both sides of a change are followed from their base.
    if (!options.revises) kept?.lendTo(scope, root);
    const { shape, ...solid } = placedSolid(scope, root, options);
    const drawn = meshesOf(scope, shape, DISPLAY);
    if (!isFilled(drawn.mesh, solid.volume)) throw new Refusal(UNSOUND);
    kept?.keep(scope, solid.root, shape);
    return { ...solid, ...drawn, faces: describedFaces(scope, shape), edges: describedEdges(scope, shape) };
  });
}

export function stepFile(oc: Kernel, root: RecipeNode, options: AnalyzeOptions = {}): Blob {
  return withKernel(oc, (scope) => writtenStep(scope, placedSolid(scope, root, options).shape));
}

/**
 * Two parts that lie apart make no part, but they have a volume together: overlaps are measured by it. With `kept` the parts
 * are computed once, wherever they are moved.
 */
export function recipeVolume(oc: Kernel, root: RecipeNode, kept?: KeptSolids): number {
  refuseInvalid(root, INVALID);
  return withKernel(oc, (scope) => {
    kept?.lendTo(scope, root);
    const parts = root.kind === "boolean" && root.op === "union" ? [root.left, root.right] : [root];
    const [shape, other] = parts.map((part) => buildShape(scope, part));
    const { volume } = checkedSolid(scope, other ? fused(scope, shape!, other) : shape!);
    for (const part of parts.map(unmoved)) if (inputOf(part)) kept?.keep(scope, part, buildShape(scope, part));
    return volume;
  });
}

const UNSOUND = "Operace nevytvořila platné uzavřené těleso.";
const INVALID = "Neplatná nebo příliš složitá CAD operace.";

function refuseInvalid(root: RecipeNode, message: string): void {
  if (!validRecipe(root)) throw new Refusal(message);
}

function checkedSolid(scope: KernelScope, shape: TopoDS_Shape): { volume: number; solidCount: number } {
  if (!isSound(scope, shape)) throw new Refusal(UNSOUND);
  const solidCount = solidsOf(scope, shape).length;
  const volume = volumeOf(scope, shape);
  if (!solidCount || !Number.isFinite(volume) || volume < 1e-6) throw new Refusal("Operace by odstranila celé těleso.");
  return { volume, solidCount };
}

/** The solid, and with `normalizeResult` its move to the origin, which the recipe then holds as a last step. */
function placedSolid(
  scope: KernelScope,
  wanted: RecipeNode,
  { normalizeResult = false, revises, mirrors }: AnalyzeOptions,
) {
  refuseInvalid(wanted, INVALID);
  if (revises) refuseInvalid(revises.before, INVALID);
  const change = revises ? revised(scope, wanted, revises) : mirrors ? mirrored(scope, wanted) : undefined;
  const root = change?.root ?? wanted;
  const shape = buildShape(scope, root);
  const checked = checkedSolid(scope, shape);
  const { min, max } = boundsOf(scope, shape);
  const size = mapped(max, (end, axis) => end - min[axis]);
  const earlierFaces = change?.earlierFaces(shape);
  const inPlace = { ...checked, shape, size, root, origin: ORIGIN, ...(earlierFaces && { earlierFaces }) };
  if (!normalizeResult) return inPlace;

  const centre = mapped(max, (end, axis) => (end + min[axis]) / 2);
  if (size.some((length) => length < 0.001 || length > 1000.000001) || centre.some((at) => Math.abs(at) > FARTHEST)) {
    throw new Refusal("Výsledek překračuje rozměry pracovního prostoru (1 000 mm na těleso).");
  }
  const origin = mapped(centre, (at) => Math.round(at * 1e9) / 1e9 + 0);
  if (origin.every((at) => Math.abs(at) <= 1e-9)) return { ...inPlace, origin };
  const back = mapped(origin, (at) => 0 - at);
  const centred: RecipeNode = { kind: "transform", source: root, pos: back, rot: [0, 0, 0] };
  refuseInvalid(centred, "Historie operací je příliš dlouhá pro tento díl.");
  return { ...inPlace, shape: moved(scope, shape, back), root: centred, origin };
}

function describedFaces(scope: KernelScope, shape: TopoDS_Shape): CadFace[] {
  return facesOf(scope, shape).map((face, index) => {
    const type = surfaceType(scope, face);
    const described = { index, id: hashOf(scope, face), type, center: faceCentre(scope, face) };
    if (type !== "PLANE") return described;
    const normal = faceNormal(scope, face);
    return { ...described, normal, ...faceBasis(normal), middle: outlineMiddle(scope, face, normal) };
  });
}

/** The poles of a sphere and the tip of a cone are edges to the kernel. */
const SHORTEST_EDGE = 1e-6;

function describedEdges(scope: KernelScope, shape: TopoDS_Shape): CadEdge[] {
  return edgesOf(scope, shape)
    .map((edge) => ({ id: hashOf(scope, edge), ...edgeDescriptor(scope, edge) }))
    .filter(({ length }) => length >= SHORTEST_EDGE)
    .map((edge, index) => ({ index, ...edge }));
}

function writtenStep({ oc, keep }: KernelScope, shape: TopoDS_Shape): Blob {
  // The writer registers the settings when it is made.
  const writer = keep(new oc.STEPControl_Writer());
  oc.Interface_Static.SetIVal("write.step.schema", 5);
  const { STEPControl_AsIs } = oc.STEPControl_StepModelType;
  writer.Transfer(shape, STEPControl_AsIs, true, keep(new oc.Message_ProgressRange()));
  const file = "part.step";
  if (writer.Write(file) !== oc.IFSelect_ReturnStatus.IFSelect_RetDone)
    throw new Error("The STEP file was not written.");
  try {
    return new Blob([oc.FS.readFile(`/${file}`) as Uint8Array<ArrayBuffer>], { type: "application/STEP" });
  } finally {
    oc.FS.unlink(`/${file}`);
  }
}
