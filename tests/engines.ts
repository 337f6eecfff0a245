/** Built beside the app for tests only: the workers as other rooms get them, without a screen in front. */
export { createCADClient } from "../src/cad/cad-client.ts";
export { startMeshCsgWorker } from "../src/cad/mesh-csg-client.ts";
export { loadFont, textLoops } from "../src/cad/text-outline.ts";
