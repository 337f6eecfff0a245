/** What `npm start` runs. */
import { join } from "node:path";
import { run } from "./run.ts";
import { serve } from "./serve.ts";
import { readSettings } from "./settings.ts";

await run("Zelvorn", async () => serve(readSettings(process.env), join(import.meta.dirname, "../app")));
