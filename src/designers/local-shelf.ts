/** A ready-made desk shelf, offered where the app is served from this computer and its files lie beside the page. */
import { Refusal } from "../core/model/refusal.ts";
import { attempt } from "../core/platform/attempt.ts";
import { openDialog } from "../core/platform/dialogs.ts";
import { button, dialog, onPress } from "../core/platform/elements.ts";
import { isServedLocally } from "../core/platform/native-host.ts";
import type { Session } from "../core/session/session.ts";
import type { NewProject } from "../core/store/projects.ts";

const LIMIT_MS = 10_000;
const ASSEMBLY = "./local-models/desk-shelf/assembly.json";

export interface LocalShelfHost extends Pick<Session, "join" | "onShow"> {
  /** Makes a new project and opens it. */
  openNew(project: NewProject): Promise<void>;
}

export function setupLocalShelf({ join, onShow, openNew }: LocalShelfHost): void {
  if (!isServedLocally()) return;
  const box = dialog("designer-shelf-dialog");
  const opener = button("designer-shelf-open");
  opener.onclick = () => openDialog(box);
  onPress("designer-shelf-use", () =>
    attempt(async () => {
      const answer = await fetch(ASSEMBLY, { signal: AbortSignal.timeout(LIMIT_MS) }).catch(() => undefined);
      if (!answer?.ok) throw new Refusal("Místní sestava není dostupná.");
      const { name, document } = await answer.json();
      await join(() => openNew({ name, document }));
      box.close();
    }),
  );
  // Asked for only where it would be offered: most installations have none, and each answer of that kind looks like an error.
  onShow("designer", () => void offer());

  async function offer() {
    const answer = await fetch(ASSEMBLY, { method: "HEAD" }).catch(() => undefined);
    const isThere = answer?.ok && answer.headers.get("content-type")?.includes("application/json");
    opener.hidden = !isThere;
  }
}
