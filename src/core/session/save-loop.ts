/**
 * The one open project and its saving. An edit is unsaved until a save that covers it has succeeded. One write runs at a
 * time. When another window or device has saved meanwhile, the edits of both go into the next state.
 */
import { joinModels } from "../model/document-join.ts";
import { Refusal, sentenceOf } from "../model/refusal.ts";
import { sameDocument, withKnownParts } from "../model/same-document.ts";
import type { Dispute } from "../model/three-way-join.ts";
import type { ProjectDocument, ProjectRecord } from "../model/types.ts";

const SAVE_DELAY_MS = 350;

type SavedState = Pick<ProjectRecord, "name" | "revision" | "updatedAt">;

export interface ProjectStore {
  get(id: string): Promise<ProjectRecord | undefined>;
  save(id: string, revision: number, patch: { document?: ProjectDocument; name?: string }): Promise<SavedState>;
}

interface SaveLoopEvents {
  /** The open project, its name or the state of its saving has changed. */
  changed(): void;
  /** A save that nobody waits for has failed. */
  failed(error: unknown): void;
  /** The stored project holds edits from elsewhere that the open one lacks; of those that met, `disputes` name what gave way. */
  joined(disputes: readonly Dispute[]): void;
}

interface Save {
  readonly patch: Parameters<ProjectStore["save"]>[2];
  readonly disputes?: readonly Dispute[];
}

export type SaveLoop = ReturnType<typeof createSaveLoop>;

export function createSaveLoop(store: ProjectStore, { changed, failed, joined }: SaveLoopEvents) {
  let project: ProjectRecord | undefined;
  /** What the stored document and the open one both go back to. */
  let common: ProjectDocument | undefined;
  let sequence = 0;
  let savedSequence = 0;
  let refusal: { message: string; sequence: number } | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let writing: Promise<void> | undefined;

  const isUnsaved = () => sequence !== savedSequence;
  const isBusy = () => isUnsaved() || writing !== undefined;

  /** From here on `next` is the open project; unsaved edits of the one before are forgotten. */
  function replace(next: ProjectRecord | undefined) {
    clearTimeout(timer);
    project = next;
    common = next?.document;
    sequence = savedSequence = 0;
    refusal = undefined;
    changed();
  }

  function edit(document: ProjectDocument) {
    if (!project || sameDocument(document, project.document)) return;
    project.document = document;
    sequence++;
    clearTimeout(timer);
    timer = setTimeout(() => flush().catch(failed), SAVE_DELAY_MS);
    changed();
  }

  /** Saves what is unsaved; fails with the store's reason. */
  async function flush(): Promise<void> {
    clearTimeout(timer);
    while (writing !== undefined) await writing;
    if (project && isUnsaved()) await write(saveEdits());
  }

  /** Edits made during a save are saved right after it, with the revision that it gave. */
  async function saveEdits() {
    while (project && isUnsaved()) {
      const saved = project;
      const covered = sequence;
      const { document } = saved;
      try {
        // Without the name: two devices may each have a project of this name, and a save that sends it renames one of them.
        const disputes = await saveOnTop(saved, (stored) => {
          if (!stored) return { patch: { document } };
          const joint = joinModels({ common, later: document, earlier: stored.document });
          return { patch: { document: joint.document }, disputes: joint.disputes };
        });
        if (project !== saved) continue;
        common = document;
        savedSequence = covered;
        refusal = undefined;
        if (disputes) joined(disputes);
      } catch (error) {
        if (project === saved) refusal = { message: sentenceOf(error), sequence };
        throw error;
      } finally {
        changed();
      }
    }
  }

  /**
   * Saves what `make` says, on top of whatever another window has stored meanwhile. Then the open project keeps its revision:
   * the tools lack that part until `refresh`, and the next save is joined as well.
   */
  async function saveOnTop(
    saved: ProjectRecord,
    make: (stored?: ProjectRecord) => Save,
  ): Promise<readonly Dispute[] | undefined> {
    let stored: ProjectRecord | undefined;
    for (;;) {
      const { patch, disputes = [] } = make(stored);
      try {
        const answer = await store.save(saved.id, stored?.revision ?? saved.revision, patch);
        if (project === saved) takeOver(saved, stored ? { ...answer, revision: saved.revision } : answer);
        return stored && disputes;
      } catch (error) {
        if (!(error instanceof Refusal) || error.reason !== "stale") throw error;
        stored = await store.get(saved.id);
        if (!stored) throw error;
      }
    }
  }

  async function rename(name: string) {
    while (isBusy()) await flush();
    const renamed = project;
    if (!renamed) return;
    const renaming = saveOnTop(renamed, () => ({ patch: { name } }));
    // Whoever waits to save edits must not fail because of the name.
    await Promise.all([renaming, write(renaming.then(() => {}).catch(() => {}))]);
    if (await renaming) joined([]);
    changed();
  }

  function write(task: Promise<void>): Promise<void> {
    writing = task.finally(() => {
      writing = undefined;
    });
    return writing;
  }

  /** The person can go on editing while the next project is read: those edits are saved before it takes the place. */
  async function open(id: string) {
    let next: ProjectRecord | undefined;
    let before: number;
    do {
      await flush();
      before = sequence;
      next = await store.get(id);
    } while (sequence !== before || isUnsaved());
    if (!next) throw new Refusal("Projekt už neexistuje.");
    replace(next);
  }

  /**
   * After the stored state was changed from elsewhere: takes it over. The open project stays the same record, and its
   * document keeps the parts that are unchanged. True when the open project is another now, or none.
   */
  async function refresh(): Promise<boolean> {
    const before = { project, sequence };
    if (!before.project) return false;
    const stored = await store.get(before.project.id);
    // Whatever is being edited is joined when it is saved.
    if (project !== before.project || sequence !== before.sequence || isBusy()) return false;
    if (!stored) {
      replace(undefined);
      return true;
    }
    const isNew = stored.revision !== project.revision;
    Object.assign(project, stored, { document: withKnownParts(stored.document, project.document) });
    common = project.document;
    changed();
    return isNew;
  }

  /** Gives up unsaved edits for the stored state. */
  async function revert() {
    clearTimeout(timer);
    await writing?.catch(() => {});
    if (project) replace(await store.get(project.id));
  }

  return {
    get project() {
      return project;
    },
    get state(): "saved" | "pending" | "refused" {
      if (!isUnsaved()) return "saved";
      return refusal?.sequence === sequence ? "refused" : "pending";
    },
    /** Why the last save failed, until one succeeds. */
    get refusal() {
      return refusal?.message;
    },
    replace,
    edit,
    flush,
    rename,
    open,
    refresh,
    revert,
  };
}

/** The same record object stays the open project: tools tell projects apart by it. */
function takeOver(project: ProjectRecord, { name, revision, updatedAt }: SavedState) {
  Object.assign(project, { name, revision, updatedAt });
}
