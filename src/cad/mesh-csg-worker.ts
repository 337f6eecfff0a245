import { solidLibrary } from "../core/geometry/solid-library.ts";
import type { CsgReply, CsgRequest } from "./cad-interface.ts";
import { previewMesh } from "./mesh-csg.ts";

self.onmessage = async ({ data }: MessageEvent<CsgRequest>) => {
  const { id, root, options } = data;
  const reply = (message: CsgReply, transfer: Transferable[] = []) => self.postMessage(message, { transfer });
  try {
    const result = previewMesh(await solidLibrary(), root, options);
    reply({ id, result }, [result.mesh.vertices.buffer, result.mesh.triangles.buffer]);
  } catch (error) {
    // Never shown: whoever asked turns to the exact kernel, whatever the reason.
    reply({ id, error: (error instanceof Error && error.message) || "Chyba při generování 3D náhledu." });
  }
};
