/** What `npm run companion` runs. */
import { join } from "node:path";
import { run } from "../run.ts";
import { serveCompanion } from "./companion.ts";
import { readCompanionSettings } from "./settings.ts";

await run("Zelvorn on this computer", async () =>
  serveCompanion(readCompanionSettings(process.env), join(import.meta.dirname, "../companion-app")),
);
