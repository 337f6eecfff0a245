/** A reference photo that lies under the model, so that a person can build over it in its true size. */
import "./underlay.css";
import { sentenceOf } from "../../core/model/refusal.ts";
import type { ProjectRecord, Underlay } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { filePicker } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog } from "../../core/platform/elements.ts";
import { on } from "../../core/platform/page-events.ts";
import { readPhotoImage } from "../photo/photo-image.ts";

interface UnderlayHost {
  getProject(): ProjectRecord | undefined;
  /** Stores and shows the photo; null takes it away. */
  onChange(underlay: Underlay | null): void;
}

const NUMBERS = ["width", "depth", "x", "z", "angle", "opacity"] as const;
const PLACE = { x: 0, z: 0, angle: 0, opacity: 45, visible: true };
const LONGER_SIDE = 100;

export function setupUnderlay({ getProject, onChange }: UnderlayHost): void {
  const box = dialog("underlay-dialog");
  const form = byId("underlay-form", HTMLFormElement);
  const submit = button("underlay-submit");
  const field = (name: string) => form.elements.namedItem(name) as HTMLInputElement;
  let draft: Underlay | null = null;
  /** The record itself: it is another one when the project was reloaded meanwhile. */
  let projectAtOpen: ProjectRecord | undefined;
  /** Counts openings and loads; only the newest load may land. */
  let generation = 0;

  function open(): void {
    const project = getProject();
    // A draft made for another project must not land in this one.
    if (!project || (box.open && project === projectAtOpen)) return;
    projectAtOpen = project;
    generation++;
    say("");
    submit.disabled = false;
    show(project.document.underlay ?? null);
    openDialog(box);
  }

  function show(next: Underlay | null): void {
    draft = next;
    form.hidden = button("underlay-remove").hidden = submit.hidden = !draft;
    if (!draft) return;
    for (const name of NUMBERS) field(name).value = String(draft[name]);
    field("visible").checked = draft.visible;
  }

  async function loadFile(file: File): Promise<void> {
    const token = ++generation;
    const isCurrent = () => token === generation && box.open && getProject() === projectAtOpen;
    say("Načítám fotku…");
    submit.disabled = true;
    try {
      const { data, ratio } = await readPhotoImage(file);
      if (!isCurrent()) return;
      show({ ...(draft ? typed(draft) : { ...PLACE, ...sizeOf(ratio) }), image: data });
      say(`Načteno: ${file.name}. Uprav rozměry podle skutečnosti a klikni Použít.`);
    } catch (error) {
      if (isCurrent()) say(sentenceOf(error));
    } finally {
      if (token === generation) submit.disabled = false;
    }
  }

  /** The draft with what stands in the form. */
  function typed(stored: Underlay): Underlay {
    const numbers = Object.fromEntries(
      NUMBERS.map((name) => [name, Number.isNaN(field(name).valueAsNumber) ? stored[name] : field(name).valueAsNumber]),
    );
    return { ...stored, ...numbers, visible: field("visible").checked };
  }

  const say = (text: string) => {
    byId("underlay-status").textContent = text;
  };

  define("underlay", { run: open });
  filePicker("underlay-choose", "underlay-file", (file) => void loadFile(file));
  on("trelmo:underlay-file", ({ file }) => {
    open();
    if (box.open) void loadFile(file);
  });
  form.addEventListener("submit", (event) => {
    event.preventDefault();
    if (!draft || submit.disabled) return;
    if (getProject() !== projectAtOpen) return say("Projekt se mezitím změnil. Zavři okno a otevři ho znovu.");
    onChange(typed(draft));
    box.close();
  });
  button("underlay-remove").onclick = () => {
    if (getProject() === projectAtOpen) onChange(null);
    box.close();
  };
}

/** The longer side of a new photo is 100 mm, the other one follows its proportions. */
function sizeOf(ratio: number): { width: number; depth: number } {
  const width = Math.max(1, Math.round(LONGER_SIDE / Math.max(1, ratio)));
  return { width, depth: Math.max(1, Math.round(width * ratio)) };
}
