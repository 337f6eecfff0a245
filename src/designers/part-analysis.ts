/** From the parts of a template to their triangles: by the fast mesh library where it can, else by the exact kernel. */
import type { CadClient, CreateCadClient, CsgRequest, CsgResult } from "../cad/cad-interface.ts";
import { geometry } from "../core/geometry/display-geometry.ts";
import { spread } from "../core/geometry/surface.ts";
import { cornersOf } from "../core/geometry/three-surface.ts";
import { RecentCache } from "../core/model/recent-cache.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { Body, CadResult, RecipeNode } from "../core/model/types.ts";
import { createWorkerClient } from "../core/platform/worker-requests.ts";
import type { DesignPart, RecipePart } from "./design-template.ts";
import type { ShownPart } from "./shown-part.ts";

type Solid = Pick<CadResult, "origin"> & { readonly mesh: Pick<CadResult["mesh"], "vertices" | "triangles"> };

/** Earlier values of a template, and only another colour, are shown at once. */
const KEPT = 48;

interface PartAnalysis {
  /** The part when it needs no computation. */
  known(part: DesignPart): ShownPart | undefined;
  analyzePart(part: DesignPart): Promise<ShownPart>;
  /** Ends what the exact kernel is computing. */
  cancel(): void;
}

export function createPartAnalysis(startMeshCsgWorker: () => Worker, createCADClient: CreateCadClient): PartAnalysis {
  const fast = createWorkerClient<CsgRequest, CsgResult>(startMeshCsgWorker, "The preview worker has died");
  const exact: CadClient = createCADClient();
  const results = new RecentCache<string, Solid>({ entries: KEPT, size: KEPT }, () => 1);
  const options = { normalizeResult: true } as const;

  async function solidOf(root: RecipeNode): Promise<Solid> {
    const key = JSON.stringify(root);
    const known = results.get(key);
    if (known) return known;
    const solid = await fast.ask({ root, options }).catch((error: unknown) => {
      // The exact kernel makes what the fast library refuses. Any other error is a fault that a problem report must tell.
      if (!(error instanceof Refusal)) console.error(error);
      return exact.analyze(root, options);
    });
    results.set(key, solid);
    return solid;
  }

  return {
    known(part) {
      if ("body" in part) return bodyPart(part.body);
      const solid = results.peek(JSON.stringify(part.root));
      return solid && solidPart(part, solid);
    },
    analyzePart: async (part) => ("body" in part ? bodyPart(part.body) : solidPart(part, await solidOf(part.root))),
    cancel: () => exact.cancel(),
  };
}

function solidPart({ name, color, x, z = 0 }: RecipePart, { origin, mesh }: Solid): ShownPart {
  const corners = spread(mesh.vertices, mesh.triangles);
  return { name, color, corners, pos: [origin[0] + x, origin[1], origin[2] + z] };
}

function bodyPart(body: Body): ShownPart {
  const shape = geometry(body);
  const corners = new Float32Array(cornersOf(shape, body.size));
  shape.dispose();
  return { name: body.name, color: body.color, corners, pos: body.pos };
}
