import { recipeKey } from "../../core/model/cad-schema.ts";
import type { Bodies, Body, CadResult } from "../../core/model/types.ts";

const KEPT = 48;

/** The exact solids that the app knows. Whoever makes a new part leaves its solid here, and the editor need not compute it again. */
export const knownSolids = createResultCache();

interface ResultCache {
  /** Parts of the same shape share a result wherever they stand. */
  of(body: Body): CadResult | undefined;
  keep(body: Body, result: CadResult): void;
  /** Forgets the oldest results beyond the usual number, but never one of a part that is there. */
  trim(bodies: Bodies): void;
}

function createResultCache(): ResultCache {
  const results = new Map<string, CadResult>();
  return {
    of: (body) => results.get(recipeKey(body)),
    keep(body, result) {
      const key = recipeKey(body);
      results.delete(key);
      results.set(key, result);
    },
    trim(bodies) {
      if (results.size <= KEPT) return;
      const needed = new Set(bodies.map(recipeKey));
      for (const key of results.keys()) {
        if (results.size <= KEPT) return;
        if (!needed.has(key)) results.delete(key);
      }
    },
  };
}
