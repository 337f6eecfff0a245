/** Answers the requests of the CAD worker on a kernel that the first of them starts. */
import type { CadRequest } from "../cad-interface.ts";
import { DAMAGED } from "../step-file.ts";
import { type Kernel, startKernel } from "./kernel.ts";
import { analyzeRecipe, recipeVolume, stepFile } from "./recipe-analyze.ts";
import { importStepMeshes } from "./step-import.ts";

/** What the user reads when the kernel refuses; the rounding dialog knows it by "Zmenši poloměr". */
const REFUSED = "CAD jádro operaci odmítlo. Zmenši poloměr nebo uprav geometrii.";

/**
 * A kernel's heap never shrinks, and this build frees few of its objects. Above this size the kernel is dropped with its
 * heap, and the next request starts another one from the compiled file, which takes a sixth of a second.
 */
const LARGEST_HEAP = 256 * 2 ** 20;

export function createCadService(largestHeap = LARGEST_HEAP) {
  let started: Promise<Kernel> | undefined;

  return async (request: CadRequest): Promise<unknown> => {
    let oc: Kernel | undefined;
    try {
      started ??= startKernel(request.kernel);
      oc = await started;
      return resultOf(oc, request);
    } catch (error) {
      // After a crash inside the kernel nothing in its heap can be trusted.
      if (!oc || error instanceof WebAssembly.RuntimeError) started = undefined;
      throw new Error(sentence(error, request));
    } finally {
      // What is refused in the end may have taken as much as what succeeds.
      if (oc && oc.wasmMemory.buffer.byteLength > largestHeap) started = undefined;
    }
  };
}

function resultOf(oc: Kernel, request: CadRequest): unknown {
  switch (request.type) {
    case "import-step":
      return importStepMeshes(oc, new Uint8Array(request.root), request.options);
    case "volume":
      return recipeVolume(oc, request.root);
    case "analyze":
      return request.options.exportStep
        ? stepFile(oc, request.root, request.options)
        : analyzeRecipe(oc, request.root, request.options);
  }
}

/** The app's own refusals are Czech; what the kernel and the browser say is not for the user. */
function sentence(error: unknown, { type }: CadRequest): string {
  const text = error instanceof Error ? error.message : String(error);
  if (/[áčďéěíňóřšťúůýž]/i.test(text)) return text;
  console.warn("The CAD kernel refused:", text);
  return type === "import-step" ? DAMAGED : REFUSED;
}
