/** The displayed model as the data that leaves the editor: exactly what the 3D view shows, in its own triangles. */
import { Vector3, type WebGLRenderer } from "three";
import { binaryStl } from "../../core/geometry/binary-stl.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { ColorMeshPart } from "../../exchange/exchange-interface.ts";
import type { EditorContext } from "../editor-context.ts";
import type { DrawingPart, EditorHost, ModelExports, Scope } from "../editor-interface.ts";
import type { BodyMesh } from "../scene/displayed-part.ts";
import { outputMeshes } from "../scene/model-readings.ts";
import { triangleCount, worldCorners } from "../scene/world-triangles.ts";
import { drawSprite } from "./game-sprite.ts";

const NOT_READY = "Nejdřív dokonči načtení přesné geometrie.";

export function createModelExports(
  ctx: EditorContext,
  writers: EditorHost["writers"],
  renderer: WebGLRenderer,
): ModelExports {
  /** What is exported; refused while the exact kernel still works on it. */
  function output(scope?: Scope, refusal = NOT_READY): BodyMesh[] {
    const meshes = outputMeshes(ctx.meshes(), scope);
    if (ctx.exact().isBusy() || meshes.some(({ userData }) => userData.pending)) throw new Refusal(refusal);
    return meshes;
  }
  function printTriangles(scope?: Scope): Float32Array<ArrayBuffer> {
    const meshes = output(scope);
    const list = new Float32Array(totalOf(meshes) * 9);
    let at = 0;
    for (const mesh of meshes) {
      const corners = worldCorners(mesh);
      list.set(corners, at);
      at += corners.length;
    }
    return list;
  }

  const printedPart = (mesh: BodyMesh) => {
    const { id, body } = mesh.userData;
    return { id, name: body.name, corners: worldCorners(mesh) };
  };

  return {
    exportSTL: (scope) => binaryStl(output(scope).map(uprightCorners)),
    async export3MF(name, scope) {
      return writers.export3MF(output(scope, "Počkej na dokončení geometrie.").map(colorPart), name);
    },
    exportGLB: (scope, options) =>
      writers.exportMeshesToGLB(
        output(scope).map((mesh) => {
          const { name, color, material } = mesh.userData.body;
          return { name: name || "Dil", color, material, mesh };
        }),
        options,
      ),
    async exportGameSprite({ mode = "top", id } = {}) {
      return drawSprite(renderer, output(id), mode);
    },
    printTriangles,
    printedParts: (scope) => output(scope).map(printedPart),
    drawingParts: (scope) => output(scope).map(drawingPart),
    slice: async (scope, options, watch) => writers.slice(printTriangles(scope), options, watch),
  };
}

const totalOf = (meshes: readonly BodyMesh[]) => meshes.reduce((sum, mesh) => sum + triangleCount(mesh), 0);

/** Files for slicers have Z up: the world is turned by a quarter about the X axis. */
function uprightCorners(mesh: BodyMesh): Float64Array<ArrayBuffer> {
  const corners = worldCorners(mesh);
  for (let y = 1; y < corners.length; y += 3) {
    const height = corners[y]!;
    corners[y] = -corners[y + 1]!;
    corners[y + 1] = height;
  }
  return corners;
}

function colorPart(mesh: BodyMesh): ColorMeshPart {
  const { body, mirroredTwin, faceKeys } = mesh.userData;
  const paints = new Map(mirroredTwin ? [] : Object.entries(body.faceColors ?? {}));
  const keys = paints.size ? faceKeys() : [];
  const colors = Array.from({ length: triangleCount(mesh) }, (_, i) => paints.get(keys[i] ?? "") ?? body.color);
  return { name: body.name, positions: uprightCorners(mesh), colors };
}

function drawingPart(mesh: BodyMesh, _: number, meshes: readonly BodyMesh[]): DrawingPart {
  const corners = worldCorners(mesh);
  const { result, mirroredTwin, body } = mesh.userData;
  if (!result) return { corners };
  // A twin stands elsewhere, but shows its original's edges as a mirror across X = 0.
  const own = meshes.find(({ userData }) => userData.id === body.id && !userData.mirroredTwin) ?? mesh;
  const edges = Float64Array.from(result.edgeMesh.lines);
  const point = new Vector3();
  for (let at = 0; at < edges.length; at += 3) {
    point.fromArray(edges, at).applyMatrix4(own.matrixWorld);
    if (mirroredTwin) point.x *= -1;
    point.toArray(edges, at);
  }
  return { corners, edges };
}
