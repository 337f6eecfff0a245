/** A PostgreSQL server of its own for tests, where its programs are installed. */
import { execFileSync, spawnSync } from "node:child_process";
import { chownSync, mkdtempSync, rmSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

export const hasPostgres = ["initdb", "pg_ctl"].every((program) => spawnSync(program, ["--version"]).status === 0);

export async function startTrialPostgres(): Promise<{ url: string; stop(): void }> {
  const folder = mkdtempSync(join(tmpdir(), "zelvorn-postgres-"));
  // It refuses to run as root.
  const nobody = process.getuid?.() === 0 ? { uid: 65534, gid: 65534 } : {};
  if (nobody.uid) chownSync(folder, nobody.uid, nobody.gid);
  const run = (program: string, ...options: string[]) =>
    execFileSync(program, ["-D", join(folder, "data"), ...options], { ...nobody, cwd: folder, stdio: "ignore" });
  const port = await freePort();
  run("initdb", "-U", "zelvorn", "-A", "trust", "-E", "UTF8", "--no-sync");
  run("pg_ctl", "-w", "-l", join(folder, "log"), "-o", `-p ${port} -h 127.0.0.1 -k ${folder} -F`, "start");
  return {
    url: `postgres://zelvorn@127.0.0.1:${port}/postgres`,
    stop() {
      run("pg_ctl", "-m", "immediate", "stop");
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

function freePort(): Promise<number> {
  return new Promise((found) => {
    const probe = createServer().listen(0, "127.0.0.1", () => {
      const address = probe.address();
      probe.close(() => found(typeof address === "object" && address ? address.port : 0));
    });
  });
}
