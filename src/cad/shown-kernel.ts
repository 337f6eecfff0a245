import type { CadClient } from "./cad-interface.ts";
import { kernelText } from "./kernel-texts.ts";
import { createPartClient } from "./part-client.ts";
import { createWorkNote } from "./work-note/work-note.ts";

/** A kernel whose work is shown, and can be stopped, in the dialogs that it works for. */
export function createShownKernel(dialogs: string): CadClient {
  let isRunning = false;
  const client = createPartClient({
    status(status, percent) {
      note.say(kernelText(status, percent));
      isRunning = status === "loading" || status === "working";
      // Work of many steps asks for the next one at once.
      setTimeout(() => note.show(isRunning));
    },
  });
  const note = createWorkNote(dialogs, () => client.cancel());
  return client;
}
