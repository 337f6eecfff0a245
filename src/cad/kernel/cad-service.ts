/** Answers the requests of the CAD worker on a kernel that the first of them starts. */
import { refusalOf } from "../../core/model/refusal.ts";
import type { CadRequest } from "../cad-interface.ts";
import { DAMAGED } from "../step-file.ts";
import { KeptSolids } from "./kept-solids.ts";
import { type Kernel, kernelRefusal, startKernel } from "./kernel.ts";
import { analyzeRecipe, recipeVolume, stepFile } from "./recipe-analyze.ts";
import { importStepMeshes } from "./step-import.ts";

/**
 * A kernel's heap never shrinks, and this build frees few of its objects. Above this size the kernel is dropped with its
 * heap, and the next request starts another one from the compiled file, which takes a sixth of a second.
 */
const LARGEST_HEAP = 256 * 2 ** 20;

export function createCadService(largestHeap = LARGEST_HEAP) {
  let started: Promise<Kernel> | undefined;
  let kept = new KeptSolids();
  /** With its heap go the solids in it. */
  function drop() {
    started = undefined;
    kept = new KeptSolids();
  }

  return async (request: CadRequest): Promise<unknown> => {
    let oc: Kernel | undefined;
    try {
      started ??= startKernel(request.kernel);
      oc = await started;
      return resultOf(oc, request, kept);
    } catch (error) {
      // After a crash inside the kernel nothing in its heap can be trusted.
      if (!oc || error instanceof WebAssembly.RuntimeError) drop();
      const refusal = kernelRefusal(error);
      throw request.type === "import-step" ? refusalOf(error, DAMAGED) : refusal;
    } finally {
      // What is refused in the end may have taken as much as what succeeds.
      if (oc && oc.wasmMemory.buffer.byteLength > largestHeap) drop();
    }
  };
}

function resultOf(oc: Kernel, request: CadRequest, kept: KeptSolids): unknown {
  switch (request.type) {
    case "import-step":
      return importStepMeshes(oc, new Uint8Array(request.root), request.options);
    case "volume":
      return recipeVolume(oc, request.root, kept);
    case "analyze":
      return request.options.exportStep
        ? stepFile(oc, request.root, request.options)
        : analyzeRecipe(oc, request.root, request.options, kept);
  }
}
