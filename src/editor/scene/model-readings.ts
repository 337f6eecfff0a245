import { type Box3, type Camera, Vector3 } from "three";
import { type Ground, groundOf, groundsUnder } from "../../core/geometry/ground.ts";
import { surfaceWithUndersides } from "../../core/geometry/undersides.ts";
import { mapped } from "../../core/model/axes.ts";
import { rounded } from "../../core/model/numbers.ts";
import { valid } from "../../core/model/parts.ts";
import type { Bodies } from "../../core/model/types.ts";
import type { InspectReport, ModelReadings, OverhangStats, Scope } from "../editor-interface.ts";
import type { BodyStore } from "../state/body-store.ts";
import { around, looseBox, overlap, preciseBox } from "./bounds.ts";
import type { Size } from "./cameras.ts";
import type { BodyMesh } from "./displayed-part.ts";
import { type Kept, kept } from "./kept.ts";
import { hitsOf, rayThrough } from "./rays.ts";
import { triangleCount, worldCorners } from "./world-triangles.ts";

const BELOW_BED = -0.01;
const MAX_OVERLAP = 0.1;
// biome-ignore lint/suspicious/noApproximativeNumericConstant: rounded, so that a face of exactly 45° counts.
const OVERHANGING = -0.7071;
/** What faces down this close above the lowest point rests on the bed. */
const ON_BED = 0.3;

interface ReadingsSource {
  readonly store: BodyStore;
  readonly canvas: HTMLElement;
  /** Of the canvas, without asking the page: hundreds of points are projected in every frame, and each would lay it out. */
  size(): Size;
  meshes(): readonly BodyMesh[];
  camera(): Camera;
  isBusy(): boolean;
  /** The 3D view is on screen, and shows the model rather than a preview. */
  is3DShown(): boolean;
  isModelShown(): boolean;
}

/** What leaves the editor: the displayed meshes, twins included, of the bodies that are neither reference nor hidden. */
export function outputMeshes(meshes: readonly BodyMesh[], scope: Scope = ""): BodyMesh[] {
  return meshes.filter(({ userData: { id, body } }) => !body.reference && !body.hidden && (!scope || id === scope));
}

export function createModelReadings(source: ReadingsSource): ModelReadings & { inspect(scope?: Scope): InspectReport } {
  const output = (scope?: Scope) => outputMeshes(source.meshes(), scope);
  return {
    inspect(scope) {
      const meshes = output(scope);
      const report = inspect(meshes, source);
      const hidden = scope ? 0 : leftOut(source.store.bodies(), meshes);
      const warning = `Skryté díly se netisknou ani neukládají: ${hidden}.`;
      return hidden ? { ...report, warnings: [...report.warnings, warning] } : report;
    },
    overhangStats: (scope) => overhangStats(output(scope)),
    pickPoint(clientX, clientY) {
      if (!source.isModelShown()) return undefined;
      const ray = rayThrough(source.canvas, { clientX, clientY }, source.camera());
      const [hit] = hitsOf(ray, source.meshes());
      return hit && mapped(hit.point.toArray(), (value) => rounded(value, 2));
    },
    toScreen(point) {
      const { x, y, z } = new Vector3(...point).project(source.camera());
      const { width, height } = source.size();
      return {
        x: ((x + 1) / 2) * width,
        y: ((1 - y) / 2) * height,
        visible: z > -1 && z < 1 && source.is3DShown(),
      };
    },
  };
}

/** How many parts only seem to belong to what is printed, because they aren't shown. */
const leftOut = (bodies: Bodies, meshes: readonly BodyMesh[]): number =>
  bodies.filter(({ id, reference }) => !reference && !meshes.some(({ userData }) => userData.id === id)).length;

function inspect(meshes: readonly BodyMesh[], { store, isBusy }: ReadingsSource): InspectReport {
  const box = around(meshes.map((mesh) => (mesh.userData.pending ? looseBox(mesh) : preciseBox(mesh))));
  const size = box.getSize(new Vector3());
  const errors: string[] = [];
  if (!meshes.length) errors.push("Model zatím neobsahuje žádné těleso.");
  if (isBusy() || meshes.some(({ userData }) => userData.pending)) {
    errors.push("Počkej na dokončení výpočtu přesné geometrie.");
  }
  if (!valid(store.bodies())) errors.push("Model obsahuje neplatné rozměry.");
  const warnings: string[] = [];
  if (store.bodies().some(({ type }) => type === "mesh")) {
    warnings.push("Importované STL je trojúhelníková síť; před tiskem ověř její uzavřenost ve sliceru.");
  }
  if (box.min.y < BELOW_BED) warnings.push("Část modelu leží pod pracovní rovinou.");
  if (anyOverlap(meshes.map(looseBox))) {
    warnings.push(
      "Obálky některých těles se překrývají. Zkontroluj spojení ve sliceru; tělesa se automaticky nesjednocují.",
    );
  }
  const triangles = meshes.reduce((sum, mesh) => sum + triangleCount(mesh), 0);
  return { count: meshes.length, errors, warnings, dimensions: [size.x, size.y, size.z], triangles };
}

const anyOverlap = (boxes: readonly Box3[]) =>
  boxes.some((box, i) => boxes.slice(0, i).some((other) => overlap(box, other, MAX_OVERLAP)));

/** What the parts carry of themselves takes longest to tell, and is asked for again whenever the print dialog looks. */
const ownShares = new WeakMap<BodyMesh, Kept<Map<number, number>>>();

function placedGround(mesh: BodyMesh): Ground {
  const shares = ownShares.get(mesh) ?? kept();
  ownShares.set(mesh, shares);
  return groundOf(
    worldCorners(mesh),
    shares([mesh.geometry, ...mesh.matrixWorld.elements], () => new Map()),
  );
}

function overhangStats(meshes: readonly BodyMesh[]): OverhangStats {
  const grounds = meshes.map(placedGround);
  const bed = Math.min(...grounds.map(({ extent }) => extent[1][0]));
  let total = 0;
  let over = 0;
  for (const ground of grounds) {
    const { area, undersides } = surfaceWithUndersides(ground.corners);
    const under = groundsUnder(ground, grounds);
    total += area;
    for (const { at, area, slope, highest } of undersides) {
      // A face that only touches the bed with a corner hangs all the same.
      const isHanging = slope < OVERHANGING && highest > bed + ON_BED;
      if (isHanging) over += area * (1 - ground.carriedShare(at, under));
    }
  }
  return { total, over, ratio: total && over / total };
}
