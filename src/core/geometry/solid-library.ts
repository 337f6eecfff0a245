import openLibrary, { type ManifoldToplevel } from "manifold-3d";
import libraryFile from "manifold-3d/manifold.wasm?url";

let library: Promise<ManifoldToplevel> | undefined;

/** The library of closed triangle meshes, loaded once in every worker that asks for it. */
export function solidLibrary(): Promise<ManifoldToplevel> {
  library ??= load();
  return library;
}

async function load(): Promise<ManifoldToplevel> {
  const opened = await openLibrary({ locateFile: () => libraryFile });
  opened.setup();
  return opened;
}
