/*
 * Checks which edges of a cube a tap picks, without a browser page or a renderer. Each case
 * projects a point of the scene to the screen, taps there or a little beside it, and compares the
 * midpoints of the edges found.
 */
import { PerspectiveCamera } from "three";
import { expect, test } from "vitest";
import type { Vec3 } from "../../core/model/types.ts";
import { centimetre, createSampleScene, exactCube } from "../scene/sample-scene.ts";
import { edgesAt } from "./edge-picking.ts";

/**
 * Square like the camera's aspect of 1, with its centre at (300, 250).
 */
const canvas = {
  getBoundingClientRect: () => ({ left: 100, top: 50, width: 400, height: 400 }),
} as HTMLElement;

/** The edges picked on a cube that is seen from a little above its right front edge. */
function picked(point: Vec3, { off = 0, pointerType = "mouse", hidden = false } = {}): string[] {
  const { meshes, exact, show } = createSampleScene();
  const result = exactCube();
  exact.set("cube", result);
  show(centimetre("cube"), ...(hidden ? [centimetre("wall", { size: [50, 50, 1], pos: [0, 5, 10] })] : []));
  const camera = new PerspectiveCamera(40, 1, 0.1, 1000);
  camera.position.set(10, 18, 20);
  camera.lookAt(0, 5, 0);
  // No renderer does this here, and project needs the camera's current matrices.
  camera.updateMatrixWorld();
  const mesh = meshes.of("cube")!;
  const { x, y } = mesh.position
    .clone()
    .set(...point)
    .project(camera);
  // Projected values run from -1 to 1, so x = 0.25 gives 350; y is flipped for the page.
  const tap = { clientX: 300 + 200 * x + off, clientY: 250 - 200 * y, pointerType };
  return edgesAt(tap, { canvas, camera, result, mesh }, meshes.all()).map(({ mid }) => mid.join());
}

test("a tap picks the edge that is near enough for a finger or a mouse", () => {
  expect(picked([5, 5, 5])).toEqual(["5,0,5"]);
  // 13 pixels is beyond the mouse's reach but within a finger's.
  expect(picked([5, 5, 5], { off: 13 })).toEqual([]);
  expect(picked([5, 5, 5], { off: 13, pointerType: "touch" })).toEqual(["5,0,5"]);
});

test("at a corner all visible edges are offered, hidden ones never", () => {
  // Sorted, since the order does not matter here.
  expect(picked([5, 10, 5]).sort()).toEqual(["0,5,5", "5,0,5", "5,5,0"]);
  expect(picked([-5, 2, -5]), "behind the cube").toEqual([]);
  expect(picked([5, 5, 5], { hidden: true }), "behind another part").toEqual([]);
});
