/** The kernel as tests and benchmarks load it: from the package's file, without a page. */
import { readFile } from "node:fs/promises";
import { createRequire } from "node:module";
import { type Kernel, startKernel } from "./kernel.ts";

const kernelFile = createRequire(import.meta.url).resolve("replicad-opencascadejs/wasm");

export const compileKernel = async (path = kernelFile): Promise<WebAssembly.Module> =>
  WebAssembly.compile(await readFile(path));

export const loadKernel = async (): Promise<Kernel> => startKernel(await compileKernel());
