/*
 * Answers questions about the displayed model: what would be printed and what may go wrong with
 * it, which point lies under the pointer, and where a point appears on the canvas. The source is
 * asked anew at each call, so nothing is cached here. Reports start from the printed meshes, while
 * some checks look at the whole store, and parts that are left out are added as a warning at the
 * end.
 */
import { type Box3, type Camera, Vector3 } from "three";
import { mapped } from "../../core/model/axes.ts";
import { isPrinted } from "../../core/model/for-others.ts";
import { rounded } from "../../core/model/numbers.ts";
import { valid } from "../../core/model/parts.ts";
import type { Bodies } from "../../core/model/types.ts";
import type { InspectReport, ModelReadings, Scope } from "../editor-interface.ts";
import type { BodyStore } from "../state/body-store.ts";
import { around, looseBox, overlap, preciseBox } from "./bounds.ts";
import type { Size } from "./cameras.ts";
import type { BodyMesh } from "./displayed-part.ts";
import { hitsOf, rayThrough } from "./rays.ts";
import { triangleCount } from "./world-triangles.ts";

/**
 * Parts may reach this far below the bed before a warning is given; -0.005 passes, -1 does not.
 */
const BELOW_BED = -0.01;
const MAX_OVERLAP = 0.1;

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
  // An empty or absent scope lets all printed meshes through. A twin carries the id of its body,
  // so a scope keeps both.
  return meshes.filter(({ userData: { id, body } }) => isPrinted(body) && (!scope || id === scope));
}

export function createModelReadings(source: ReadingsSource): ModelReadings & { inspect(scope?: Scope): InspectReport } {
  const output = (scope?: Scope) => outputMeshes(source.meshes(), scope);
  return {
    inspect(scope) {
      const meshes = output(scope);
      const report = inspect(meshes, source);
      // Asking for one part leaves the others out on purpose, so hidden parts are counted only for
      // the whole model.
      const hidden = scope ? 0 : leftOut(source.store.bodies(), meshes);
      const warning = `Skryté díly se netisknou ani neukládají: ${hidden}.`;
      return hidden ? { ...report, warnings: [...report.warnings, warning] } : report;
    },
    pickPoint(clientX, clientY) {
      // While a preview is shown, a hit on the model's meshes would not match the picture.
      if (!source.isModelShown()) return undefined;
      const ray = rayThrough(source.canvas, { clientX, clientY }, source.camera());
      const [hit] = hitsOf(ray, source.meshes());
      return hit && mapped(hit.point.toArray(), (value) => rounded(value, 2));
    },
    toScreen(point) {
      const { x, y, z } = new Vector3(...point).project(source.camera());
      const { width, height } = source.size();
      // Projection gives -1 to 1 with y upwards, while the page counts y downwards. On a canvas of
      // 300 by 150, x 0.5 and y 0.5 become 225 and 37.5. Only depth decides visibility here: a
      // point beside the picture gets coordinates outside the canvas.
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
  // A pending part has no final surface to measure yet, so its loose box stands in. With no meshes
  // the size is zero.
  const box = around(meshes.map((mesh) => (mesh.userData.pending ? looseBox(mesh) : preciseBox(mesh))));
  const size = box.getSize(new Vector3());
  const errors: string[] = [];
  if (!meshes.length) errors.push("Model zatím neobsahuje žádné těleso.");
  if (isBusy() || meshes.some(({ userData }) => userData.pending)) {
    errors.push("Počkej na dokončení výpočtu přesné geometrie.");
  }
  // Looks at all bodies in the store, whatever the scope.
  if (!valid(store.bodies())) errors.push("Model obsahuje neplatné rozměry.");
  const warnings: string[] = [];
  if (store.bodies().some(({ type }) => type === "mesh")) {
    warnings.push("Importované STL je trojúhelníková síť; před tiskem ověř její uzavřenost ve sliceru.");
  }
  if (box.min.y < BELOW_BED) warnings.push("Část modelu leží pod pracovní rovinou.");
  // Boxes are compared, not surfaces, so parts that merely interlock can also raise this warning.
  if (anyOverlap(meshes.map(looseBox))) {
    warnings.push(
      "Obálky některých těles se překrývají. Zkontroluj spojení ve sliceru; tělesa se automaticky nesjednocují.",
    );
  }
  const triangles = meshes.reduce((sum, mesh) => sum + triangleCount(mesh), 0);
  return { count: meshes.length, errors, warnings, dimensions: [size.x, size.y, size.z], triangles };
}

/**
 * Compares each box only with those before it, so no pair is tested twice and no box meets itself.
 */
const anyOverlap = (boxes: readonly Box3[]) =>
  boxes.some((box, i) => boxes.slice(0, i).some((other) => overlap(box, other, MAX_OVERLAP)));
