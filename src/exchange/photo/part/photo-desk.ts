/** What the parts of the photo screen share: the draft and the photo that they work on, and the one way to change them. */
import type { Preferences } from "../../../core/model/preferences.ts";
import { validPhoto } from "../../../core/model/project-document.ts";
import { sentenceOf } from "../../../core/model/refusal.ts";
import type { Body, PhotoDraft } from "../../../core/model/types.ts";
import { openPhoto, type Photo } from "../photo-image.ts";
import { freshDraft, openedDraft, openedStep, type Step, settled, storable, type WorkingDraft } from "./photo-draft.ts";

export interface PhotoHost {
  getSettings(): Preferences;
  toast(text: string): void;
  getProjectId(): string | undefined;
  getExistingBody(id: string): Body | undefined;
  /** Keeps the draft in the open project. */
  onChange(draft: PhotoDraft): void;
  /** Puts the finished part into the project that it was made for. */
  onCreate(body: Body, projectId: string): Promise<void>;
}

interface DeskEvents {
  /** Something that is shown has changed. */
  refresh(): void;
  /** The part in 3D no longer follows from the draft. */
  outdated(): void;
}

export type PhotoDesk = ReturnType<typeof createPhotoDesk>;

export function createPhotoDesk(host: PhotoHost, { refresh, outdated }: DeskEvents) {
  let draft: WorkingDraft = freshDraft(host.getSettings().clearance);
  let photo: Photo | undefined;
  let step: Step = 1;
  let enabled = false;
  let unsaved = false;
  let photoTask = 0;

  /** Takes changes over without keeping them: a hand is still moving. */
  function show(changes: Partial<WorkingDraft>) {
    draft = { ...draft, ...changes };
    refresh();
  }

  /** Keeps the draft in the project. One that the project would refuse stays on the screen until it is corrected. */
  function save(changes: Partial<WorkingDraft> = {}) {
    if (enabled) {
      draft = settled({ ...draft, ...changes, step }, photo);
      const kept = storable(draft);
      unsaved = !validPhoto(kept);
      if (!unsaved) host.onChange(kept);
    }
    refresh();
  }

  /** The same for changes that make another part. */
  function edit(changes: Partial<WorkingDraft> = {}) {
    outdated();
    save(changes);
  }

  /** Only the newest task with a photo may land; the returned function tells whether this one still is. */
  function startPhotoTask(): () => boolean {
    const task = ++photoTask;
    return () => task === photoTask;
  }

  return {
    get draft() {
      return draft;
    },
    get photo() {
      return photo;
    },
    get step() {
      return step;
    },
    /** A project is open; without one nothing is kept. */
    get enabled() {
      return enabled;
    },
    /** The draft holds values that the project refuses. */
    get unsaved() {
      return unsaved;
    },
    refresh,
    show,
    save,
    edit,
    startPhotoTask,

    /** Another photo, or none, with the draft that belongs to it. The work on it begins at its first step. */
    replacePhoto(next: Photo | undefined, changes: Partial<WorkingDraft>) {
      photo = next;
      step = 1;
      edit(changes);
    },
    setStep(next: Step) {
      step = next;
      save();
    },
    setEnabled(next: boolean) {
      enabled = next;
      refresh();
    },
    /** Shows a stored draft, or a fresh one. Nothing is kept before the first change. */
    async load(stored: PhotoDraft | null | undefined) {
      const isCurrent = startPhotoTask();
      draft = openedDraft(stored, host.getSettings().clearance);
      photo = undefined;
      step = openedStep(draft);
      unsaved = false;
      refresh();
      if (!draft.image) return;
      try {
        const opened = await openPhoto(draft.image);
        if (!isCurrent()) return;
        photo = opened;
        // Earlier versions measured a part along the photo's sides, not along its own.
        draft = settled(draft, photo);
        refresh();
      } catch (error) {
        if (isCurrent()) host.toast(sentenceOf(error));
      }
    },
  };
}
