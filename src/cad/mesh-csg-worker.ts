import openLibrary, { type ManifoldToplevel } from "manifold-3d";
import libraryFile from "manifold-3d/manifold.wasm?url";
import type { CsgReply, CsgRequest } from "./cad-interface.ts";
import { previewMesh } from "./mesh-csg.ts";

let library: Promise<ManifoldToplevel> | undefined;

async function load(): Promise<ManifoldToplevel> {
  const opened = await openLibrary({ locateFile: () => libraryFile });
  opened.setup();
  return opened;
}

self.onmessage = async ({ data }: MessageEvent<CsgRequest>) => {
  const { id, root, options } = data;
  const reply = (message: CsgReply, transfer: Transferable[] = []) => self.postMessage(message, { transfer });
  try {
    library ??= load();
    const result = previewMesh(await library, root, options);
    reply({ id, result }, [result.mesh.vertices.buffer, result.mesh.triangles.buffer]);
  } catch (error) {
    // Never shown: whoever asked turns to the exact kernel, whatever the reason.
    reply({ id, error: (error instanceof Error && error.message) || "Chyba při generování 3D náhledu." });
  }
};
