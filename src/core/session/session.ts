/** The app's one session: the open project, the preferences, the work queue and the shown screen. */

import { notesOf } from "../model/merge-texts.ts";
import type { Preferences } from "../model/preferences.ts";
import { validDocument } from "../model/project-document.ts";
import { namedRecord } from "../model/record-joins.ts";
import { Refusal, sentenceOf } from "../model/refusal.ts";
import type { ListedVersion, ProjectDocument, ProjectRecord } from "../model/types.ts";
import { trelmoAsk } from "../platform/dialogs.ts";
import { takeLock } from "../platform/held-lock.ts";
import { readSetting, removeSetting, writeSetting } from "../platform/key-value.ts";
import { raise } from "../platform/page-events.ts";
import { toast } from "../platform/toast.ts";
import { join, run } from "../platform/work-queue.ts";
import type { NewProject, ProjectRepository } from "../store/projects.ts";
import { createSaveLoop } from "./save-loop.ts";
import { showSaveStatus } from "./save-status.ts";
import { createScreens, type ScreenName } from "./screens.ts";
import { noteUnsaved } from "./unsaved-edits.ts";

/**
 * The small setting that names the project to open again after a restart. Every window keeps its own one, too, which a browser
 * gives back to it; a new one shows the last.
 */
const ACTIVE_PROJECT = "nubrix-active";
/** The lock of a window that opens a project again and has taken its name away until it is drawn. */
const REOPENING = "nubrix-reopening:";

async function reopenedElsewhere(): Promise<string | undefined> {
  const { held = [] } = await navigator.locks.query();
  return held.find(({ name }) => name?.startsWith(REOPENING))?.name?.slice(REOPENING.length);
}

interface SessionHost {
  repository: ProjectRepository;
  preferences: Preferences;
  isLoggedIn(): boolean;
  /** Hands the document to every tool that works on it; undefined when no project is open. */
  showDocument(document: ProjectDocument | undefined): unknown;
  /** Hands them what another device has made of the document that they show; parts that are unchanged are the same. */
  followDocument(document: ProjectDocument, before: ProjectDocument): unknown;
  /** Shows and hides the tools that draw only while they are seen. */
  switched(screen: ScreenName, projectOpen: boolean): void;
}

export type Session = ReturnType<typeof createSession>;

export function createSession(host: SessionHost) {
  const { repository, preferences, isLoggedIn, showDocument, followDocument, switched } = host;
  let settings = preferences;
  let followStored = () => {};
  const loop = createSaveLoop(
    { ...repository, get: readProject },
    {
      changed: header,
      failed: (error) => toast(sentenceOf(error)),
      joined(disputes) {
        const { project } = loop;
        const inModel = disputes.map((dispute) => ({ ...dispute, path: ["document", ...dispute.path] }));
        if (project && disputes.length)
          raise("zelvorn:merge-notes", notesOf(namedRecord(`p:${project.id}`, project), inModel));
        followStored();
      },
    },
  );
  const screens = createScreens({
    flush: loop.flush,
    isLoggedIn,
    switched(screen) {
      switched(screen, Boolean(loop.project));
      header();
    },
  });

  /** A damaged document is refused before any tool sees it, and so never replaces the one that is open. */
  async function readProject(id: string) {
    const project = await repository.get(id);
    if (project) refuseDamaged(project);
    return project;
  }

  function header() {
    showSaveStatus(loop, screens.current);
    noteUnsaved(loop.state !== "saved");
  }

  const showProjectDocument = async () => {
    await showDocument(loop.project?.document);
  };

  async function openNew(project: NewProject, next?: ScreenName) {
    await loop.flush();
    const { id } = await repository.create(project);
    await openProject(id, next);
  }

  async function openProject(id: string, next: ScreenName = "editor") {
    await loop.open(id).catch(async (error) => {
      if (!(await restoreHealthy(id))) throw error;
      await loop.open(id);
    });
    await showProjectDocument();
    remember(id);
    await screens.show(next);
  }

  /** Offers the newest saved version of a damaged project that can still be used; true when it was taken. */
  async function restoreHealthy(id: string): Promise<boolean> {
    const project = await repository.get(id);
    if (!project || validDocument(project.document)) return false;
    for (const version of await repository.savedVersions(id)) {
      const document = await repository.savedVersion(id, version);
      if (!document) continue;
      const savedAt = new Date(version.savedAt).toLocaleString("cs-CZ");
      const text = `Jeho poslední stav je poškozený. Poslední použitelná verze je z ${savedAt}.`;
      if (!(await trelmoAsk("Projekt nejde otevřít", text, "Obnovit verzi"))) return false;
      await repository.save(id, project.revision, { document });
      return true;
    }
    return false;
  }

  async function projectToReopen() {
    const own = () => sessionStorage.getItem(ACTIVE_PROJECT);
    const last = async () => readSetting(ACTIVE_PROJECT) ?? (await repository.opened());
    // Another window may have drawn the last one between the two looks.
    for (const find of [own, last, reopenedElsewhere, last]) {
      const id = await find();
      const project = id ? await repository.get(id) : undefined;
      if (project) return project;
    }
    return undefined;
  }

  let letGo: (() => void) | undefined;

  /**
   * A document that no tool can show must not lock the person out: the app goes on without it. One that is too much for
   * the device may even end the page, so it isn't opened by itself again before it was drawn.
   */
  async function reopenProject() {
    // Elsewhere nobody can log in.
    const project = isSecureContext ? await projectToReopen() : undefined;
    if (!project) return;
    // A window that nobody sees may wait long to be drawn, and end without a word. Of several that open it one takes care.
    if (!document.hidden) letGo = await takeLock(REOPENING + project.id);
    if (letGo) await forget();
    document.addEventListener("visibilitychange", rememberProject, { once: true });
    try {
      refuseDamaged(project);
      loop.replace(project);
      await showProjectDocument();
    } catch (error) {
      loop.replace(undefined);
      toast(sentenceOf(error));
    }
  }

  function rememberProject() {
    document.removeEventListener("visibilitychange", rememberProject);
    if (loop.project) remember(loop.project.id);
    letGo?.();
  }

  /** The small settings may be full; the database has more room. */
  function remember(id: string) {
    if (!writeSetting(ACTIVE_PROJECT, id)) void repository.keepOpened(id).catch(() => {});
    try {
      sessionStorage.setItem(ACTIVE_PROJECT, id);
    } catch {
      // The window then shows the last one.
    }
  }
  async function forget() {
    if (await repository.opened()) await repository.keepOpened(undefined);
    removeSetting(ACTIVE_PROJECT);
    sessionStorage.removeItem(ACTIVE_PROJECT);
  }

  /** After another device, or another window of this one, may have changed the open project in the store. */
  async function refreshProject(by: "device" | "window") {
    const project = loop.project;
    if (!project) return;
    const { document } = project;
    const stored = await repository.card(project.id);
    if (stored?.revision === project.revision || !(await loop.refresh())) return;
    if (loop.project) {
      await followDocument(loop.project.document, document);
      if (by === "device") toast("Projekt aktualizován z druhého zařízení.");
    } else {
      await showProjectDocument();
      toast(
        by === "device"
          ? "Otevřený projekt byl smazán na druhém zařízení."
          : "Otevřený projekt byl smazán v jiném okně.",
      );
      await screens.show("projects");
    }
  }

  return {
    /** Runs a task after those started before it; its failure becomes a toast. */
    run,
    /** The same, but a failure is the caller's to show. */
    join,
    toast,

    /** The open project itself, not a copy. It is changed through `editDocument` only. */
    getProject: (): ProjectRecord | undefined => loop.project,
    getSettings: (): Preferences => settings,
    /** Stores those that differ from `getSettings`; another window may have changed others. */
    async saveSettings(wanted: Readonly<Record<string, unknown>>): Promise<Preferences> {
      const shown = new Map<string, unknown>(Object.entries(settings));
      const changed = Object.entries(wanted).filter(([name, value]) => value !== shown.get(name));
      settings = await repository.saveSettings({ ...(await repository.settings()), ...Object.fromEntries(changed) });
      return settings;
    },

    /** Replaces the whole document of the open project; it is saved a moment later. */
    editDocument: loop.edit,
    /** Replaces one section of the document: `edit({ bodies })`. */
    edit(section: Partial<ProjectDocument>) {
      if (loop.project) loop.edit({ ...loop.project.document, ...section });
    },
    /** Saves the edits that wait; fails when the store refuses them. */
    flush: loop.flush,
    isUnsaved: () => loop.state !== "saved",

    openProject,
    reopenProject,
    /** To be called when the reopened project has been shown. */
    rememberProject,
    refreshProject,
    /** `follow` is called when the store holds more of the open project than is shown. */
    onBehind(follow: () => void) {
      followStored = follow;
    },
    /** Gives up the unsaved edits for the state in the store. */
    async revertProject() {
      await loop.revert();
      await showProjectDocument();
      await screens.show(screens.current);
    },
    savedVersions: repository.savedVersions,
    async savedVersion(id: string, version: ListedVersion): Promise<ProjectDocument> {
      const document = await repository.savedVersion(id, version);
      if (!document) throw new Refusal(DAMAGED);
      return document;
    },
    /** Makes a new project and opens it. */
    openNew,
    /** Opens what `read` finds in a file, a link or the gallery as a new project. */
    async importProject(read: () => Promise<Pick<ProjectRecord, "name" | "document">>) {
      await loop.flush();
      const { name, document } = await read();
      await openNew({ name, document });
      toast("Projekt importován jako nový projekt");
    },
    /** Renames the open project without disturbing edits that are being made. */
    renameProject: loop.rename,
    showProjectDocument,
    /** Leaves no project open; its unsaved edits are forgotten, as it was deleted. */
    async closeProject() {
      loop.replace(undefined);
      await forget();
      await showProjectDocument();
    },

    screen: () => screens.current,
    /** Shows a screen, as the last step of a task. */
    show: screens.show,
    /** The same for a person who only wants to go there. */
    visit: screens.visit,
    onShow: screens.onShow,
    loadWith: screens.loadWith,
    loadAll: screens.loadAll,
    refresh: screens.refresh,
  };
}

const DAMAGED = "Model obsahuje neplatné údaje.";

function refuseDamaged({ document }: ProjectRecord) {
  if (!validDocument(document)) throw new Refusal(DAMAGED);
}
