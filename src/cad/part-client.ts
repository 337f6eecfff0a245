import { recipeKey } from "../core/model/cad-schema.ts";
import type { Bodies, Body, CadResult, RecipeNode } from "../core/model/types.ts";
import { createCADClient } from "./cad-client.ts";
import type { AnalyzeOptions, CadClient, CreateCadClient } from "./cad-interface.ts";
import { storeSolid } from "./stored-solids.ts";

const KEPT = 48;

/** The exact solids that the editor need not compute. */
export const knownSolids = createResultCache();

/** The client of whoever makes new parts: the editor knows their solids already when they come into the model. */
export const createPartClient: CreateCadClient = (options) => {
  const client = createCADClient(options);
  const analyze = async (root: RecipeNode, wanted?: AnalyzeOptions) => {
    const result = await client.analyze(root, wanted);
    if (result instanceof Blob) return result;
    knownSolids.keep(result);
    void storeSolid(result);
    return result;
  };
  return { ...client, analyze: analyze as CadClient["analyze"] };
};

interface ResultCache {
  /** Parts of the same shape share a result wherever they stand. */
  of(body: Body): CadResult | undefined;
  keep(result: CadResult): void;
  /** Forgets the oldest results beyond the usual number, but never one of a part that is there. */
  trim(bodies: Bodies): void;
}

function createResultCache(): ResultCache {
  const results = new Map<string, CadResult>();
  return {
    of: (body) => results.get(recipeKey(body)),
    keep(result) {
      const key = JSON.stringify(result.root);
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
