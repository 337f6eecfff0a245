import type { CadRequest } from "./cad-interface.ts";
import { createCadService } from "./kernel/cad-service.ts";

const { handleCadRequest } = createCadService((url) => WebAssembly.compileStreaming(fetch(url)));

self.onmessage = async ({ data }: MessageEvent<CadRequest>) => self.postMessage(await handleCadRequest(data));
