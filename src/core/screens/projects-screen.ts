/** The home of the app: every project as a card, with its sub-projects beside it. */
import { counted } from "../../core/model/phrases.ts";
import { matchesQuery } from "../model/text-search.ts";
import type { ListedProject } from "../model/types.ts";
import { confirmDialog } from "../platform/dialogs.ts";
import { byId, input, make, own } from "../platform/elements.ts";
import type { Session } from "../session/session.ts";
import type { ProjectRepository, QuietStore } from "../store/projects.ts";
import { cardMenu, type MenuAction } from "./card-menu.ts";
import type { CardPictures } from "./card-pictures.ts";
import { type NameDialog, storedProject } from "./name-dialog.ts";
import { projectCard } from "./project-card.ts";

interface ProjectsScreenHost {
  session: Session;
  repository: ProjectRepository;
  quietStore: QuietStore;
  pictures: CardPictures;
  names: NameDialog;
}

/** A root project with its sub-projects, and what shows them. */
interface Group {
  root: ListedProject;
  element: HTMLElement;
  subProjects: { record: ListedProject; row: HTMLElement }[];
}

export function setupProjectsScreen({ session, repository, quietStore, pictures, names }: ProjectsScreenHost): void {
  // What is on the screen now. `show` replaces it as a whole, and `filter` works on it without
  // reading the store.
  let groups: Group[] = [];

  const refreshProjects = () => show(repository);

  // Draws the list from the given store. When that list is incomplete, it draws what there is and
  // then runs once more with `quietStore`, so the cards appear early and are replaced later.
  async function show(store: Pick<ProjectRepository, "list">) {
    const { projects, isComplete } = await store.list();
    // Has to precede `group`, since new cards register themselves for pictures while they are
    // built.
    pictures.forgetAll();
    groups = families(projects).map(group);
    byId("project-list").replaceChildren(...groups.map(({ element }) => element));
    filter();
    // Not awaited: callers go on once the first list is drawn. If the second reading fails, that
    // first list simply stays.
    if (!isComplete) void show(quietStore).catch(() => {});
  }

  /** Only hides and shows: typing must not wait for the store, nor for new cards. */
  function filter() {
    const query = input("project-search").value.trim();
    let listed = 0;
    for (const { root, element, subProjects } of groups) {
      // A match on the root shows all its sub-projects. Otherwise only the matching rows show, and
      // one of them is enough to keep the group, root card included. If just one of two
      // sub-projects matches, the root and that one row remain.
      const rootMatches = matchesQuery(query, root.name);
      let found = rootMatches;
      for (const { record, row } of subProjects) {
        row.hidden = !rootMatches && !matchesQuery(query, record.name);
        found ||= !row.hidden;
      }
      element.hidden = !found;
      if (found) listed++;
    }
    // Counts roots and sub-projects alike: a root with two sub-projects and a root with none make
    // 0 + 1 + 2 + 1 + 0 = 4.
    const records = groups.reduce((sum, { subProjects }) => sum + 1 + subProjects.length, 0);
    byId("projects-empty").hidden = records > 0;
    // Shown only if there are projects and none of them matches; an app without projects shows
    // `projects-empty` instead.
    byId("search-empty").hidden = records === 0 || listed > 0;
    // One project needs no search. The row still stays while there is text in it, or the person
    // could not clear a query that hides everything.
    byId("project-search-row").hidden = records < 2 && !query;
  }

  function group([root, children]: [ListedProject, ListedProject[]]): Group {
    const element = make("div", "project-group");
    const card = projectCard(root, pictures, `Otevřít ${root.name}`, () => session.openProject(root.id));
    card.append(projectMenu(root, children.length));
    element.append(card);

    const subProjects = children.map((record) => ({ record, row: subProjectRow(record) }));
    // A root without sub-projects gets no strip; its first one is added through the card's menu.
    if (children.length) {
      element.classList.add("has-subs");
      element.append(strip(root, subProjects));
    }
    return { root, element, subProjects };
  }

  function strip(root: ListedProject, subProjects: Group["subProjects"]): HTMLElement {
    const add = make("button", "", "＋ Podprojekt");
    // Two existing sub-projects make the next index 3. The number is only a proposal for the name,
    // so gaps left by removed ones do not matter.
    add.onclick = () => names.newSubProject(root, subProjects.length + 1);
    const head = make("div", "subs-head");
    head.append(make("span", "", `Podprojekty / platy (${subProjects.length})`), add);
    const element = make("div", "subs");
    element.append(head, ...subProjects.map(({ row }) => row));
    return element;
  }

  function subProjectRow(record: ListedProject): HTMLElement {
    const details = `${counted(record.bodyCount, "part")} · ${new Date(record.updatedAt).toLocaleDateString("cs-CZ")}`;
    const open = make("button", "sub-open");
    open.append(own(make("b", "", record.name)), make("small", "", details));
    open.onclick = () => session.run(() => session.openProject(record.id));
    const row = make("div", "sub");
    // The zero only tells `askToRemove` to use the text without sub-projects; the adding action is
    // left out for a record with a parent.
    row.append(open, projectMenu(record, 0));
    return row;
  }

  function projectMenu(record: ListedProject, children: number): HTMLElement {
    const addSubProject: MenuAction = {
      label: "＋ Podprojekt",
      act: () => names.newSubProject(record, children + 1),
    };
    // The test is on `parentId`, not on where the record is drawn. A child whose root is gone gets
    // a card like a root, yet its menu offers no sub-project.
    return cardMenu(`Akce projektu ${record.name}`, () => [
      ...(record.parentId ? [] : [addSubProject]),
      { label: "Přejmenovat", act: () => names.rename(record) },
      { label: "Kopie", act: () => void session.run(() => copy(record)) },
      { label: "Uložit do knihovny", act: () => void session.run(() => saveToLibrary(record)) },
      { label: "Smazat", danger: true, act: () => askToRemove(record, children) },
    ]);
  }

  // Flushes first, then reads the full record, as the listed one carries no document. The parent
  // is kept, so the copy of a sub-project joins the same group; the copy of a root comes without
  // its sub-projects.
  async function copy({ id }: ListedProject) {
    await session.flush();
    const { name, parentId, document, thumbnail, thumbnailVersion } = await storedProject(repository, id);
    const made = await repository.create({ name, parentId, document, thumbnail, thumbnailVersion });
    await refreshProjects();
    session.toast(`Vytvořena kopie: ${made.name}`);
  }

  async function saveToLibrary({ id }: ListedProject) {
    await session.flush();
    await repository.saveToLibrary(id);
    session.toast("Kopie projektu uložena do Knihovny");
  }

  // `children` only chooses the wording of the warning; the removal itself is the same call with
  // the root's id.
  function askToRemove({ id, name }: ListedProject, children: number) {
    const what = children
      ? `Smaže se tento projekt včetně jeho podprojektů (${children}) a uložených verzí. Stažené zálohy zůstanou zachované, podprojekty v záloze projektu ale nejsou.`
      : "Smaže se tento projekt včetně jeho uložených verzí. Stažené zálohy zůstanou zachované.";
    const remove = async () => {
      await session.flush();
      await repository.remove(id);
      const open = session.getProject();
      // The open project also closes when its parent was removed. With "b" open under "a",
      // removing "a" finds "a" in ["b", "a"].
      if (open && [open.id, open.parentId].includes(id)) await session.closeProject();
      await refreshProjects();
    };
    confirmDialog(`Smazat „${name}“?`, what, remove, "Smazat projekt");
  }

  input("project-search").addEventListener("input", filter);
  session.onShow("projects", refreshProjects);
}

/** Roots in the order of the list, each with its children. A child whose root is gone stands for itself. */
function families(records: readonly ListedProject[]): [ListedProject, ListedProject[]][] {
  // Each id gets its list before any child is sorted in, so a child listed ahead of its root still
  // finds it.
  const children = new Map(records.map(({ id }) => [id, [] as ListedProject[]]));
  // Undefined both for a record without a parent and for one whose parent is not in the list; the
  // last step takes either as a root.
  const familyOf = ({ parentId }: ListedProject) => (parentId ? children.get(parentId) : undefined);
  for (const record of records) familyOf(record)?.push(record);
  // For a, b under a, and c under a missing x, the result is [a, [b]] and [c, []].
  return records.filter((record) => !familyOf(record)).map((root) => [root, children.get(root.id) ?? []]);
}
