import { Box3, Vector3 } from "three";
import { beforeEach, expect, test } from "vitest";
import { type Cameras, createCameras } from "./cameras.ts";

let cameras: Cameras;
const place = () =>
  cameras
    .active()
    .position.toArray()
    .map((value) => Math.round(value * 100) / 100);

beforeEach(() => {
  cameras = createCameras(null, () => {});
  cameras.resize({ width: 800, height: 600 }, true);
});

test("an empty model is seen from the usual place, one part from nearby", () => {
  cameras.frame(undefined);
  expect(place()).toEqual([130, 115, 155]);
  cameras.focus(new Box3(new Vector3(-5, 0, -5), new Vector3(5, 10, 5)));
  expect(cameras.distance()).toBeCloseTo(50);
  expect(cameras.controls.target.toArray()).toEqual([0, 5, 0]);
});

test.each([false, true])("a box is in the picture as a whole, in part or not at all (orthographic: %s)", (ortho) => {
  cameras.setOrtho(ortho);
  const cube = (x: number) => new Box3(new Vector3(x - 20, 0, -20), new Vector3(x + 20, 40, 20));
  cameras.frame(cube(0));
  expect([0, 60, 900].map((x) => cameras.seenOf(cube(x)))).toEqual([1, 0.5, 0]);
});

test("a lower window shows the model in the same size", () => {
  cameras.frame(undefined);
  const away = cameras.distance();
  cameras.resize({ width: 800, height: 300 }, true);
  expect(cameras.distance()).toBeCloseTo(away / 2);
  cameras.resize({ width: 400, height: 600 }, true);
  expect(cameras.distance(), "the sheet of a phone closes as its window becomes a PC's").toBeCloseTo(away);
  cameras.resize({ width: 800, height: 300 }, true);
  expect(cameras.distance()).toBeCloseTo(away);
});

test.each([false, true])("a whole model stays whole in a lower window, and comes back with its height", (ortho) => {
  const model = new Box3(new Vector3(-20, 0, -20), new Vector3(20, 90, 20));
  cameras.setOrtho(ortho);
  cameras.frame(model);
  const away = cameras.distance();
  const highest = () => {
    const top = new Vector3(20, 90, 20).project(cameras.active());
    return Math.max(top.y, new Vector3(-20, 90, -20).project(cameras.active()).y);
  };
  for (const height of [400, 250]) {
    cameras.resize({ width: 800, height }, true, model);
    for (let frame = 0; frame < 9; frame++) cameras.glide();
  }
  expect(highest()).toBeLessThan(1);
  expect(highest()).toBeGreaterThan(0.85);
  cameras.resize({ width: 800, height: 600 }, true, model);
  expect(cameras.distance()).toBeCloseTo(away);
});

test("a view that is asked for while the camera still glides is the one that is shown", () => {
  const { controls } = cameras;
  controls.rotateLeft(1);
  cameras.lookFrom([0, 0, 1]);
  for (let frame = 0; frame < 50; frame++) controls.update();
  expect(place()[0]).toBe(0);
});

test("what is zoomed in stays so when the distortion comes back", () => {
  const away = cameras.distance();
  cameras.setOrtho(true);
  cameras.active().zoom = 4;
  cameras.setOrtho(false);
  expect(cameras.distance()).toBeCloseTo(away / 4);
});

test("a passing view gives the camera back, at the size that the window has then", () => {
  const saved = cameras.save();
  const before = cameras.distance();
  cameras.closeUp(new Vector3(9, 9, 9), 2, new Vector3(0, 0, 1), 12);
  expect(cameras.distance()).toBeCloseTo(12);
  cameras.resize({ width: 800, height: 300 }, false);
  cameras.restore(saved);
  expect(cameras.distance()).toBeCloseTo(before / 2);
  expect(cameras.controls.target.toArray()).toEqual([0, 15, 0]);
});
