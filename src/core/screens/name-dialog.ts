/** The dialog that gives a new or an old project its name. */

import { Refusal } from "../model/refusal.ts";
import type { ProjectRecord } from "../model/types.ts";
import { openDialog } from "../platform/dialogs.ts";
import { button, byId, dialog, input } from "../platform/elements.ts";
import { inLanguage } from "../platform/i18n.ts";
import type { Session } from "../session/session.ts";
import { withOtherWindow } from "../store/other-window.ts";
import type { ProjectRepository } from "../store/projects.ts";

/**
 * All that differs between the uses of the one dialog: its texts, the proposed name, and what
 * happens with the name once submitted.
 */
interface Naming {
  title: string;
  name: string;
  submit: string;
  act(name: string): Promise<unknown>;
}

export type NameDialog = ReturnType<typeof setupNameDialog>;

type NamedProject = Pick<ProjectRecord, "id" | "name">;

export function setupNameDialog(session: Session, repository: ProjectRepository) {
  // Set by the latest `ask`. The submit listener is attached once and finds its task here, so
  // nothing can be submitted before the first `ask`.
  let naming: Naming | undefined;

  function ask(next: Naming) {
    naming = next;
    byId("name-title").textContent = next.title;
    button("name-submit").textContent = next.submit;
    input("project-name-input").value = next.name;
    dialog("name-dialog").dataset.about = next.title;
    openDialog(dialog("name-dialog"));
  }

  byId("name-form").addEventListener("submit", async (event) => {
    event.preventDefault();
    const name = input("project-name-input").value.trim();
    const submit = button("name-submit");
    // A name of blanks only is ignored without a message. The disabled button doubles as the mark
    // that an earlier submission is still running.
    if (!naming || !name || submit.disabled) return;
    // Taken out before the first await, so that a later `ask` cannot swap the action under a
    // running submission.
    const { act } = naming;
    submit.disabled = true;
    await session.run(async () => {
      await session.flush();
      await act(name);
    });
    submit.disabled = false;
  });

  /** The dialog closes between the two steps, so that a second press cannot make a second project. */
  async function create(name: string, parentId: string | null, screen: "editor" | "photo") {
    const { id } = await repository.create({ name, parentId });
    dialog("name-dialog").close();
    await session.openProject(id, screen);
  }

  return {
    newProject() {
      // Read when the dialog opens, not when it is submitted: a project begun on the photo screen
      // opens there, from elsewhere it opens in the editor.
      const screen = session.screen() === "photo" ? "photo" : "editor";
      ask({
        title: "Nový projekt",
        name: inLanguage("Nový projekt"),
        submit: "Vytvořit a otevřít",
        act: (name) => create(name, null, screen),
      });
    },
    // `index` serves only the proposed name, so 3 proposes "Plate 3"; the person may type another.
    newSubProject(root: NamedProject, index: number) {
      ask({
        title: `Nový podprojekt (${root.name})`,
        name: `Plate ${index}`,
        submit: "Vytvořit a otevřít",
        act: (name) => create(name, root.id, "editor"),
      });
    },
    rename({ id, name }: NamedProject) {
      ask({
        title: "Přejmenovat projekt",
        name,
        submit: "Uložit název",
        async act(typed) {
          // Reads the project again, because the name in the list may be out of date.
          // `withOtherWindow` gets the typed name, the name the dialog started from and the one
          // stored now, and its answer is what gets saved.
          const stored = await storedProject(repository, id);
          const names = { edited: { name: typed }, shown: { name }, stored: { name: stored.name } };
          const { name: newName } = withOtherWindow(`p:${id}`, names);
          // The open project is renamed through the session, which holds it. Any other is saved
          // directly, with the revision just read.
          if (session.getProject()?.id === id) await session.renameProject(newName);
          else await repository.save(id, stored.revision, { name: newName });
          // Comes after the save, so a refused or failed one leaves the dialog open with the typed
          // name.
          dialog("name-dialog").close();
          await session.refresh("projects");
        },
      });
    },
  };
}

/** The project as it is stored now; another window or device may have removed it since it was listed. */
export async function storedProject(repository: ProjectRepository, id: string): Promise<ProjectRecord> {
  const project = await repository.get(id);
  if (!project) throw new Refusal("Projekt už neexistuje.");
  return project;
}
