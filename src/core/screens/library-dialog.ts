/** Saves chosen parts of the open project into the library, or changes the name and tags of an item. */
import type { Body, ListedItem } from "../model/types.ts";
import { openDialog } from "../platform/dialogs.ts";
import { button, byId, dialog, input, make, own } from "../platform/elements.ts";
import type { Session } from "../session/session.ts";
import { withOtherWindow } from "../store/other-window.ts";
import type { ProjectRepository } from "../store/projects.ts";

/**
 * One form serves two jobs. `edit` opens it for an existing item and `saveParts` for parts of the
 * open project; the shared variable `edited` tells `submit` which of the two is under way.
 */
export function setupLibraryDialog(
  session: Session,
  repository: ProjectRepository,
  editor: { selectedId(): string | undefined } | undefined,
) {
  // Undefined means that new parts are being saved. Both openers set it before they call `open`,
  // which already reads it for `data-about`.
  let edited: ListedItem | undefined;

  function open(title: string, name: string, tags: readonly string[], parts: readonly Body[]) {
    byId("library-edit-title").textContent = title;
    input("library-name").value = name;
    input("library-labels").value = tags.join(", ");
    // Rows of the last opening go first, otherwise `chosenParts` would also find their checked
    // boxes.
    for (const row of document.querySelectorAll("#library-parts label")) row.remove();
    byId("library-parts").append(...parts.map(partRow));
    // `edit` passes no parts, so changing an item shows just the name and the tags.
    byId("library-parts").hidden = parts.length === 0;
    dialog("library-edit").dataset.about = edited?.id ?? name;
    openDialog(dialog("library-edit"));
  }

  function partRow({ id, name }: Body): HTMLElement {
    const box = make("input");
    box.type = "checkbox";
    // The id travels in the value of the box; `chosenParts` reads it back from there.
    box.value = id;
    box.checked = id === editor?.selectedId();
    const row = own(make("label", "check"));
    row.append(box, name);
    return row;
  }

  function submit(event: Event) {
    event.preventDefault();
    const name = input("library-name").value.trim();
    const tags = tagsOf(input("library-labels").value);
    const bodies = chosenParts();
    if (!name) return session.toast("Zadej název položky.");
    if (!edited && !bodies.length) return session.toast("Vyber alespoň jeden díl.");
    // `edited` is handed over as an argument, so that opening the dialog for something else during
    // the write cannot change which item is written.
    void store(edited, name, tags, bodies);
  }

  // Filters the bodies of the project by the checked ids, so the result keeps the project's order,
  // and an id the project no longer has drops out. Without an open project the result is empty.
  function chosenParts(): Body[] {
    const boxes = [...document.querySelectorAll<HTMLInputElement>("#library-parts input:checked")];
    const ids = new Set(boxes.map(({ value }) => value));
    return session.getProject()?.document.bodies.filter(({ id }) => ids.has(id)) ?? [];
  }

  async function store(item: ListedItem | undefined, name: string, tags: string[], bodies: Body[]) {
    const save = button("library-save");
    save.disabled = true;
    await session.run(async () => {
      if (item) await edit(item, { name, tags });
      else await repository.storeLibraryParts({ name, tags, bodies });
      // Reached only after the write succeeded; if it throws, the dialog stays open with what was
      // typed.
      dialog("library-edit").close();
      if (session.screen() === "library") await session.refresh("library");
      session.toast("Položka uložena do Knihovny.");
    });
    save.disabled = false;
  }

  async function edit(shown: ListedItem, edited: Labels) {
    const { id } = shown;
    // The item is listed again because it may have changed since its card was drawn. If it is no
    // longer listed, the shown state stands in for the stored one.
    const stored = (await repository.listLibrary()).find((item) => item.id === id) ?? shown;
    const { name, tags } = withOtherWindow(`l:${id}`, { edited, shown: labelsOf(shown), stored: labelsOf(stored) });
    await repository.editLibraryItem(id, name, tags);
  }

  byId("library-form").addEventListener("submit", submit);

  return {
    edit(item: ListedItem) {
      edited = item;
      open("Upravit položku", item.name, item.tags, []);
    },
    saveParts() {
      const project = session.getProject();
      if (!project?.document.bodies.length) return session.toast("Nejdřív vytvoř nebo otevři díl.");
      edited = undefined;
      const { bodies } = project.document;
      const selected = bodies.find(({ id }) => id === editor?.selectedId());
      open("Uložit díly do Knihovny", selected?.name ?? project.name, [], bodies);
    },
  };
}

type Labels = Pick<ListedItem, "name" | "tags">;
const labelsOf = ({ name, tags }: Labels): Labels => ({ name, tags });

/**
 * Splits at commas, trims, lowers the case the Czech way, and drops blanks and repeats. " Box,
 * box,,Víčko" gives ["box", "víčko"], in the order of first appearance.
 */
const tagsOf = (labels: string): string[] => [
  ...new Set(
    labels
      .split(",")
      .map((tag) => tag.trim().toLocaleLowerCase("cs"))
      .filter(Boolean),
  ),
];
