import { BoxGeometry, Group } from "three";
import { mean } from "../../core/geometry/vectors.ts";
import { type Axis, perAxis, withAxis } from "../../core/model/axes.ts";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { Body, CadEdge, CadResult } from "../../core/model/types.ts";
import { changed, withBody } from "../state/body-edits.ts";
import { createBodyStore } from "../state/body-store.ts";
import { DEFAULT_VIEW } from "../state/view-options.ts";
import { createBodyMeshes } from "./body-meshes.ts";

/** For tests: the displayed bodies without a renderer. Exact results are what the test puts into `exact`, by body id. */
export function createSampleScene({ overhang = false } = {}) {
  const store = createBodyStore();
  const exact = new Map<string, CadResult>();
  const meshes = createBodyMeshes({
    group: new Group(),
    store,
    exact: () => ({ dataFor: ({ id }) => exact.get(id), faceIndex: () => undefined, edgeIndices: () => new Set() }),
    view: () => DEFAULT_VIEW,
    isOverhangView: () => overhang,
    viewDistance: () => 200,
  });
  return {
    store,
    meshes,
    exact,
    show(...bodies: Body[]) {
      store.load(bodies);
      meshes.update();
    },
    change(id: string, changes: Partial<Body>) {
      store.edit((bodies) => withBody(bodies, changed(store.find(id) as Body, changes)));
      meshes.update();
    },
  };
}

/** A box of 1 cm on the bed, but for what the test is about. */
export const centimetre = (id: string, changes: Partial<Body> = {}): Body =>
  sampleBody({ id, size: [10, 10, 10], pos: [0, 5, 0], ...changes });

/** The exact result of a centimetre: twelve edges, first four along each axis, and six faces. */
export function exactCube(): CadResult {
  const cube = new BoxGeometry(10, 10, 10);
  const ends = [0, 1, 2].flatMap((axis) =>
    [0, 1, 2, 3].map((corner) => {
      // The other two axes tell the corners apart.
      const side = (other: Axis) => (corner & (other === (axis ? 0 : 1) ? 1 : 2) ? 5 : -5);
      const start = perAxis((other) => (other === axis ? -5 : side(other)));
      return { start, end: withAxis(start, axis, 5) };
    }),
  );
  const edge = ({ start, end }: (typeof ends)[number], index: number): CadEdge => ({
    index,
    id: 100 + index,
    type: "LINE",
    start,
    end,
    mid: mean([start, end]),
    length: 10,
  });
  return {
    root: { kind: "primitive", type: "box", size: [10, 10, 10] },
    origin: [0, 0, 0],
    size: [10, 10, 10],
    volume: 1000,
    solidCount: 1,
    mesh: {
      vertices: cube.getAttribute("position").array as Float32Array,
      normals: cube.getAttribute("normal").array as Float32Array,
      triangles: Uint32Array.from(cube.index?.array ?? []),
      faceGroups: [0, 1, 2, 3, 4, 5].map((face) => ({ start: face * 6, count: 6, faceId: 200 + face })),
    },
    edgeMesh: {
      lines: Float32Array.from(ends.flatMap(({ start, end }) => [...start, ...end])),
      edgeGroups: ends.map((_, index) => ({ start: index * 2, count: 2, edgeId: 100 + index })),
    },
    faces: [],
    edges: ends.map(edge),
  };
}
