import openLibrary from "manifold-3d";
import libraryFile from "manifold-3d/manifold.wasm?url";
import { loadedOnce } from "./loaded-once.ts";

/** The library of closed triangle meshes, loaded once in every worker that asks for it. */
export const solidLibrary = loadedOnce(async () => {
  const opened = await openLibrary({ locateFile: () => libraryFile });
  opened.setup();
  return opened;
});
