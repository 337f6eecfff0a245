/** The fast preview worker, for whoever keeps one; it takes a `CsgRequest` and posts a `CsgReply`. */
export const startMeshCsgWorker = (): Worker =>
  new Worker(new URL("./mesh-csg-worker.ts", import.meta.url), { type: "module", name: "preview" });
