import type { Group } from "three";
import type { ViewOptions } from "../editor-interface.ts";
import type { BodyStore } from "../state/body-store.ts";
import type { ExactGeometry } from "../tools-interface.ts";
import { type BodyMesh, createDisplayedPart, type DisplayedPart, type Selected } from "./displayed-part.ts";
import { type OverhangSummary, summarise } from "./overhang-view.ts";
import { createPartMaterials } from "./part-materials.ts";

interface MeshSource {
  /** Holds the meshes and nothing else. */
  readonly group: Group;
  readonly store: BodyStore;
  exact(): Pick<ExactGeometry, "dataFor" | "faceIndex" | "edgeIndices">;
  view(): ViewOptions;
  isOverhangView(): boolean;
  /** How far the camera is from what it looks at: marks on thin edges grow with it. */
  viewDistance(): number;
}

interface BodyMeshes {
  /** Brings the scene in line with the body list and the selection; what did not change stays as it is. */
  update(): void;
  /** Every body's own mesh in the order of the list, each followed by its twin. */
  all(): readonly BodyMesh[];
  /** The body's own mesh, never its twin. */
  of(id: string): BodyMesh | undefined;
  /** Figures of the overhang view while it is on. */
  overhangs(): OverhangSummary | undefined;
}

export function createBodyMeshes(source: MeshSource): BodyMeshes {
  const { group, store } = source;
  const parts = new Map<string, DisplayedPart>();
  const materials = createPartMaterials();
  let meshes: readonly BodyMesh[] = [];
  let overhangs: OverhangSummary | undefined;

  /** Builds what is new, and drops what is no longer shown. */
  function shapeParts(): DisplayedPart[] {
    const bodies = store.shownBodies();
    const there = new Set(bodies.map((body) => body.id));
    for (const [id, part] of parts) {
      if (there.has(id)) continue;
      part.release();
      parts.delete(id);
    }
    return bodies.map((body) => {
      const part = parts.get(body.id) ?? createDisplayedPart(body);
      parts.set(body.id, part);
      part.shape(body, source.exact().dataFor(body));
      return part;
    });
  }

  function dress(shown: readonly DisplayedPart[]): void {
    const view = source.view();
    const isJudged = source.isOverhangView();
    const grounds = isJudged ? shown.flatMap((part) => part.grounds()) : [];
    const floor = isJudged ? Math.min(...grounds.map(({ extent }) => extent[1][0])) : undefined;
    const stats = shown.flatMap((part) => part.dress({ view, materials, floor, grounds }) ?? []);
    overhangs = isJudged ? summarise(stats) : undefined;
    materials.sweep();
  }

  function highlight(): void {
    const { shading, edges } = source.view();
    const exact = source.exact();
    const rod = Number(Math.max(0.18, 0.0015 * source.viewDistance()).toPrecision(2));
    const picked = { face: exact.faceIndex(), edges: exact.edgeIndices(), rod };
    const active = new Set(store.selectedBodies().map((body) => body.id));
    const primary = store.current()?.id;
    for (const [id, part] of parts) {
      const selected: Selected = active.has(id) ? (id === primary ? "primary" : "also") : undefined;
      part.highlight(selected, edges && shading !== "wire", picked);
    }
  }

  return {
    update() {
      const shown = shapeParts();
      dress(shown);
      highlight();
      meshes = shown.flatMap((part) => part.meshes());
      const there = new Set<unknown>(meshes);
      for (const old of group.children.filter((mesh) => !there.has(mesh))) group.remove(old);
      for (const mesh of meshes) if (mesh.parent !== group) group.add(mesh);
    },
    all: () => meshes,
    of: (id) => meshes.find(({ userData }) => userData.id === id && !userData.mirroredTwin),
    overhangs: () => overhangs,
  };
}
