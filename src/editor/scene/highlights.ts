import {
  BoxGeometry,
  BufferAttribute,
  BufferGeometry,
  Color,
  CylinderGeometry,
  DoubleSide,
  InstancedMesh,
  LineBasicMaterial,
  LineSegments,
  type Material,
  Matrix4,
  Mesh,
  MeshBasicMaterial,
  type Object3D,
  Quaternion,
  SRGBColorSpace,
  Vector3,
} from "three";
import { seamsOf, sharpEdges } from "../../core/geometry/surface-topology.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import type { Body, CadResult } from "../../core/model/types.ts";

const SELECTED = "#ff8a15";
const ALSO_SELECTED = "#38bdf8";
const PICKED_EDGE = "#ff7900";

/** Lines of a surface's own edges that are sharper than `angle` degrees; kept as long as the surface. */
const outlines = new WeakMap<BufferGeometry, Map<number, BufferGeometry>>();
function outlineOf(surface: BufferGeometry, angle: number): BufferGeometry {
  let own = outlines.get(surface);
  if (!own) {
    const made = new Map<number, BufferGeometry>();
    own = made;
    outlines.set(surface, made);
    surface.addEventListener("dispose", () => {
      for (const outline of made.values()) outline.dispose();
      made.clear();
    });
  }
  const outline = own.get(angle) ?? linesOf(Float32Array.from(sharpEdges(seamsOf(cornersOf(surface)), angle).flat()));
  own.set(angle, outline);
  return outline;
}

const linesOf = (points: Float32Array) => new BufferGeometry().setAttribute("position", new BufferAttribute(points, 3));

const unitBox = new BoxGeometry();
const lineMaterials = new Map<string, LineBasicMaterial>();
function lines(geometry: BufferGeometry, color: string, opacity: number): LineSegments {
  const key = `${color} ${opacity}`;
  const material = lineMaterials.get(key) ?? new LineBasicMaterial({ color, opacity, transparent: true });
  lineMaterials.set(key, material);
  return new LineSegments(geometry, material);
}

/** The quiet outline of a part that isn't selected. */
export const edgeOutline = (surface: BufferGeometry) => lines(outlineOf(surface, 30), "#0b1017", 0.75);

/** A selected part wears its sharp edges; an imported mesh, and a ball that has none, the box around it. */
function markOf(surface: BufferGeometry, isMesh: boolean): BufferGeometry {
  const edges = isMesh ? undefined : outlineOf(surface, 25);
  return edges?.getAttribute("position").count ? edges : outlineOf(unitBox, 25);
}
export const selectionOutline = (surface: BufferGeometry, isMesh: boolean, primary: boolean) =>
  lines(markOf(surface, isMesh), primary ? SELECTED : ALSO_SELECTED, 0.68);

export const twinOutline = (surface: BufferGeometry, isMesh: boolean) =>
  lines(markOf(surface, isMesh), ALSO_SELECTED, 0.45);

export interface Picked {
  readonly face: number | undefined;
  readonly edges: ReadonlySet<number>;
  /** Radius of the rods that mark edges, in mm. */
  readonly rod: number;
}

/** The exact edges of the selected part, with the face and the edges that are picked on it. */
export function exactHighlights(result: CadResult, picked: Picked, body: Body): Object3D[] {
  const parts: Object3D[] = [ownLines(result.edgeMesh.lines, SELECTED, 0.65)];
  const face = result.faces.find(({ index }) => index === picked.face);
  const group = face && result.mesh.faceGroups.find(({ faceId }) => faceId === face.id);
  if (group) parts.push(faceOverlay(result, group, markOn(body.faceColors?.[`c:${face.index}`] ?? body.color)));
  for (const edge of result.edges) {
    const run = picked.edges.has(edge.index) && result.edgeMesh.edgeGroups.find(({ edgeId }) => edgeId === edge.id);
    if (run) {
      const points = result.edgeMesh.lines.subarray(run.start * 3, (run.start + run.count) * 3);
      parts.push(...edgeMark(points, picked.rod));
    }
  }
  return parts;
}

/** Lines that belong to the highlight alone and go with it. */
function ownLines(points: Float32Array, color: string, opacity: number): LineSegments {
  return owned(lines(linesOf(points), color, opacity));
}

/** The colour of what is selected, or white where that would hardly be seen. */
function markOn(color: string): string {
  const [own, mark] = [new Color(color), new Color(SELECTED)].map((each) =>
    each.getRGB({ r: 0, g: 0, b: 0 }, SRGBColorSpace),
  );
  return Math.hypot(own!.r - mark!.r, own!.g - mark!.g, own!.b - mark!.b) > LIKE ? SELECTED : "#ffffff";
}
/** How far apart colours have to be, of 1.7 between black and white. */
const LIKE = 0.4;

function faceOverlay({ mesh }: CadResult, { start, count }: { start: number; count: number }, color: string): Mesh {
  const geometry = new BufferGeometry().setAttribute("position", new BufferAttribute(mesh.vertices, 3));
  geometry.setIndex(new BufferAttribute(mesh.triangles.subarray(start, start + count), 1));
  const material = new MeshBasicMaterial({
    color,
    opacity: 0.7,
    transparent: true,
    side: DoubleSide,
    depthWrite: false,
    polygonOffset: true,
    polygonOffsetFactor: -1,
    polygonOffsetUnits: -1,
  });
  return owned(new Mesh(geometry, material), material);
}

/** An edge drawn over everything, with a rod along it since lines are one pixel wide. */
function edgeMark(points: Float32Array, radius: number): Object3D[] {
  const lineMaterial = new LineBasicMaterial({ color: PICKED_EDGE, depthTest: false, transparent: true });
  const line = owned(new LineSegments(linesOf(points), lineMaterial), lineMaterial);
  line.renderOrder = 10;
  const rodMaterial = new MeshBasicMaterial({ color: PICKED_EDGE, depthTest: false, transparent: true });
  const rods = new InstancedMesh(new CylinderGeometry(1, 1, 1, 6), rodMaterial, points.length / 6);
  rods.renderOrder = 11;
  const [from, to, up] = [new Vector3(), new Vector3(), new Vector3(0, 1, 0)];
  for (let i = 0; i < rods.count; i++) {
    from.fromArray(points, i * 6);
    to.fromArray(points, i * 6 + 3);
    const along = to.clone().sub(from);
    const length = along.length();
    const turn = new Quaternion().setFromUnitVectors(up, along.normalize());
    const middle = from.add(to).multiplyScalar(0.5);
    rods.setMatrixAt(i, new Matrix4().compose(middle, turn, new Vector3(radius, length, radius)));
  }
  return [line, owned(rods, rodMaterial)];
}

const releases = new WeakMap<Object3D, () => void>();
function owned<T extends Mesh | LineSegments>(drawn: T, material?: Material): T {
  releases.set(drawn, () => {
    drawn.geometry.dispose();
    material?.dispose();
    if (drawn instanceof InstancedMesh) drawn.dispose();
  });
  return drawn;
}

/** Takes all highlights off a part; what belonged to them alone is released. */
export function clearHighlights(part: Object3D): void {
  for (const highlight of part.children) releases.get(highlight)?.();
  part.clear();
}
