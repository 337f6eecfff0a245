/*
 * Draws the result of an edge operation in a group of its own while the real parts are hidden, and
 * turns the camera to the picked edges. A new result passes through `show`, which clears the old
 * drawing, builds the new one and then calls `focus`. The result on display and the camera view to
 * go back to are kept between calls.
 */
import {
  Box3,
  BufferAttribute,
  BufferGeometry,
  Group,
  LineBasicMaterial,
  LineSegments,
  Mesh,
  MeshStandardMaterial,
  type Scene,
  Sphere,
  Vector3,
} from "three";
import type { Body, CadResult } from "../../core/model/types.ts";
import type { ExactGeometry } from "../tools-interface.ts";
import type { Cameras, SavedView } from "./cameras.ts";
import type { BodyMesh } from "./displayed-part.ts";
import { exactSurface } from "./exact-surface.ts";

export interface EditPreview {
  isShown(): boolean;
  /**
   * Shows the result of an edge operation before it is applied, in place of the parts. `restore` gives the camera back
   * as it was before the first preview.
   */
  show(result: CadResult | undefined, how?: { restore: boolean }): void;
  /** Looks at the picked edges of the selected part. */
  focus(): void;
}

interface PreviewHost {
  readonly scene: Scene;
  readonly parts: Group;
  readonly cameras: Cameras;
  current(): Body | undefined;
  meshOf(id: string): BodyMesh | undefined;
  exact(): ExactGeometry;
  /** Brings the camera in line with the size of the view. */
  resize(): void;
  redraw(): void;
}

export function createEditPreview(host: PreviewHost): EditPreview {
  const { cameras, parts } = host;
  const group = new Group();
  host.scene.add(group);
  let shown: CadResult | undefined;
  let saved: SavedView | undefined;

  function focus(): void {
    const body = host.current();
    const mesh = body && host.meshOf(body.id);
    const picked = host.exact().edgeIndices();
    const result = body && host.exact().dataFor(body);
    const edges = result?.edges.filter(({ index }) => picked.has(index));
    if (!mesh || !edges?.length) return;
    host.resize();
    // The edges are turned into world points with this matrix, so it has to be current first.
    mesh.updateMatrixWorld();
    // The middle point takes in the bulge of a curved edge: an arc from (0, 0) to (10, 0) by way
    // of (5, 5) would otherwise give a box without height.
    const points = edges.flatMap(({ start, mid, end }) => [start, mid, end]);
    const box = new Box3().setFromPoints(points.map((point) => new Vector3(...point).applyMatrix4(mesh.matrixWorld)));
    const { center, radius } = box.getBoundingSphere(new Sphere());
    const outward = center.clone().sub(new Box3().setFromObject(mesh, true).getCenter(new Vector3()));
    // The last value grows with the distance from the part's centre but stays at 12 up to 10: 5
    // gives 12, 20 gives 24.
    cameras.closeUp(center, radius, outward, Math.max(12, outward.length() * 1.2));
  }

  return {
    isShown: () => shown !== undefined,
    focus,
    show(result, { restore } = { restore: false }) {
      // This comes before the comparison below, so the camera is given back even when the result
      // stays the same.
      if (restore && saved) {
        host.resize();
        cameras.restore(saved);
      }
      if (restore) saved = undefined;
      if (result === shown) {
        if (result) focus();
        return;
      }
      shown = result;
      cameras.controls.rotateSpeed = result ? 0.6 : 1;
      // Taking a mesh out of the group does not free its buffers on the graphics card; they have
      // to be disposed of first.
      for (const drawn of group.children as Mesh<BufferGeometry, MeshStandardMaterial>[]) {
        drawn.geometry.dispose();
        drawn.material.dispose();
      }
      group.clear();
      parts.visible = !result;
      if (result) {
        // A second preview in a row keeps the view from before the first one, not the close-up
        // that the first one made.
        saved ??= cameras.save();
        group.position.set(...result.origin);
        group.add(new Mesh(exactSurface(result), new MeshStandardMaterial({ color: "#78aaff", roughness: 0.4 })));
        const lines = new BufferGeometry().setAttribute("position", new BufferAttribute(result.edgeMesh.lines, 3));
        group.add(new LineSegments(lines, new LineBasicMaterial({ color: "#174da1" })));
        focus();
      }
      host.redraw();
    },
  };
}
