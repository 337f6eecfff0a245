import type { RunningServer } from "./listen.ts";

/** Runs a server as a program: prints its address, ends gracefully on a signal, and says in one sentence why it cannot start. */
export async function run(name: string, start: () => Promise<RunningServer>): Promise<void> {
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
      // A second signal ends the process at once. What comes together with the first is that one again: npm passes it on.
      else if (now - told > 300) process.exit(1);
    };
    process.on("SIGINT", end).on("SIGTERM", end);
  } catch (error) {
    console.error((error as Error).message);
    process.exit(1);
  }
}
