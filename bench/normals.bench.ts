import { TorusKnotGeometry } from "three";
import { bench } from "vitest";
import { creasedNormals } from "../src/core/geometry/normals.ts";

const curved = new TorusKnotGeometry(0.3, 0.1, 1000, 100).toNonIndexed().getAttribute("position").array;

/** A cone of many sides: thousands of triangles meet at its tip, each facing another way. */
const fan = new Float32Array(20_000 * 9);
for (let i = 0; i < 20_000; i++) {
  const at = (corner: number) => (corner * Math.PI) / 10_000;
  fan.set([0, 0.5, 0, Math.sin(at(i)), 0, Math.cos(at(i)), Math.sin(at(i + 1)), 0, Math.cos(at(i + 1))], i * 9);
}

bench("creased normals of 200,000 triangles", () => void creasedNormals(curved));
bench("creased normals of 20,000 triangles around one point", () => void creasedNormals(fan));
