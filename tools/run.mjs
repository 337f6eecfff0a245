// Runs a tool that is written in TypeScript: node tools/run.mjs record-tour
import { runnerImport } from "vite";

await runnerImport(`./tools/${process.argv[2]}.ts`);
