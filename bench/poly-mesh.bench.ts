import { bench } from "vitest";
import { fromTriangles, subdivide, triangulate } from "../src/core/geometry/mesh-ops.ts";
import { looseTriangles, sphere } from "../src/core/geometry/mesh-samples.ts";

const sphere200k = looseTriangles(sphere(400, 251));
const sphere6k = sphere(100, 60);

bench("weld 200,000 triangles into a mesh", () => {
  fromTriangles(sphere200k);
});

bench("subdivide to 24,000 faces and cut them into triangles", () => {
  triangulate(subdivide(sphere6k.clone()));
});
