/** Opens models in the slicer of this computer. */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { setTimeout } from "node:timers/promises";

/** What opens a file in the program that the system has for it. */
const OPENERS: Readonly<Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>>> = {
  // Not url.dll: that one reads names in the system's code page, so Czech ones open in a Czech Windows only.
  win32: ["rundll32.exe", "shell32.dll,ShellExec_RunDLL"],
  darwin: ["open"],
};

/** A program that cannot open the file gives up within this time. */
const STARTING = 1500;

/** Without a program the file opens in whatever the system has for it. */
export function createSlicer(program: string) {
  let started: ChildProcess | undefined;
  const isRunning = () => started !== undefined && started.exitCode === null && started.signalCode === null;

  return {
    /** False when the slicer already runs: a second one beside it would only confuse. Fails when none opens the file. */
    async open(path: string): Promise<boolean> {
      if (isRunning()) return false;
      const [command, ...options] = program ? [program] : (OPENERS[process.platform] ?? ["xdg-open"]);
      const fresh = spawn(command, [...options, path], { detached: true, stdio: "ignore" });
      fresh.unref();
      const ended = once(fresh, "exit").then(([code]) => code as number | null);
      const code = await Promise.race([ended, setTimeout(STARTING, 0)]);
      if (code !== 0) throw new Error(`The slicer ended with ${code}.`);
      started = fresh;
      return true;
    },
  };
}
