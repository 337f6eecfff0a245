/**
 * Open CASCADE as a WebAssembly file. Its objects live in a heap of their own: whatever it hands out is kept in the
 * scope of one request and released with it.
 */
import init, {
  type BRepBuilderAPI_MakeShape,
  type OpenCascadeInstance,
  type TopoDS_Shape,
} from "replicad-opencascadejs";

import { Refusal, refusalOf } from "../../core/model/refusal.ts";
import type { RecipeNode } from "../../core/model/types.ts";

export type Kernel = OpenCascadeInstance;

/** A fresh kernel from the compiled file costs neither a download nor a compilation. */
export function startKernel(file: WebAssembly.Module): Promise<Kernel> {
  return new Promise((resolve, reject) => {
    // The loader itself would wait for ever when this fails.
    const instantiateWasm = (imports: WebAssembly.Imports, done: (instance: WebAssembly.Instance) => void) => {
      WebAssembly.instantiate(file, imports).then(done).catch(reject);
      return {};
    };
    const silent = () => undefined;
    init({ instantiateWasm, print: silent, printErr: silent }).then(resolve, reject);
  });
}

interface Releasable {
  delete(): void;
  Nullify?(): void;
}

/** Is told what becomes of every face. */
export interface FaceWatcher {
  /** Called as long as the operation still knows. `generates` when it makes faces out of edges or other faces. */
  follow(operation: BRepBuilderAPI_MakeShape, inputs: readonly TopoDS_Shape[], generates?: boolean): void;
  /** A face that the step has made out of another one. */
  derive(made: TopoDS_Shape, from: TopoDS_Shape): void;
  /** The same faces at another place. */
  carry(from: TopoDS_Shape, to: TopoDS_Shape): void;
}

export class KernelScope {
  readonly oc: Kernel;
  /** What the nodes of recipes have become in this scope. */
  readonly solids = new Map<RecipeNode, TopoDS_Shape>();
  /** Costs time, so it is there only when somebody asks which face is which. */
  watcher?: FaceWatcher;
  readonly #kept: Releasable[] = [];

  constructor(oc: Kernel) {
    this.oc = oc;
  }

  readonly keep = <T extends Releasable>(item: T): T => {
    this.#kept.push(item);
    return item;
  };

  /** Takes something out of the scope, which then lives on. */
  spare(item: Releasable): void {
    const at = this.#kept.lastIndexOf(item);
    if (at >= 0) this.#kept.splice(at, 1);
  }

  /** Newest first. One failing release doesn't stop the others. */
  release(): void {
    for (let item = this.#kept.pop(); item; item = this.#kept.pop()) {
      try {
        // In this build `delete` frees only the reference of a shape, not its geometry.
        item.Nullify?.();
        item.delete();
      } catch {
        // Gone already.
      }
    }
  }
}

/** Runs one piece of work on the kernel and leaves nothing of it behind. */
export function withKernel<T>(oc: Kernel, work: (scope: KernelScope) => T): T {
  const scope = new KernelScope(oc);
  try {
    return work(scope);
  } catch (thrown) {
    throw readable(oc, thrown);
  } finally {
    scope.release();
  }
}

/** Undefined when the kernel refuses. A crash is no refusal: its heap is broken then, and the kernel must be exchanged. */
export function ifPossible<T>(work: () => T): T | undefined {
  try {
    return work();
  } catch (refusal) {
    if (refusal instanceof WebAssembly.RuntimeError) throw refusal;
    return undefined;
  }
}

/** What the user reads when the kernel refuses: its own words are not for them. */
const REFUSED = "CAD jádro operaci odmítlo. Zmenši poloměr nebo uprav geometrii.";

export function kernelRefusal(error: unknown): Refusal {
  if (!(error instanceof Refusal)) console.warn("The CAD kernel refused:", error);
  return refusalOf(error, REFUSED, { reason: "impossible-shape" });
}

/** The kernel's own exceptions are no errors and have no message: the text must be asked for. */
export function readable(oc: Kernel, thrown: unknown): unknown {
  if (!(thrown instanceof WebAssembly.Exception)) return thrown;
  const [type, text] = oc.getExceptionMessage(thrown);
  oc.decrementExceptionRefcount(thrown);
  return new Error(`${type}: ${text}`);
}
