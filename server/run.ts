import type { RunningServer } from "./listen.ts";

/** Runs a server as a program: prints its address, ends gracefully on a signal, and says in one sentence why it cannot start. */
export async function run(name: string, start: () => Promise<RunningServer>): Promise<void> {
  try {
    const server = await start();
    console.log(`${name} runs at ${server.address}`);
    let isEnding = false;
    const end = () => {
      if (isEnding) return;
      isEnding = true;
      void server.close().then(() => process.exit(0));
    };
    // A second signal ends the process at once.
    for (const signal of ["SIGINT", "SIGTERM"] as const) process.once(signal, end);
    // Whoever ends npm by its number ends its shell, too, but not what runs in it.
    const { ppid } = process;
    if (process.env.npm_lifecycle_event) setInterval(() => process.ppid !== ppid && end(), 1000).unref();
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}
