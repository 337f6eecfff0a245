import { type BufferGeometry, type Material, MathUtils, Mesh, type Object3D } from "three";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { type Ground, groundOf, groundsUnder } from "../../core/geometry/ground.ts";
import { buildPrintAnalysisGeometry, type PrintAnalysis, type PrintStats } from "../../core/geometry/print-analysis.ts";
import { mapped } from "../../core/model/axes.ts";
import { isPainted, isReshaped, needsExactSurface } from "../../core/model/exact-surface.ts";
import { holesOf } from "../../core/model/through-holes.ts";
import { type Body, type BodyField, type CadResult, SHAPE_FIELDS } from "../../core/model/types.ts";
import type { ViewOptions } from "../editor-interface.ts";
import { fieldOf } from "../state/body-edits.ts";
import { exactSurface } from "./exact-surface.ts";
import { colorGeometry, type FaceKeys } from "./face-regions.ts";
import {
  clearHighlights,
  edgeOutline,
  exactHighlights,
  type Picked,
  selectionOutline,
  twinOutline,
} from "./highlights.ts";
import { kept } from "./kept.ts";
import { makeMirroredGeometry } from "./mirrored-geometry.ts";
import { paintKeys } from "./paint-keys.ts";
import type { PartMaterials } from "./part-materials.ts";
import { worldCorners } from "./world-triangles.ts";

/** What the rest of the editor reads of a displayed mesh. */
interface BodyTags {
  readonly id: string;
  readonly body: Body;
  /** The exact surface is still being computed, and a placeholder is shown. */
  readonly pending: boolean;
  /** The live mirror image, which carries the id of the body that it mirrors. */
  readonly mirroredTwin: boolean;
  /** The exact result that the mesh is drawn from: its corners are millimetres, not shares of the size. */
  readonly result: CadResult | undefined;
  /** The body's surface without colours; a twin is built from it too. */
  readonly surface: BufferGeometry;
  /** One face-paint key a triangle. */
  faceKeys(): FaceKeys;
}

export type BodyMesh = Mesh<BufferGeometry, Material> & { userData: BodyTags };

interface PartView {
  readonly view: ViewOptions;
  readonly materials: PartMaterials;
  /** The height that the overhang view judges by; absent while that view is off. */
  readonly floor: number | undefined;
  /** What it may lie on there: every part, itself among them. */
  readonly grounds: readonly Ground[];
}

export type Selected = "primary" | "also" | undefined;

/** Everything that is drawn for one body. Each piece is built again only when what it is built from has changed. */
export interface DisplayedPart {
  /** Takes over the record: builds the surface and puts it in its place. `solid` is the exact result, where it is known. */
  shape(body: Body, solid: CadResult | undefined): void;
  /** A part that the overhang view judges, and its mirror image, as they carry what stands on them. */
  grounds(): Ground[];
  /** Colours, material and shadow; returns the figures of the overhang view. */
  dress(view: PartView): PrintStats | undefined;
  highlight(selected: Selected, edges: boolean, picked: Picked): void;
  /** The body's own mesh, then its twin. */
  meshes(): BodyMesh[];
  release(): void;
}

/** What a surface is built from: its shape, and how soft its edges look. */
const SURFACE: readonly BodyField[] = [...SHAPE_FIELDS, "smooth", "sculpted"];
/** A plain unit shape is only scaled; these are built for their size. */
const isBuiltToSize = (body: Body) =>
  body.type === "preset" || holesOf(body).length > 0 || !!body.smooth || isReshaped(body);

const dispose = (thing: { dispose(): void }) => thing.dispose();

/** Plain boxes, balls and so on differ by size alone: all of them share one surface, and the outlines made from it. */
const plainSurfaces = new Map<string, BufferGeometry>();
function surfaceOf(body: Body): BufferGeometry {
  const isPlain =
    ["box", "cylinder", "sphere", "cone"].includes(body.type) && !holesOf(body).length && !isReshaped(body);
  const surface = (isPlain && plainSurfaces.get(body.type)) || geometry(body);
  if (isPlain) plainSurfaces.set(body.type, surface);
  return surface;
}
function releaseSurface(surface: BufferGeometry): void {
  if (![...plainSurfaces.values()].includes(surface)) surface.dispose();
}

export function createDisplayedPart(first: Body): DisplayedPart {
  const surfaces = kept<BufferGeometry>(releaseSurface);
  const paintings = kept<BufferGeometry>(dispose);
  const faces = kept<FaceKeys>();
  const twinSurfaces = kept<BufferGeometry>(dispose);
  const analyses = kept<PrintAnalysis>(({ geometry }) => geometry.dispose());
  const paintedStats = kept<PrintStats>();
  const ownGround = kept<Ground>();
  const twinGround = kept<Ground>();
  const highlights = kept<void>();
  const own = new Mesh() as unknown as BodyMesh;
  const twin = new Mesh() as unknown as BodyMesh;

  let body = first;
  let solid: CadResult | undefined;
  /** The same as long as the part is drawn from it. */
  let result: CadResult | undefined;
  let surface: BufferGeometry;
  let pending = false;

  const hasTwin = () => !!body.mirrorX && !pending;
  const isAnalysed = () => !pending && !body.reference;
  const keys = () => faces([surface, solid], () => paintKeys(surface, body, solid));
  const placement = () => [surface, ...body.pos, ...body.rot, ...body.size];
  const ground = () =>
    isAnalysed()
      ? ownGround(placement(), () => groundOf(worldCorners({ geometry: surface, matrixWorld: own.matrixWorld })))
      : undefined;

  return {
    shape(next, nextSolid) {
      body = next;
      solid = nextSolid;
      result = isReshaped(body) ? undefined : solid;
      pending = !result && needsExactSurface(body);
      const inputs = result ? [result] : SURFACE.map((field) => fieldOf(body, field));
      if (!result && isBuiltToSize(body)) inputs.push(...body.size);
      surface = surfaces(inputs, () => (result ? exactSurface(result) : surfaceOf(body)));
      const tags = { id: body.id, body, pending, result, surface, faceKeys: keys };
      own.userData = { ...tags, mirroredTwin: false };
      place(own, body, !!result);
      if (!hasTwin()) return;
      twin.userData = { ...tags, pending: false, mirroredTwin: true };
      twin.geometry = twinSurfaces([surface], () => makeMirroredGeometry(surface));
      place(twin, mirrored(body), !!result);
    },

    grounds() {
      const itself = ground();
      if (!itself) return [];
      return hasTwin() ? [itself, twinGround([itself], () => groundOf(worldCorners(twin)))] : [itself];
    },

    dress({ view, materials, floor, grounds }) {
      const painted = isPainted(body);
      const { id, color, material, reference = false } = body;
      const look = { id, color, material, reference, painted, pending };
      const wireframe = view.shading === "wire";
      const itself = floor === undefined ? undefined : ground();
      const analysis = itself && analyses([itself], () => buildPrintAnalysisGeometry(surface, itself));
      const coloring =
        painted && !analysis
          ? paintings([surface, solid, body.faceColors, color], () => colorGeometry(surface, body, keys()))
          : undefined;
      own.geometry = analysis?.geometry ?? coloring ?? surface;
      own.material = analysis ? materials.analysed(wireframe) : materials.material(view, look);
      if (!analysis) for (const cell of [analyses, paintedStats, ownGround, twinGround]) cell.release();
      if (!coloring) paintings.release();
      own.castShadow = !pending && !wireframe && view.shadows;
      own.receiveShadow = true;
      if (hasTwin()) {
        twin.material = materials.material(view, { ...look, painted: false });
        twin.castShadow = !wireframe && view.shadows;
        twin.receiveShadow = true;
      }
      if (!analysis || floor === undefined) return undefined;
      const under = groundsUnder(itself, grounds);
      return paintedStats([analysis, floor, ...under], () => analysis.paint(floor, under));
    },

    highlight(selected, edges, picked) {
      const exact = selected === "primary" ? result : undefined;
      const colors = picked.face === undefined ? [] : [body.color, body.faceColors];
      const picks = exact ? [picked.face, ...colors, [...picked.edges].join(), picked.edges.size && picked.rod] : [];
      highlights([surface, selected, edges, hasTwin(), exact, ...picks], () => {
        for (const mesh of [own, twin]) clearHighlights(mesh);
        const isMesh = body.type === "mesh";
        let marks: Object3D[] = [];
        if (exact) marks = exactHighlights(exact, picked, body);
        else if (selected) marks = [selectionOutline(surface, isMesh, selected === "primary")];
        else if (edges && !pending) marks = [edgeOutline(surface)];
        if (marks.length) own.add(...marks);
        if (selected && hasTwin()) twin.add(twinOutline(twin.geometry, isMesh));
      });
    },

    meshes: () => (hasTwin() ? [own, twin] : [own]),

    release() {
      for (const mesh of [own, twin]) {
        clearHighlights(mesh);
        mesh.removeFromParent();
      }
      for (const cell of [surfaces, paintings, twinSurfaces, analyses]) cell.release();
    },
  };
}

export type Placement = Pick<Body, "pos" | "rot" | "size">;

/** Where the mirror image stands. */
export const mirrored = ({ pos: [x, y, z], rot: [a, b, c], size }: Placement): Placement => ({
  pos: [-x, y, z],
  rot: [a, -b, -c],
  size,
});

/** Puts a mesh where the record says; an exact one has its size already. */
export function place(mesh: Object3D, { pos, rot, size }: Placement, exact: boolean): void {
  mesh.position.set(...pos);
  mesh.rotation.set(...mapped(rot, MathUtils.degToRad));
  if (exact) mesh.scale.setScalar(1);
  else mesh.scale.set(...size);
  mesh.updateMatrixWorld();
}

/** Shows a body, with its mirror image, elsewhere than its record says. Nothing is built, so a hand can drag it. */
export function pose(meshes: readonly BodyMesh[], id: string, changes: Partial<Placement> = {}): void {
  for (const mesh of meshes) {
    const { body, mirroredTwin, result } = mesh.userData;
    if (body.id !== id) continue;
    const { pos, rot, size } = { ...body, ...changes };
    const placement = { pos, rot, size };
    place(mesh, mirroredTwin ? mirrored(placement) : placement, !!result);
    if (!result) continue;
    mesh.scale.set(size[0] / body.size[0], size[1] / body.size[1], size[2] / body.size[2]);
    mesh.updateMatrixWorld();
  }
}
