import type { TopoDS_Shape } from "replicad-opencascadejs";
import type { KernelScope } from "./kernel.ts";

/** Links a face or an edge with its triangles or lines. It changes with every evaluation. */
export const hashOf = ({ oc }: KernelScope, shape: TopoDS_Shape): number =>
  oc.ReplicadShapeHasher.HashCode(shape, 2_147_483_647);

/** What is known of shapes. The kernel hands the same face out as ever new objects, so they are found by what they stand for. */
export class ShapeMap<Value> {
  readonly #scope: KernelScope;
  readonly #byHash = new Map<number, { readonly shape: TopoDS_Shape; readonly value: Value }[]>();

  constructor(scope: KernelScope) {
    this.#scope = scope;
  }

  get(shape: TopoDS_Shape): Value | undefined {
    return this.#byHash.get(hashOf(this.#scope, shape))?.find((entry) => entry.shape.IsSame(shape))?.value;
  }

  /** The first value stays; false when there was one. */
  add(shape: TopoDS_Shape, value: Value): boolean {
    const hash = hashOf(this.#scope, shape);
    const alike = this.#byHash.get(hash);
    if (alike?.some((entry) => entry.shape.IsSame(shape))) return false;
    if (alike) alike.push({ shape, value });
    else this.#byHash.set(hash, [{ shape, value }]);
    return true;
  }
}
