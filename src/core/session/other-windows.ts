/**
 * The windows of the app on one device tell each other what they have stored, so that each shows the newest state and
 * none has its next edit refused.
 */
import { raise } from "../platform/page-events.ts";
import { SHARED_SETTINGS } from "../store/shared-settings.ts";
import type { Session } from "./session.ts";
import { isInHand, refreshLists } from "./sync-hooks.ts";

const IN_HAND_MS = 500;

export function otherWindows() {
  const channel = new BroadcastChannel("trelmo-records");
  return {
    /** Names the records that this window has written, or has received from another device. */
    tell: (keys: readonly string[]) => channel.postMessage(keys),

    follow(session: Session) {
      let waiting: ReturnType<typeof setTimeout> | undefined;

      function catchUp() {
        clearTimeout(waiting);
        if (isInHand(session)) waiting = setTimeout(catchUp, IN_HAND_MS);
        // Edits that wait here are joined when they are saved, and then this comes again.
        else if (!session.isUnsaved()) void session.refreshProject("window").catch(() => {});
      }

      session.onBehind(catchUp);
      channel.onmessage = async ({ data: keys }: MessageEvent<readonly string[]>) => {
        raise("trelmo-sync-applied", { keys });
        if (keys.includes(`p:${session.getProject()?.id}`)) catchUp();
        await refreshLists(session, keys);
      };
      // The small settings reach this window in their own time, maybe after the message that names them.
      window.addEventListener("storage", ({ key: entry }) => {
        const keys = [...SHARED_SETTINGS].flatMap(([key, stored]) => (stored === entry ? [key] : []));
        if (keys.length) raise("trelmo-sync-applied", { keys });
      });
      // A window with an earlier version of the app tells nobody, and a frozen page hears nothing.
      window.addEventListener("focus", catchUp);
      document.addEventListener("visibilitychange", () => document.hidden || catchUp());
    },
  };
}
