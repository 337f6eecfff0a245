/**
 * The one open project and its saving. An edit is unsaved until a save that covers it has succeeded. One write runs at a
 * time; a refused one is not repeated by itself, since the project may have been changed in another window.
 */
import { Refusal, sentenceOf } from "../model/refusal.ts";
import { sameDocument, withKnownParts } from "../model/same-document.ts";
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
}

export type SaveLoop = ReturnType<typeof createSaveLoop>;

export function createSaveLoop(store: ProjectStore, { changed, failed }: SaveLoopEvents) {
  let project: ProjectRecord | undefined;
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
      try {
        // Without the name: two devices may each have a project of this name, and a save that sends it renames one of them.
        const answer = await store.save(saved.id, saved.revision, { document: saved.document });
        if (project !== saved) continue;
        takeOver(saved, answer);
        savedSequence = covered;
        refusal = undefined;
      } catch (error) {
        if (project === saved) refusal = { message: sentenceOf(error), sequence };
        throw error;
      } finally {
        changed();
      }
    }
  }

  async function rename(name: string) {
    while (isBusy()) await flush();
    const renamed = project;
    if (!renamed) return;
    const answer = store.save(renamed.id, renamed.revision, { name });
    // Whoever waits to save edits must not fail because of the name.
    await Promise.all([answer, write(answer.then((saved) => takeOver(renamed, saved)).catch(() => {}))]);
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
    if (project !== before.project || sequence !== before.sequence || isBusy()) {
      await keepEdits(before.project);
      return false;
    }
    if (!stored) {
      replace(undefined);
      return true;
    }
    const isNew = stored.revision !== project.revision;
    Object.assign(project, stored, { document: withKnownParts(stored.document, project.document) });
    changed();
    return isNew;
  }

  /** Somebody edited in the meantime. The later edits stand, and what they replace becomes a saved version. */
  async function keepEdits(edited: ProjectRecord) {
    let stored: ProjectRecord | undefined;
    do {
      await writing?.catch(() => {});
      stored = await store.get(edited.id);
    } while (writing !== undefined);
    // Only the next revision is sure to be the other device's. After any other the save reports the conflict.
    if (project !== edited || !isUnsaved() || stored?.revision !== edited.revision + 1) return;
    takeOver(edited, stored);
    await flush().catch(failed);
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
