// Serves the page from its sources with hot reload, and the cloud API beside it.
import { join } from "node:path";
import { createServer } from "vite";

const cloudApi = {
  name: "cloud-api",
  async configureServer(vite) {
    const load = (file) => vite.ssrLoadModule(join(import.meta.dirname, "../server", file));
    (await load("run.ts")).endWithNpm();
    const { readSettings } = await load("settings.ts");
    const { openCloudApi } = await load("cloud/api.ts");
    const cloud = await openCloudApi(readSettings(process.env));
    vite.middlewares.use("/api", (request, response) => void cloud.answer(request, response));
  },
};

try {
  const vite = await createServer({ plugins: [cloudApi] });
  await vite.listen();
  vite.printUrls();
} catch (error) {
  console.error(error.message);
  process.exit(1);
}
