/** The package brings its types as source code, which our stricter compiler refuses. */
import type Delaunator from "delaunator";

/** Turns sides of the triangles round until these edges between the points are among them. */
export default class Constrainautor {
  constructor(triangulation: Delaunator<unknown>, edges: readonly (readonly [number, number])[]);
}
