/*
 * Answers the `ExactGeometry` calls with constants: nothing is busy, picked or known, and the
 * asynchronous operations settle at once. `refresh` alone does work: it reads the selected body
 * anew and raises the selection event, so listeners hear of selections without a kernel.
 */
import { isMeshLike } from "../../core/model/cad-schema.ts";
import type { Body } from "../../core/model/types.ts";
import { raise } from "../../core/platform/page-events.ts";
import type { ExactGeometry } from "../tools-interface.ts";

/** Stands in for the exact kernel until it is set up: it knows no result, and whole bodies are all that can be picked. */
export function withoutExactGeometry(current: () => Body | undefined): ExactGeometry {
  const nothing = () => {};
  const later = async () => {};
  // Resolves instead of rejecting, so a caller needs no catch; for `whenReady` false means that
  // there was nothing to wait for.
  const refused = async () => false;
  return {
    isBusy: () => false,
    preparing: () => undefined,
    whenReady: refused,
    mode: () => "body",
    dataFor: () => undefined,
    faceIndex: () => undefined,
    edgeIndices: () => new Set(),
    pickFace: nothing,
    pickEdge: nothing,
    bodySelected: nothing,
    reset: nothing,
    refresh() {
      const body = current();
      const params = body?.type === "preset";
      const exact = body?.type === "cad";
      const picked = { mode: "body", edges: 0, face: false, busy: false } as const;
      // Without a body `exact` and `params` are both false, so `!!body` is what keeps an empty
      // selection from counting as resizable.
      const resizable = !!body && !exact && !params;
      raise("trelmo:selection", {
        ...picked,
        body: !!body,
        mesh: isMeshLike(body),
        params,
        parametric: params,
        exact,
        resizable,
      });
    },
    hydrate: nothing,
    ensureFaces: later,
    colorsFor: async () => undefined,
    mirrored: async () => undefined,
    cutHole: refused,
    shellSelected: refused,
    draftSelected: refused,
    rebuilt: async () => undefined,
    putRebuilt: nothing,
  };
}
