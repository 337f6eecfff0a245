import { counted } from "../../core/model/phrases.ts";
import type { ListedVersion } from "../model/types.ts";
import { openDialog } from "../platform/dialogs.ts";
import { byId, dialog, make } from "../platform/elements.ts";
import type { Session } from "./session.ts";

/** Lists the earlier states of the open project. Going back to one is an edit, so the present state becomes a version. */
export async function openSavedVersions(session: Session): Promise<void> {
  await session.flush();
  const project = session.getProject();
  if (!project) return;
  const versions = await session.savedVersions(project.id);
  byId("recovery-empty").hidden = versions.length > 0;
  byId("recovery-list").replaceChildren(...versions.map((version) => versionButton(session, project.id, version)));
  openDialog(dialog("recovery-dialog"));
}

function versionButton(session: Session, project: string, version: ListedVersion): HTMLButtonElement {
  const savedAt = new Date(version.savedAt).toLocaleString("cs-CZ");
  const text = `${savedAt} · ${counted(version.bodyCount, "solid")}`;
  const item = make("button", "recovery-item", version.source === "sync" ? `${text} · z druhého zařízení` : text);
  item.onclick = async () => {
    item.disabled = true;
    await session.run(async () => {
      session.editDocument(await session.savedVersion(project, version));
      await session.showProjectDocument();
      await session.flush();
      dialog("recovery-dialog").close();
      session.toast("Starší verze obnovena. Předchozí stav je uložený ve verzích.");
    });
    item.disabled = false;
  };
  return item;
}
