import { bench } from "vitest";
import { decodePositions, encodePositions } from "../src/core/model/mesh-data.ts";
import type { EncodedMesh } from "../src/core/model/types.ts";

/** A mesh of its own text each time, so that the memory of decoded meshes cannot help. */
function randomMesh(triangles: number): EncodedMesh {
  const values = Float32Array.from({ length: triangles * 9 }, () => Math.random() - 0.5);
  values.set([-0.5, -0.5, -0.5, 0.5, 0.5, 0.5]);
  return { encoding: "float32-le", triangles, positions: encodePositions(values) };
}

const many = Array.from({ length: 6 }, () => randomMesh(200_000));
let next = 0;
bench("decode a mesh of 200,000 triangles", () => {
  decodePositions(many[next++ % many.length]);
});
