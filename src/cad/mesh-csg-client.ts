/** The fast preview worker, for whoever keeps one; a worker client asks it a `CsgRequest` and gets a `CsgResult`. */
export const startMeshCsgWorker = (): Worker =>
  new Worker(new URL("./mesh-csg-worker.ts", import.meta.url), { type: "module", name: "preview" });
