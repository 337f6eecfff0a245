/**
 * Everything a person models on this device. The work is done in a worker: a large project with its saved versions takes
 * half a second to read and write, and the person goes on drawing meanwhile.
 */
import type { Preferences } from "../model/preferences.ts";
import type {
  Bodies,
  LibraryItem,
  ListedItem,
  ListedProject,
  ProjectRecord,
  RecoverySnapshot,
} from "../model/types.ts";
import { createWorkerClient } from "../platform/worker-requests.ts";

export type Thumbnail = Pick<ProjectRecord, "thumbnail" | "thumbnailVersion">;
export type NewProject = Partial<Pick<ProjectRecord, "name" | "parentId" | "document"> & Thumbnail>;
export type ProjectPatch = Partial<Omit<ProjectRecord, "id" | "revision" | "updatedAt">>;

/** Each operation is one transaction and answers only after its commit. */
export interface ProjectRepository {
  /** Roots and sub-projects together, the last changed first. */
  list(): Promise<ListedProject[]>;
  get(id: string): Promise<ProjectRecord | undefined>;
  /** The earlier states of a project, the newest first. */
  savedVersions(id: string): Promise<readonly RecoverySnapshot[]>;
  create(project: NewProject): Promise<ListedProject>;
  /** Refuses when the project was changed since the caller read it at `revision`. */
  save(id: string, revision: number, patch: ProjectPatch): Promise<ListedProject>;
  /** Keeps a picture of the entry as it was listed; false when the entry has changed since. */
  cacheThumbnail(entry: ListedState, thumbnail: string | null, thumbnailVersion: number): Promise<boolean>;
  /** Removes a project with its sub-projects. */
  remove(id: string): Promise<void>;
  listLibrary(): Promise<ListedItem[]>;
  saveToLibrary(projectId: string): Promise<void>;
  storeLibraryParts(parts: { name: string; tags: readonly string[]; bodies: Bodies }): Promise<void>;
  editLibraryItem(id: string, name: string, tags: readonly string[]): Promise<void>;
  getLibraryItem(id: string): Promise<LibraryItem | undefined>;
  removeFromLibrary(id: string): Promise<void>;
  settings(): Promise<Preferences>;
  saveSettings(preferences: unknown): Promise<Preferences>;
  /** Takes over, once, the list of parts that the first version of the app kept as a text; true when there was one. */
  migrate(firstModel: string | null): Promise<boolean>;
}

/** What tells the listed state of a project or a library item from later ones. */
export type ListedState = Pick<ProjectRecord, "id" | "revision"> | Pick<LibraryItem, "id" | "savedAt">;

export interface StoreRequest {
  operation: keyof ProjectRepository;
  given: readonly unknown[];
}

/** A store that cannot be opened says so at the first operation. */
export function openRepository(): ProjectRepository {
  const worker = createWorkerClient<StoreRequest, unknown>(
    () => new Worker(new URL("./projects-worker.ts", import.meta.url), { type: "module" }),
    "Úložiště není dostupné. Zkontroluj oprávnění prohlížeče a volné místo.",
  );
  const ask = <Name extends keyof ProjectRepository>(operation: Name) =>
    ((...given: unknown[]) => worker.ask({ operation, given })) as ProjectRepository[Name];
  return {
    list: ask("list"),
    get: ask("get"),
    savedVersions: ask("savedVersions"),
    create: ask("create"),
    save: ask("save"),
    cacheThumbnail: ask("cacheThumbnail"),
    remove: ask("remove"),
    listLibrary: ask("listLibrary"),
    saveToLibrary: ask("saveToLibrary"),
    storeLibraryParts: ask("storeLibraryParts"),
    editLibraryItem: ask("editLibraryItem"),
    getLibraryItem: ask("getLibraryItem"),
    removeFromLibrary: ask("removeFromLibrary"),
    settings: ask("settings"),
    saveSettings: ask("saveSettings"),
    migrate: ask("migrate"),
  };
}
