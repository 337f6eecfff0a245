import { raise } from "../platform/page-events.ts";
import type { Session } from "./session.ts";

declare module "../platform/page-events.ts" {
  interface PageEvents {
    /** Records were replaced by another device's, or by those of a backup; `keys` names them. */
    "trelmo-sync-applied": { keys: readonly string[] };
    /** Another document is open, none, or what another device has made of this one. */
    "zelvorn:document-came": undefined;
    /** The workshop's default printer is another one now, or has changed. */
    "zelvorn:printer-came": undefined;
  }
}

/** What a sync pass asks of the open project, so that neither side's edits are lost. */
export const syncHooks = (session: Session, tellOtherWindows: (keys: readonly string[]) => void) => {
  return {
    beforeSync: session.flush,

    /** Records that somebody is working on: a later pass merges them. */
    protectedKeys(): string[] {
      const project = session.getProject();
      return project && (session.isUnsaved() || isInHand(session)) ? [`p:${project.id}`] : [];
    },

    async afterApply(keys: readonly string[]): Promise<void> {
      tellOtherWindows(keys);
      raise("trelmo-sync-applied", { keys });
      await refreshLists(session, keys);
      const project = session.getProject();
      if (project && keys.includes(`p:${project.id}`)) await session.refreshProject("device");
    },
  };
};

/** After records were written elsewhere. A list that cannot be read now is read again when its screen is opened. */
export async function refreshLists(session: Session, keys: readonly string[]): Promise<void> {
  if (keys.some((key) => key.startsWith("p:"))) await session.refresh("projects").catch(() => {});
  if (keys.some((key) => key.startsWith("l:"))) await session.refresh("library").catch(() => {});
}

/** What of the editor has a part in hand. Whoever prints or exports it wants the newest one, until they have said so. */
const IN_HAND = "#viewport :active, dialog[open]:not(#print-dialog, #export-dialog), #print-send[aria-busy]";

/** A part that is being dragged, sent to a printer, or worked on in a dialog such as sculpting, must not be exchanged meanwhile. */
export const isInHand = (session: Session): boolean =>
  session.screen() === "editor" && document.querySelector(IN_HAND) !== null;
