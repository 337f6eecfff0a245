// Installs the packages when they are missing or the lock file has changed; every npm script runs this first.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync, writeFileSync } from "node:fs";

const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
if (major < 20 || (major === 20 && minor < 19))
  fail(`Zelvorn needs Node.js 20.19 or newer; this is ${process.version}.`);

const lock = readFileSync("package-lock.json", "utf8");
const installed = "node_modules/.installed.json";
if (!existsSync(installed) || readFileSync(installed, "utf8") !== lock || !(await canBuild())) {
  const { status } = spawnSync("npm", ["ci", "--include=dev", "--include=optional", "--no-progress"], {
    stdio: "inherit",
    shell: process.platform === "win32",
  });
  if (status !== 0) fail("The packages could not be installed; npm says above what is missing.");
  writeFileSync(installed, lock);
}
// With `exec` the servers take the place of npm's shell, so what npm is told reaches them. Windows doesn't know that word.
if (process.platform === "win32") writeFileSync("node_modules/.bin/exec.cmd", "@%*\r\n");

/** Servers are often set so that npm leaves out what builds the app; whoever runs npm there by hand removes it, too. */
function canBuild() {
  return import("vite").then(
    () => true,
    () => false,
  );
}

function fail(sentence) {
  console.error(sentence);
  process.exit(1);
}
