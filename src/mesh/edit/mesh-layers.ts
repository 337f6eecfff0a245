/** What the mesh editor draws: the surface with its edges and vertices, and over it all that is selected. */
import {
  BufferAttribute,
  BufferGeometry,
  DoubleSide,
  Group,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshBasicMaterial,
  MeshStandardMaterial,
  Points,
  PointsMaterial,
} from "three";
import { volumeInside } from "../../core/geometry/enclosure.ts";
import { type EdgeKey, endsOfKey, type Face, sides, triangulate, wireOf } from "../../core/geometry/mesh-ops.ts";
import { creasedNormals } from "../../core/geometry/normals.ts";
import { coordinatesOf } from "../../core/geometry/surface.ts";
import type { EditedMesh } from "./edited-mesh.ts";

const SELECTED = "#ff8a15";

export interface MeshLayers {
  readonly group: Group;
  /** For picking. */
  readonly surface: Mesh;
  faceOfTriangle(triangle: number): number;
  /** Whether the mesh that is shown encloses a solid, and whether that would be inside out. */
  closedness(): "closed" | "open" | "inside out";
  /** After a change of the faces. */
  rebuild(): void;
  /** After vertices have moved. */
  follow(): void;
  /** After a change of what is selected, or of its kind. */
  showSelection(): void;
  setSmooth(smooth: boolean): void;
  dispose(): void;
}

export function createMeshLayers(edited: EditedMesh, color: string, smooth: boolean): MeshLayers {
  const layers = {
    surface: new Mesh(
      new BufferGeometry(),
      // Pushed back in depth, so that lines and dots on it stay visible.
      new MeshStandardMaterial({ color, roughness: 0.5, metalness: 0.1, ...pushedBack(1) }),
    ),
    wire: new LineSegments(
      new BufferGeometry(),
      new LineBasicMaterial({ color: "#cfe0f2", transparent: true, opacity: 0.55 }),
    ),
    points: new Points(new BufferGeometry(), new PointsMaterial({ color: "#e8eef6", size: 6, sizeAttenuation: false })),
    selectedFaces: new Mesh(
      new BufferGeometry(),
      new MeshBasicMaterial({
        color: SELECTED,
        transparent: true,
        opacity: 0.45,
        side: DoubleSide,
        depthWrite: false,
        ...pushedBack(-1),
      }),
    ),
    // Transparent ones are drawn later, and the wire would pale an opaque one.
    selectedEdges: new LineSegments(
      new BufferGeometry(),
      new LineBasicMaterial({ color: SELECTED, transparent: true }),
    ),
    selectedPoints: new Points(
      new BufferGeometry(),
      new PointsMaterial({ color: SELECTED, size: 10, sizeAttenuation: false, depthTest: false, transparent: true }),
    ),
  };
  const all = Object.values(layers);
  for (const layer of all) layer.frustumCulled = false;

  let corners: readonly number[] = [];
  let faceOfTriangle: readonly number[] = [];
  let wire = wireOf(edited.mesh);

  function place(layer: Mesh | LineSegments | Points, verts: ArrayLike<number>) {
    write(layer.geometry, "position", coordinatesOf(edited.mesh.verts, verts));
  }

  function shade() {
    const { geometry, material } = layers.surface;
    if (smooth) write(geometry, "normal", creasedNormals(geometry.getAttribute("position").array));
    else geometry.deleteAttribute("normal");
    if (material.flatShading === !smooth) return;
    material.flatShading = !smooth;
    material.needsUpdate = true;
  }

  function follow() {
    const { surface } = layers;
    place(surface, corners);
    shade();
    surface.geometry.boundingBox = null;
    surface.geometry.computeBoundingSphere();
    place(layers.wire, wire.ends);
    showSelection();
  }

  function showSelection() {
    const { mode, selection, mesh } = edited;
    const trianglesOn: number[] = [];
    const edgesOn: number[] = [];
    if (mode === "face") {
      faceOfTriangle.forEach((face, i) => {
        if (selection.has(face)) trianglesOn.push(corners[3 * i]!, corners[3 * i + 1]!, corners[3 * i + 2]!);
      });
      // With everything selected, every edge is an outline.
      if (selection.size < mesh.faces.length) for (const face of selection) outline(mesh.faces[Number(face)]!, edgesOn);
    }
    if (mode === "edge") for (const key of selection) edgesOn.push(...endsOfKey(key as EdgeKey));
    const isAllOn = mode === "face" && selection.size === mesh.faces.length;
    place(layers.selectedFaces, trianglesOn);
    place(layers.selectedEdges, isAllOn ? wire.ends : edgesOn);
    place(layers.points, mode === "vert" ? [...mesh.verts.keys()] : []);
    place(layers.selectedPoints, mode === "vert" ? [...selection].map(Number) : []);
  }

  return {
    group: new Group().add(...all),
    surface: layers.surface,
    faceOfTriangle: (triangle) => faceOfTriangle[triangle]!,
    closedness() {
      if (!wire.isClosed) return "open";
      return volumeInside(layers.surface.geometry.getAttribute("position").array) < 0 ? "inside out" : "closed";
    },
    rebuild() {
      ({ indices: corners, faceOfTriangle } = triangulate(edited.mesh));
      wire = wireOf(edited.mesh);
      follow();
    },
    follow,
    showSelection,
    setSmooth(next) {
      smooth = next;
      shade();
    },
    dispose() {
      for (const { geometry, material } of all) {
        geometry.dispose();
        material.dispose();
      }
    },
  };
}

const pushedBack = (steps: number) => ({
  polygonOffset: true,
  polygonOffsetFactor: steps,
  polygonOffsetUnits: steps,
});

function outline(face: Face, edges: number[]): void {
  for (const [from, to] of sides(face)) edges.push(from, to);
}

/** Reuses the buffer while the number of points stays, as it does during a drag. */
function write(geometry: BufferGeometry, name: "position" | "normal", values: Float32Array): void {
  const old = geometry.getAttribute(name) as BufferAttribute | undefined;
  if (old?.array.length === values.length) {
    old.array.set(values);
    old.needsUpdate = true;
    return;
  }
  // The renderer frees the old buffer only with the whole geometry.
  geometry.dispose();
  geometry.setAttribute(name, new BufferAttribute(values, 3));
}
