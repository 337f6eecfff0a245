/** Triangles and edge lines of a shape, copied out of the kernel's heap. */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import type { CadResult } from "../../core/model/types.ts";
import type { Kernel, KernelScope } from "./kernel.ts";

export interface Fineness {
  /** How far a triangle may lie off the surface. */
  readonly tolerance: number;
  /** How far the surface may turn within a triangle, in radians. */
  readonly angle: number;
}

export function meshOf({ oc, keep }: KernelScope, shape: TopoDS_Shape, { tolerance, angle }: Fineness) {
  const mesh = keep(oc.ReplicadMeshExtractor.extract(shape, tolerance, angle, false));
  return {
    triangles: copied(oc, Uint32Array, mesh.getTrianglesPtr(), mesh.getTrianglesSize()),
    vertices: copied(oc, Float32Array, mesh.getVerticesPtr(), mesh.getVerticesSize()),
    normals: copied(oc, Float32Array, mesh.getNormalsPtr(), mesh.getNormalsSize()),
    faceGroups: groupsAt(oc, mesh.getFaceGroupsPtr(), mesh.getFaceGroupsSize(), (start, count, faceId) => ({
      start,
      count,
      faceId,
    })),
  } satisfies CadResult["mesh"];
}

export function edgeMeshOf({ oc, keep }: KernelScope, shape: TopoDS_Shape, { tolerance, angle }: Fineness) {
  const mesh = keep(oc.ReplicadEdgeMeshExtractor.extract(shape, tolerance, angle));
  return {
    lines: copied(oc, Float32Array, mesh.getLinesPtr(), mesh.getLinesSize()),
    edgeGroups: groupsAt(oc, mesh.getEdgeGroupsPtr(), mesh.getEdgeGroupsSize(), (start, count, edgeId) => ({
      start,
      count,
      edgeId,
    })),
  } satisfies CadResult["edgeMesh"];
}

function groupsAt<T>(
  oc: Kernel,
  pointer: number,
  size: number,
  group: (start: number, count: number, id: number) => T,
): T[] {
  const numbers = copied(oc, Int32Array, pointer, size);
  return Array.from({ length: size / 3 }, (_, i) => group(numbers[3 * i]!, numbers[3 * i + 1]!, numbers[3 * i + 2]!));
}

/** Every call may move the heap: it is looked up anew and read at once. */
function copied<T extends Float32Array<ArrayBuffer> | Uint32Array<ArrayBuffer> | Int32Array<ArrayBuffer>>(
  oc: Kernel,
  Numbers: new (buffer: ArrayBuffer, at: number, length: number) => T,
  pointer: number,
  length: number,
): T {
  return new Numbers(oc.wasmMemory.buffer as ArrayBuffer, pointer >>> 0, length).slice() as T;
}
