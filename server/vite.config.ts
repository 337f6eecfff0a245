/** Builds the servers as programs that Node runs, with their packages left outside. */
import { join } from "node:path";
import { defineConfig } from "vite";

export default defineConfig({
  root: import.meta.dirname,
  publicDir: false,
  build: {
    ssr: true,
    target: "node20",
    outDir: join(import.meta.dirname, "../dist/server"),
    emptyOutDir: true,
    rollupOptions: {
      input: {
        start: join(import.meta.dirname, "start.ts"),
        companion: join(import.meta.dirname, "companion/start.ts"),
      },
    },
  },
});
