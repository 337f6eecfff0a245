import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** Writes the smallest thing that the servers take for a built app. */
export function writeTrialApp(folder: string): void {
  mkdirSync(join(folder, "assets"), { recursive: true });
  writeFileSync(
    join(folder, "index.html"),
    `<meta http-equiv="content-security-policy" content="default-src 'self'; script-src 'self' 'wasm-unsafe-eval'">`,
  );
  writeFileSync(join(folder, "latest.json"), "{}");
  writeFileSync(join(folder, "assets/video.mp4"), "0123456789");
  writeFileSync(join(folder, "assets/worker-1a2b3c4d.mjs"), "");
  writeFileSync(join(folder, "assets/kernel-1a2b3c4d.wasm"), "");
}
