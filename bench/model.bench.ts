/*
 * Times the checks and copies that a project's data goes through: validating parts, cloning them,
 * decoding mesh texts and naming CAD recipes. The samples are large and made beforehand, some with
 * a first check, so that the benchmarks time the repeated work alone.
 */
import { bench, describe } from "vitest";
import { sampleBody } from "../src/core/model/body-samples.ts";
import { CAD_ENGINE, recipeKey } from "../src/core/model/cad-schema.ts";
import { cloneDocument } from "../src/core/model/clone-document.ts";
import { decodePositions, encodePositions } from "../src/core/model/mesh-data.ts";
import { valid } from "../src/core/model/parts.ts";
import type { EncodedMesh, Vec2 } from "../src/core/model/types.ts";

/** Each has a text of its own, so that the memory of decoded meshes cannot help. */
function randomMesh(triangles: number): EncodedMesh {
  const values = Float32Array.from({ length: triangles * 9 }, () => Math.random() - 0.5);
  // Random values hardly ever reach the limits, so two opposite corners are set to span the unit
  // cube exactly.
  values.set([-0.5, -0.5, -0.5, 0.5, 0.5, 0.5]);
  return { encoding: "float32-le", triangles, positions: encodePositions(values) };
}

describe("a project of 300,000 mesh triangles", () => {
  const bodies = [200_000, 100_000].map((triangles) =>
    sampleBody({ id: `${triangles}`, type: "mesh", mesh: randomMesh(triangles) }),
  );
  // The first check is done here, because the benchmark is about checking parts that were seen
  // before.
  valid(bodies);
  bench("check it again (under 2 ms)", () => {
    valid(bodies);
  });
  bench("copy its parts (under 5 ms)", () => {
    cloneDocument(bodies);
  });
});

describe("a mesh of 200,000 triangles", () => {
  // Taken in turn, so a mesh comes back only after the five others; a memory for fewer than six
  // can't answer for it.
  const meshes = Array.from({ length: 6 }, () => randomMesh(200_000));
  let next = 0;
  bench("decode it (under 40 ms)", () => {
    decodePositions(meshes[next++ % meshes.length]);
  });
});

describe("200 engraved name plates", () => {
  // Neighbouring points lie one radian apart on the unit circle, and no two coincide.
  const loop: Vec2[] = Array.from({ length: 1500 }, (_, index) => [Math.cos(index), Math.sin(index)]);
  const source = { kind: "primitive", type: "box", size: [40, 5, 20] } as const;
  const face = { center: [0, 2.5, 0], normal: [0, 1, 0] } as const;
  const size = { width: 30, depth: 10, height: 1, u: 0, v: 0 };
  const root = {
    kind: "feature",
    source,
    mode: "cut",
    face,
    ...size,
    profile: "text",
    text: "Jana",
    loops: [loop],
  } as const;
  // Each plate has a root object of its own, though the loops, face and source inside are shared.
  const plates = Array.from({ length: 200 }, (_, index) =>
    sampleBody({ id: `${index}`, type: "cad", cad: { version: 1, engine: CAD_ENGINE, root: { ...root } } }),
  );
  // Stops before timing, since a check that ends early at a wrong plate would look fast.
  if (!valid(plates)) throw new Error("The plates are wrong");
  bench("check them", () => {
    valid(plates);
  });
  bench("name their recipes", () => {
    for (const plate of plates) recipeKey(plate);
  });
});
