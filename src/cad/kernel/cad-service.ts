/** Answers the requests of the CAD worker, one after the other, on a kernel that the first of them loads. */
import type { CadReply, CadRequest } from "../cad-interface.ts";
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

export function createCadService(compile: (url: string) => Promise<WebAssembly.Module>, largestHeap = LARGEST_HEAP) {
  let file: Promise<WebAssembly.Module> | undefined;
  let kernel: Promise<Kernel> | undefined;
  let queue: Promise<unknown> = Promise.resolve();

  async function loaded(url: string): Promise<Kernel> {
    file ??= compile(url);
    kernel ??= file.then(startKernel);
    try {
      return await kernel;
    } catch (error) {
      file = undefined;
      kernel = undefined;
      throw error;
    }
  }

  async function answer(request: CadRequest): Promise<CadReply> {
    const { id } = request;
    let oc: Kernel | undefined;
    try {
      oc = await loaded(request.wasmURL);
      return { id, result: resultOf(oc, request) };
    } catch (error) {
      // After a crash inside the kernel nothing in its heap can be trusted.
      if (error instanceof WebAssembly.RuntimeError) kernel = undefined;
      return { id, error: sentence(error) };
    } finally {
      // What is refused in the end may have taken as much as what succeeds.
      if (oc && oc.wasmMemory.buffer.byteLength > largestHeap) kernel = undefined;
    }
  }

  return {
    handleCadRequest(request: CadRequest): Promise<CadReply> {
      const reply = queue.then(() => answer(request));
      queue = reply.then(() => undefined);
      return reply;
    },
  };
}

function resultOf(oc: Kernel, request: CadRequest): unknown {
  switch (request.type) {
    case "init":
      return true;
    case "import-step":
      return importStepMeshes(oc, new Uint8Array(request.root), request.options);
    case "volume":
      return recipeVolume(oc, request.root);
    default:
      return request.options.exportStep
        ? stepFile(oc, request.root, request.options)
        : analyzeRecipe(oc, request.root, request.options);
  }
}

/** The app's own refusals are Czech; what the kernel and the browser say is not for the user. */
function sentence(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error);
  if (/[áčďéěíňóřšťúůýž]/i.test(text)) return text;
  console.warn("The CAD kernel refused:", text);
  return REFUSED;
}
