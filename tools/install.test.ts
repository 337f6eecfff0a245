import { execFileSync } from "node:child_process";
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";

test("what builds the app is there also where npm leaves it out or has removed it, and is installed only once", () => {
  const folder = mkdtempSync(join(tmpdir(), "zelvorn-install-"));
  const write = (name: string, content: object | string) =>
    writeFileSync(join(folder, name), typeof content === "string" ? content : JSON.stringify(content));
  const devDependencies = { vite: "file:vite" };
  mkdirSync(join(folder, "vite"));
  write("vite/package.json", {});
  write("vite/index.js", "");
  write("package.json", { devDependencies });
  write("package-lock.json", {
    lockfileVersion: 3,
    packages: { "": { devDependencies }, "node_modules/vite": { resolved: "vite", link: true }, vite: {} },
  });
  cpSync(join(import.meta.dirname, "install.mjs"), join(folder, "tools/install.mjs"));
  const options = { cwd: folder, env: { ...process.env, NODE_ENV: "production" } };
  const install = () => execFileSync(process.execPath, ["tools/install.mjs"], options);

  install();
  expect(existsSync(join(folder, "node_modules/vite"))).toBe(true);
  write("node_modules/kept", "");
  install();
  expect(existsSync(join(folder, "node_modules/kept"))).toBe(true);

  rmSync(join(folder, "node_modules/vite"));
  install();
  expect(existsSync(join(folder, "node_modules/vite"))).toBe(true);
  rmSync(folder, { recursive: true });
});
