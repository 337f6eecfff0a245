import { execSync, spawnSync } from "node:child_process";
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "vite";
import type { TestProject } from "vitest/node";
import { startTrialServer } from "../server/trial-server.ts";

declare module "vitest" {
  interface ProvidedContext {
    browser: string;
    app: string;
  }
}

/** Where people have one on Windows and on a Mac. */
const ELSEWHERE = [
  "C:/Program Files/Google/Chrome/Application/chrome.exe",
  "C:/Program Files (x86)/Microsoft/Edge/Application/msedge.exe",
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
];

/** The browser named by CHROMIUM, else Debian's on PATH, else the one that most people have. */
export const findBrowser = () =>
  process.env.CHROMIUM ||
  spawnSync("which", ["chromium"], { encoding: "utf8" }).stdout?.trim() ||
  ELSEWHERE.find((path) => existsSync(path));

/** Other systems keep the browser's languages elsewhere, and all together. */
const hasOnDebian = (language: string) => existsSync(`/usr/lib/chromium/locales/${language}.pak`);

/** Debian keeps the browser's Czech apart. Without it number fields would write a point, unlike those of our users. */
const speaksCzech = (browser: string) => browser !== "/usr/bin/chromium" || hasOnDebian("cs") || !hasOnDebian("en-US");

function installBrowser() {
  if (process.getuid?.() !== 0) {
    throw new Error("Install Debian's packages chromium and chromium-l10n, or set CHROMIUM to a browser.");
  }
  execSync("apt-get update -q && apt-get install -qy --no-install-recommends chromium chromium-l10n", {
    stdio: "inherit",
    env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
  });
  return "/usr/bin/chromium";
}

/** The app, and beside it a module with its engines, which a test can import at /engines.js. */
const withEngines = {
  // Joins the pages that the configuration names.
  input: [join(import.meta.dirname, "engines.ts")],
  preserveEntrySignatures: "exports-only" as const,
  output: {
    entryFileNames: ({ name }: { name: string }) => (name === "engines" ? "engines.js" : "assets/[name]-[hash].js"),
  },
};

/** Builds the app into a folder of its own and serves it, with a cloud API of its own, while the whole-app tests run. */
export default async function serve(project: TestProject) {
  const browser = findBrowser();
  project.provide("browser", browser && speaksCzech(browser) ? browser : installBrowser());
  const outDir = mkdtempSync(join(tmpdir(), "zelvorn-test-"));
  await build({ logLevel: "error", build: { outDir, rolldownOptions: withEngines } });
  const server = await startTrialServer(outDir);
  project.provide("app", server.address);
  return async () => {
    await server.close();
    rmSync(outDir, { recursive: true, force: true });
  };
}
