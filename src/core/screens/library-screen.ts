/** The parts library: copies of whole projects and of chosen parts, found by name and tags. */
import { Refusal } from "../model/refusal.ts";
import { matchesQuery } from "../model/text-search.ts";
import type { Bodies, LibraryItem, ListedItem } from "../model/types.ts";
import { define } from "../platform/commands.ts";
import { confirmDialog } from "../platform/dialogs.ts";
import { byId, input, make, own } from "../platform/elements.ts";
import type { Session } from "../session/session.ts";
import type { ProjectRepository } from "../store/projects.ts";
import { cardMenu, type MenuAction } from "./card-menu.ts";
import type { CardPictures } from "./card-pictures.ts";
import { setupLibraryDialog } from "./library-dialog.ts";
import { projectCard } from "./project-card.ts";

/** What the library needs of an editor that can show the model. */
interface PartsEditor {
  /**
   * The id of the body that `library-dialog.ts` checks in advance and takes the proposed name
   * from.
   */
  selectedId(): string | undefined;
  insertParts(bodies: Bodies): void;
}

interface LibraryScreenHost {
  session: Session;
  repository: ProjectRepository;
  pictures: CardPictures;
  editor: PartsEditor | undefined;
}

export function setupLibraryScreen({ session, repository, pictures, editor }: LibraryScreenHost): void {
  const dialog = setupLibraryDialog(session, repository, editor);
  // Items paired with their cards. A refresh replaces the whole list; `filter` only toggles
  // `hidden` on the cards in it.
  let entries: { item: ListedItem; card: HTMLElement }[] = [];
  // Lives outside `refreshLibrary`, so the choice of tags outlasts a redraw of the list.
  const chosenTags = new Set<string>();

  async function refreshLibrary() {
    const items = await repository.listLibrary();
    // Must come before the new cards are made: building a card may register it for a picture, and
    // a later `forgetAll` would drop that registration too. The old cards stay on the screen until
    // the new list has been read.
    pictures.forgetAll();
    entries = items.map((item) => ({ item, card: libraryCard(item) }));
    byId("library-list").replaceChildren(...entries.map(({ card }) => card));
    showTags();
    filter();
  }

  function showTags() {
    const tags = [...new Set(entries.flatMap(({ item }) => item.tags))].sort();
    // A chosen tag that no item carries any more would hide every card, and there would be no
    // button left to switch it off.
    for (const tag of chosenTags) if (!tags.includes(tag)) chosenTags.delete(tag);
    byId("library-tags").replaceChildren(...tags.map(tagButton));
  }

  function tagButton(tag: string): HTMLButtonElement {
    const button = own(make("button", "", tag));
    const show = () => {
      button.ariaPressed = String(chosenTags.has(tag));
      button.classList.toggle("active", chosenTags.has(tag));
    };
    button.onclick = () => {
      // `delete` returns false for a tag that was not chosen, and only then is it added, so one
      // line switches both ways.
      if (!chosenTags.delete(tag)) chosenTags.add(tag);
      show();
      filter();
    };
    show();
    return button;
  }

  function filter() {
    const query = input("library-query").value.trim();
    for (const { item, card } of entries) {
      // An item needs all the chosen tags, not just one of them. With none chosen, `every` is true
      // and the query alone decides.
      const hasTags = [...chosenTags].every((tag) => item.tags.includes(tag));
      card.hidden = !hasTags || !matchesQuery(query, item.name, item.tags);
    }
    byId("library-filter").hidden = entries.length === 0;
    byId("library-empty").hidden = entries.length > 0;
    // An empty library and a search without a result have separate messages. With three items, all
    // hidden, only this one shows; with no items, only `library-empty` does.
    byId("library-no-match").hidden = entries.length === 0 || entries.some(({ card }) => !card.hidden);
  }

  function libraryCard(item: ListedItem): HTMLElement {
    const card = projectCard(item, pictures, `Otevřít kopii projektu ${item.name}`, () => openCopy(item));
    card.append(
      cardMenu(`Akce položky ${item.name}`, () => [
        ...insertAction(item),
        { label: "Název a štítky", act: () => dialog.edit(item) },
        { label: "Odebrat", spoken: `Odebrat z Knihovny ${item.name}`, danger: true, act: () => askToRemove(item) },
      ]),
    );
    return card;
  }

  // Gives a list of one action or none, so that the menu can spread it in without a check of its
  // own. Inserting needs both an open project and an editor.
  function insertAction(item: ListedItem): MenuAction[] {
    const project = session.getProject();
    if (!project || !editor) return [];
    const insert = async () => {
      // The stored item is awaited before `insertParts` is called, so an item that has gone leaves
      // the project as it was.
      editor.insertParts((await storedItem(item)).document.bodies);
      await session.flush();
      await session.show("editor");
    };
    return [{ label: `Vložit do projektu ${project.name}`, act: () => void session.run(insert) }];
  }

  async function openCopy(item: ListedItem) {
    await session.flush();
    // The list entry has no document to open, so the full item is read first. An item without a
    // picture gets null and version 0.
    const { name, document, thumbnail = null, thumbnailVersion = 0 } = await storedItem(item);
    await session.openNew({ name, document, thumbnail, thumbnailVersion });
  }

  /** Another device may have removed the item; its card then goes too. */
  async function storedItem({ id }: ListedItem): Promise<LibraryItem> {
    const item = await repository.getLibraryItem(id);
    if (item) return item;
    // The list is redrawn before the throw, and the throw then stops `openCopy` or the insertion
    // that asked for the item.
    await refreshLibrary();
    throw new Refusal("Položka už v Knihovně není.");
  }

  function askToRemove({ id, name }: ListedItem) {
    const remove = async () => {
      await repository.removeFromLibrary(id);
      await refreshLibrary();
    };
    confirmDialog(`Odebrat „${name}“?`, "Smaže se uložená kopie v Knihovně.", remove, "Odebrat z Knihovny");
  }

  input("library-query").addEventListener("input", filter);
  define("saveToLibrary", { run: dialog.saveParts });
  define("insertFromLibrary", { run: () => session.visit("library") });
  session.onShow("library", refreshLibrary);
}
