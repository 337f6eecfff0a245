import type { TopoDS_Shape } from "replicad-opencascadejs";
import { sameDocument } from "../../core/model/same-document.ts";
import type { RecipeNode } from "../../core/model/types.ts";
import { inputOf } from "../history/history-steps.ts";
import type { KernelScope } from "./kernel.ts";

/** Parts that a person may be working on by turns. */
const MOST = 12;

interface Kept {
  readonly root: RecipeNode;
  readonly nodes: number;
  readonly shape: TopoDS_Shape;
}

/** The last solids of a kernel, by their recipes: the next step of a part begins where the one before has ended. */
export class KeptSolids {
  readonly #solids: Kept[] = [];

  /** Tells the scope how far a recipe is built already. */
  lendTo(scope: KernelScope, node: RecipeNode): void {
    const nodes = nodesOf(node);
    const known = this.#solids.find((kept) => kept.nodes === nodes && sameDocument(kept.root, node));
    if (known) {
      scope.solids.set(node, known.shape);
      return;
    }
    const input = inputOf(node);
    if (input) this.lendTo(scope, input.node);
    if (node.kind === "boolean") this.lendTo(scope, node.right);
  }

  keep(scope: KernelScope, root: RecipeNode, shape: TopoDS_Shape): void {
    if (this.#solids.some((kept) => kept.shape === shape)) return;
    scope.spare(shape);
    this.#solids.unshift({ root, nodes: nodesOf(root), shape });
    for (const { shape: old } of this.#solids.splice(MOST)) scope.keep(old);
  }
}

/** How many nodes lie one above the other: cheap to compare before whole recipes are. */
function nodesOf(node: RecipeNode): number {
  let count = 0;
  for (let at: RecipeNode | undefined = node; at; at = inputOf(at)?.node) count++;
  return count;
}
