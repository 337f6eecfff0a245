/**
 * Everything a person models on this device. The work is done in a worker: a large project with its saved versions takes
 * half a second to read and write, and the person goes on drawing meanwhile.
 */
import { changesOf } from "../model/document-changes.ts";
import type { Preferences } from "../model/preferences.ts";
import type {
  Bodies,
  LibraryItem,
  ListedItem,
  ListedProject,
  ListedVersion,
  ProjectDocument,
  ProjectRecord,
} from "../model/types.ts";
import { createWorkerClient, type WorkerLife } from "../platform/worker-requests.ts";
import { homeOfDatabases } from "./lost-databases.ts";
import { regaining } from "./projects-db.ts";

type Thumbnail = Pick<ProjectRecord, "thumbnail" | "thumbnailVersion">;
export type NewProject = Partial<Pick<ProjectRecord, "id" | "name" | "parentId" | "document"> & Thumbnail>;
export type NewParts = { id?: string; name: string; tags: readonly string[]; bodies: Bodies };
export type ProjectPatch = Partial<Omit<ProjectRecord, "id" | "revision" | "updatedAt">>;

export interface ProjectList {
  /** Roots and sub-projects together, the last changed first. */
  projects: ListedProject[];
  /** False while projects of an earlier version of the app are being put in order: the next list has more of them. */
  isComplete: boolean;
}

/** Each operation that writes is one transaction and answers only after its commit. */
export interface ProjectRepository {
  list(): Promise<ProjectList>;
  get(id: string): Promise<ProjectRecord | undefined>;
  /** A project as it is listed, read anew from its record. */
  card(id: string): Promise<ListedProject | undefined>;
  /** The earlier states of a project, the newest first. */
  savedVersions(id: string): Promise<readonly ListedVersion[]>;
  /** The document of a saved version, if it can still be used. */
  savedVersion(id: string, version: ListedVersion): Promise<ProjectDocument | undefined>;
  create(project: NewProject): Promise<ListedProject>;
  /** Refuses when the project was changed since the caller read it at `revision`. */
  save(id: string, revision: number, patch: ProjectPatch): Promise<ListedProject>;
  /** Keeps a picture of the entry as it was listed; false when the entry has changed since. */
  cacheThumbnail(entry: ListedState, thumbnail: string | null, thumbnailVersion: number): Promise<boolean>;
  /** Removes a project with its sub-projects. */
  remove(id: string): Promise<void>;
  listLibrary(): Promise<ListedItem[]>;
  saveToLibrary(projectId: string): Promise<void>;
  storeLibraryParts(parts: NewParts): Promise<void>;
  editLibraryItem(id: string, name: string, tags: readonly string[]): Promise<void>;
  getLibraryItem(id: string): Promise<LibraryItem | undefined>;
  removeFromLibrary(id: string): Promise<void>;
  settings(): Promise<Preferences>;
  saveSettings(preferences: unknown): Promise<Preferences>;
  /** The project to open again, where the small settings had no room for it. */
  opened(): Promise<string | undefined>;
  keepOpened(id: string | undefined): Promise<void>;
  /** Takes over, once, the list of parts that the first version of the app kept as a text; true when there was one. */
  migrate(firstModel: string | null): Promise<boolean>;
}

/** What tells the listed state of a project or a library item from later ones. */
type ListedState = Pick<ProjectRecord, "id" | "revision"> | Pick<LibraryItem, "id" | "savedAt">;

export interface StoreRequest {
  operation: keyof ProjectRepository;
  given: readonly unknown[];
}

/** A store that cannot be opened says so at the first operation. */
export function openRepository(): ProjectRepository {
  const ask = storeWorker();
  /** The document that was read or saved last, so that a save sends only what has changed since. */
  let known: Pick<ProjectRecord, "id" | "revision" | "document"> | undefined;
  return {
    list: ask("list"),
    async get(id) {
      const project = await ask("get")(id);
      if (project) known = { id, revision: project.revision, document: project.document };
      return project;
    },
    card: ask("card"),
    savedVersions: ask("savedVersions"),
    savedVersion: ask("savedVersion"),
    // When an answer is lost, the same is asked for again, and must not be made twice.
    create: (project) => ask("create")({ ...project, id: crypto.randomUUID() }),
    async save(id, revision, patch) {
      const before = known?.id === id && known.revision === revision ? known.document : undefined;
      const document = patch.document ?? before;
      const changes = patch.document && { document: changesOf(patch.document, before) as ProjectDocument };
      const saved = await ask("save")(id, revision, { ...patch, ...changes });
      if (document) known = { id, revision: saved.revision, document };
      return saved;
    },
    cacheThumbnail: ask("cacheThumbnail"),
    remove: ask("remove"),
    listLibrary: ask("listLibrary"),
    saveToLibrary: ask("saveToLibrary"),
    storeLibraryParts: (parts) => ask("storeLibraryParts")({ ...parts, id: crypto.randomUUID() }),
    editLibraryItem: ask("editLibraryItem"),
    getLibraryItem: ask("getLibraryItem"),
    removeFromLibrary: ask("removeFromLibrary"),
    settings: ask("settings"),
    saveSettings: ask("saveSettings"),
    opened: ask("opened"),
    keepOpened: ask("keepOpened"),
    migrate: ask("migrate"),
  };
}

/** For work that nobody waits for. It has a worker of its own, so that it never stands before what a person has asked for. */
export function openQuietStore() {
  const ask = storeWorker({ rest: 10_000 });
  return {
    list: ask("list"),
    get: ask("get"),
    getLibraryItem: ask("getLibraryItem"),
    cacheThumbnail: ask("cacheThumbnail"),
  };
}
export type QuietStore = ReturnType<typeof openQuietStore>;

function storeWorker(life?: WorkerLife) {
  const worker = createWorkerClient<StoreRequest, unknown>(
    () => {
      const { Worker } = homeOfDatabases();
      return new Worker(new URL("./projects-worker.ts", import.meta.url), { type: "module" });
    },
    "Úložiště není dostupné. Zkontroluj oprávnění prohlížeče a volné místo.",
    life,
  );
  return <Name extends keyof ProjectRepository>(operation: Name) =>
    ((...given: unknown[]) => regaining(() => worker.ask({ operation, given }))) as ProjectRepository[Name];
}

/** Every project, also while those of an earlier version of the app are being put in order. */
export async function listAll({ list }: Pick<ProjectRepository, "list">): Promise<ListedProject[]> {
  for (;;) {
    const { projects, isComplete } = await list();
    if (isComplete) return projects;
  }
}
