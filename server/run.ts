import type { RunningServer } from "./listen.ts";

const isRunByNpm = /^(start|companion|dev)$/.test(process.env.npm_lifecycle_event ?? "");

/** Runs a server as a program: prints its address, ends gracefully on a signal, and says in one sentence why it cannot start. */
export async function run(name: string, start: () => Promise<RunningServer>): Promise<void> {
  endWithNpm();
  try {
    const server = await start();
    console.log(`${name} runs at ${server.address}`);
    let told = 0;
    const end = () => {
      const now = performance.now();
      if (!told) {
        told = now;
        void server.close().then(() => process.exit(0));
      }
      // A second signal ends the process at once. npm passes on the first, too, and it comes twice.
      else if (!isRunByNpm || now - told > 1000) process.exit(1);
    };
    process.on("SIGINT", end).on("SIGTERM", end);
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}

/** npm passes no SIGHUP on, and no SIGKILL. What it has started would keep the port and the database. */
export function endWithNpm(): void {
  const { ppid } = process;
  if (isRunByNpm) setInterval(() => process.ppid !== ppid && process.exit(1), 500).unref();
}
