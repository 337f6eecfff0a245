/** What a person waits for in the shape tools: the hole dialog, a step of the mesh editor, hollowing and the last check. */
import { bench, describe } from "vitest";
import { enclosureOf } from "../src/core/geometry/enclosure.ts";
import { fromTriangles, transformVerts, triangulate, wireOf } from "../src/core/geometry/mesh-ops.ts";
import { displayed, looseTriangles, sphere } from "../src/core/geometry/mesh-samples.ts";
import { sampleBody } from "../src/core/model/body-samples.ts";
import { footprintStrips } from "../src/editor/services/footprint.ts";
import { buildShellMeshBody } from "../src/mesh/build/shell-body.ts";

describe("a mesh of 199,000 triangles", () => {
  // Shared by both benchmarks, so making the sphere is not timed.
  const positions = looseTriangles(sphere(400, 249, 40));
  bench("its footprint, when the hole dialog opens", () => void footprintStrips({ positions, index: undefined }));
  bench("whether it is closed, when a tool is done", () => void enclosureOf(positions));
});

describe("the mesh editor with 21,000 faces", () => {
  const corners = looseTriangles(sphere(210, 100, 40));
  const mesh = fromTriangles(corners, 0.004);
  // Starts from the loose corners each time, so the mesh that the next benchmark moves has no part
  // in it.
  bench("opening", () => {
    const opened = fromTriangles(corners, 0.004);
    triangulate(opened);
    wireOf(opened);
  });
  bench("a step button with everything selected", () => {
    // Passes all vertices as the selection. The mesh is kept between runs and moves by 1 along x
    // each time, which leaves its shape and number of faces alone.
    transformVerts(mesh, mesh.verts.keys(), ([x, y, z]) => [x + 1, y, z], true);
    // Triangles and wires are derived again after the move, as they are at opening, so a step
    // costs more than moving the vertices.
    triangulate(mesh);
    wireOf(mesh);
  });
});

describe("hollowing", () => {
  // The body gives the real size of 60, while the ball is made with 0.5 as its radius.
  const body = sampleBody({ size: [60, 60, 60] });
  const ball = displayed(sphere(100, 100, 0.5));
  bench("a ball of 20,000 triangles", () => void buildShellMeshBody(body, ball, { wall: 2, openTop: false }));
});
