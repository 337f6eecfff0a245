// Builds the page and the two servers into dist/.
import { build } from "vite";

await build({ logLevel: "warn" });
await build({
  configFile: false,
  root: ".",
  logLevel: "warn",
  build: {
    ssr: true,
    target: "node20",
    outDir: "dist/server",
    emptyOutDir: true,
    rollupOptions: { input: { start: "server/start.ts" } },
  },
});
