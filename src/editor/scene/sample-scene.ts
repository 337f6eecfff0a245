import { Group } from "three";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { Body, CadResult } from "../../core/model/types.ts";
import { changed, withBody } from "../state/body-edits.ts";
import { createBodyStore } from "../state/body-store.ts";
import { DEFAULT_VIEW } from "../state/view-options.ts";
import { withoutExactGeometry } from "../state/without-exact-geometry.ts";
import { createBodyMeshes } from "./body-meshes.ts";

/** For tests: the displayed bodies without a renderer. Exact results are what the test puts into `exact`, by body id. */
export function createSampleScene({ overhang = false } = {}) {
  const store = createBodyStore();
  const exact = new Map<string, CadResult>();
  const meshes = createBodyMeshes({
    group: new Group(),
    store,
    exact: () => ({ ...withoutExactGeometry(store.current), dataFor: ({ id }) => exact.get(id) }),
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
