/** The polygon mesh and all that can be done to it, through one door. Plain lists of numbers, so that workers use it too. */
export { bevelEdges } from "./bevel-edges.ts";
export { extrudeFaces, insetFaces, transformVerts, turnMirrored } from "./face-ops.ts";
export { fromTriangles } from "./from-triangles.ts";
export { loopCut } from "./loop-cut.ts";
export {
  compact,
  deleteFaces,
  type Edge,
  type EdgeKey,
  edgeKey,
  edgeMap,
  endsOfKey,
  type Face,
  faceCenter,
  faceNormal,
  isClosed,
  MAX_FACES,
  mirrorPartners,
  PolyMesh,
  rimOf,
  type SelectionMode,
  selectionVerts,
  sides,
  wireOf,
} from "./poly-mesh.ts";
export { subdivide } from "./subdivide.ts";
export { type Triangles, triangulate, volume } from "./triangulate.ts";
