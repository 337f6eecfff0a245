/** Built beside the app for tests only: what needs a browser to work, without a screen in front. */
export { createCADClient } from "../src/cad/cad-client.ts";
export { startMeshCsgWorker } from "../src/cad/mesh-csg-client.ts";
export { loadFont, textLoops } from "../src/cad/text-outline.ts";
export { outlineFromSVG } from "../src/exchange/outline/svg-outline.ts";
