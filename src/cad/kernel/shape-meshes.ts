/** All triangles and edge lines of a shape. */
import type { TopoDS_Face, TopoDS_Shape } from "replicad-opencascadejs";
import { distinctRows, FILE_CELL, snapToGrid } from "../../core/geometry/distinct-rows.ts";
import { filledOutline, type OutlineEdge } from "../../core/geometry/filled-outline.ts";
import { dot } from "../../core/geometry/vectors.ts";
import { perAxis } from "../../core/model/axes.ts";
import type { CadResult, Vec2 } from "../../core/model/types.ts";
import { faceBasis } from "../recipe-frames.ts";
import { ifPossible, type KernelScope } from "./kernel.ts";
import { edgeMeshOf, type Fineness, meshOf } from "./mesh-extract.ts";
import { hashOf } from "./shape-map.ts";
import { compound, distinct, faceNormal, facesOf, surfaceType } from "./topology.ts";

type Mesh = CadResult["mesh"];
type Meshes = Pick<CadResult, "mesh" | "edgeMesh">;

/**
 * A flat face with many openings takes the kernel longer than all the rest of a drilled part, and four times as long with
 * twice as many. So the kernel gets such faces without their openings, and they are filled here between the points that it
 * has set on the edges: neighbours meet in the same points as ever.
 */
export function meshesOf(scope: KernelScope, shape: TopoDS_Shape, fineness: Fineness): Meshes {
  const faces = facesOf(scope, shape);
  const pierced = faces.filter((face) => face.NbChildren() > 1 && surfaceType(scope, face) === "PLANE");
  if (!pierced.length) return drawn(scope, shape, fineness);

  const others = faces.filter((face) => !pierced.includes(face));
  const closed = pierced.map((face) => withoutOpenings(scope, face));
  const { mesh, edgeMesh } = drawn(scope, compound(scope, [...others, ...closed]), fineness);
  const isWhole = mesh.faceGroups.length === faces.length;
  const filled = isWhole && ifPossible(() => filledFaces(scope, pierced, edgeMesh));
  // Where rims almost touch, their straight pieces may cross; the kernel knows how to divide them more finely.
  if (!filled) return drawn(scope, shape, fineness);
  return { mesh: joined([firstFaces(mesh, others.length), ...filled]), edgeMesh };
}

function drawn(scope: KernelScope, shape: TopoDS_Shape, fineness: Fineness): Meshes {
  const meshes = { mesh: meshOf(scope, shape, fineness), edgeMesh: edgeMeshOf(scope, shape, fineness) };
  // The triangles hang on the faces, which outlive their shape in this build's heap.
  scope.oc.BRepTools.Clean(shape, true);
  return meshes;
}

function withoutOpenings({ oc, keep }: KernelScope, face: TopoDS_Face): TopoDS_Shape {
  const closed = keep(face.EmptyCopied());
  keep(new oc.TopoDS_Builder()).Add(closed, keep(oc.BRepTools.OuterWire(face)));
  return closed;
}

function filledFaces(scope: KernelScope, faces: readonly TopoDS_Face[], { lines, edgeGroups }: Meshes["edgeMesh"]) {
  const runs = new Map(edgeGroups.map((group) => [group.edgeId, group]));
  return faces.map((face): Mesh => {
    const rims: number[] = [];
    for (const edge of distinct(scope, face, "EDGE")) {
      const { start = 0, count = 0 } = runs.get(hashOf(scope, edge)) ?? {};
      rims.push(...lines.subarray(3 * start, 3 * (start + count)));
    }
    const { numberOf, firstRow } = distinctRows(snapToGrid(rims, FILE_CELL), 3);
    const sides: OutlineEdge[] = [];
    for (let row = 0; row < numberOf.length; row += 2) sides.push([numberOf[row]!, numberOf[row + 1]!]);
    const places = Array.from(firstRow, (row) => perAxis((axis) => rims[3 * row + axis]!));
    const normal = faceNormal(scope, face);
    const { u, v } = faceBasis(normal);
    const flat = places.map((place): Vec2 => [dot(place, u), dot(place, v)]);
    const triangles = filledOutline(flat, sides);
    // The angles between the sides add up to those of so many triangles, unless a side is missing or belongs to a slit.
    if (triangles.length !== sides.length + 2 * face.NbChildren() - 4) throw new Error("This is no outline.");
    return {
      vertices: Float32Array.from(places.flat()),
      normals: Float32Array.from(places.flatMap(() => normal)),
      triangles: Uint32Array.from(triangles.flat()),
      faceGroups: [{ start: 0, count: 3 * triangles.length, faceId: hashOf(scope, face) }],
    };
  });
}

/** The kernel lists triangles and vertices face by face. */
function firstFaces({ vertices, normals, triangles, faceGroups }: Mesh, count: number): Mesh {
  const end = faceGroups[count]!.start;
  const unused = 3 * triangles.subarray(end).reduce((least, vertex) => Math.min(least, vertex));
  return {
    vertices: vertices.subarray(0, unused),
    normals: normals.subarray(0, unused),
    triangles: triangles.subarray(0, end),
    faceGroups: faceGroups.slice(0, count),
  };
}

function joined(meshes: readonly Mesh[]): Mesh {
  const sum = (lengthOf: (mesh: Mesh) => number) => meshes.reduce((total, mesh) => total + lengthOf(mesh), 0);
  const vertices = new Float32Array(sum((mesh) => mesh.vertices.length));
  const normals = new Float32Array(vertices.length);
  const triangles = new Uint32Array(sum((mesh) => mesh.triangles.length));
  const faceGroups: Mesh["faceGroups"][number][] = [];
  let [place, corner] = [0, 0];
  for (const mesh of meshes) {
    vertices.set(mesh.vertices, place);
    normals.set(mesh.normals, place);
    triangles.set(
      mesh.triangles.map((vertex) => vertex + place / 3),
      corner,
    );
    for (const group of mesh.faceGroups) faceGroups.push({ ...group, start: group.start + corner });
    place += mesh.vertices.length;
    corner += mesh.triangles.length;
  }
  return { vertices, normals, triangles, faceGroups };
}
