import type { RunningServer } from "./listen.ts";

/** Runs a server as a program: prints its address, ends gracefully on a signal, and says in one sentence why it cannot start. */
export async function run(name: string, start: () => Promise<RunningServer>): Promise<void> {
  try {
    const server = await start();
    console.log(`${name} runs at ${server.address}`);
    for (const signal of ["SIGINT", "SIGTERM"] as const)
      process.once(signal, () => {
        // A second signal ends the process at once.
        void server.close().then(() => process.exit(0));
      });
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}
