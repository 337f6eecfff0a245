/** Brings a model file into the app as mesh parts: the person says what its numbers mean, and where it goes. */
import "./import-dialog.css";
import { MAX_STL_BYTES } from "../../core/model/limits.ts";
import { FILE_UNITS, type ImportOptions, importedSize } from "../../core/model/mesh-data.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { counted } from "../../core/model/phrases.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import type { Bodies, Body } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { fileChoice } from "../../core/platform/controls.ts";
import { holdOpen, openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, make, onSubmit, select } from "../../core/platform/elements.ts";
import { MODEL_FILE } from "../../core/platform/files.ts";
import { on } from "../../core/platform/page-events.ts";
import type { Session } from "../../core/session/session.ts";
import type { ImportedModel, ModelFormat } from "./model-format.ts";
import { type StepReader, stepFormat } from "./step-format.ts";
import { STL } from "./stl-format.ts";

interface ImportHost extends Pick<Session, "getProject" | "toast">, StepReader {
  /** Puts the parts into a new project, or into the open one with this id. */
  insert(parts: Body | Bodies, destination: string): Promise<void>;
}

/**
 * A file goes through open, which fills in the form, and convert, which sets model; commit then
 * turns model into parts with what the form says at that moment. The steps share the variables
 * below, and say redraws the form from them, so a change of state shows only after a call of say.
 */
export function setupSTLImport({ getProject, insert, toast, importStep }: ImportHost) {
  const box = dialog("stl-dialog");
  const submit = button("stl-submit");
  const quality = select("step-quality");
  const STEP = stepFormat({ importStep });
  let format = STL;
  // Kept so that another quality can convert the same file again; undefined until the file is in
  // memory, and again after forget().
  let bytes: ArrayBuffer | undefined;
  let model: ImportedModel | undefined;
  // Stands for the current reading. stop() aborts it and puts a new one in its place, so code that
  // resumes after an await can tell from the signal it took earlier that its result is out of
  // date.
  let reading = new AbortController();
  let inserting = false;

  async function open(file: File, preferNew = true): Promise<void> {
    if (inserting) return;
    // A previous file that is still being read finds its signal aborted and leaves the new form
    // alone.
    forget();
    format = /\.(step|stp)$/i.test(file.name) ? STEP : STL;
    showForm(format, file, destinations(preferNew));
    say({ status: format.opening });
    openDialog(box);
    // Checked before the bytes are loaded, so that a file over the limit doesn't take up memory.
    // bytes stays undefined, and a change of quality then does nothing.
    if (file.size > MAX_STL_BYTES) return say({ error: format.tooLarge });
    const { signal } = reading;
    const read = await file.arrayBuffer().catch(() => undefined);
    if (signal.aborted) return;
    if (!read) return say({ error: "Soubor nelze načíst." });
    bytes = read;
    await convert(read);
  }

  /** A large file is still being read when the person changes the quality, closes the dialog or drops another one. */
  async function convert(file: ArrayBuffer): Promise<void> {
    // Clears model as well, so the next say shows dashes and keeps the submit button disabled
    // while the file is read.
    stop();
    say({ status: format.reading });
    // Has to come after stop(): the signal from before it is already aborted.
    const { signal } = reading;
    try {
      const read = await format.read(file, quality.value, signal);
      if (signal.aborted) return;
      model = read;
      say({});
    } catch (error) {
      // An aborted reading may fail too, but the messages belong to its successor by then.
      if (!signal.aborted) say({ error: sentenceOf(error) });
    }
  }

  function stop(): void {
    reading.abort();
    reading = new AbortController();
    model = undefined;
  }

  function forget(): void {
    stop();
    bytes = undefined;
  }

  function destinations(preferNew: boolean): HTMLOptionElement[] {
    const project = getProject();
    const fresh = new Option("Vytvořit nový projekt", "new");
    // The last two arguments preselect the open project when the file was meant for it; otherwise
    // the first option, a new project, stays chosen.
    return project
      ? [fresh, new Option(`Vložit do projektu: ${project.name}`, project.id, !preferNew, !preferNew)]
      : [fresh];
  }

  /** Shows what the file would become; a fault of the sizes gives way to any other. */
  function say({ status = "", error = "" }: { status?: string; error?: string }): void {
    const { text, fault } = sizeOf(model);
    const count = model && czechNumber(model.triangles, 0);
    byId("stl-dimensions").textContent = text;
    byId("stl-triangles").textContent =
      model && model.parts > 1 ? `${count} (${counted(model.parts, "part")})` : (count ?? "—");
    byId("stl-discarded").replaceChildren(...(model?.remarks ?? []).map((remark) => make("span", "", remark)));
    byId("stl-loading").textContent = status;
    byId("stl-error").textContent = error || fault;
    submit.disabled = !model || inserting || Boolean(fault);
    holdOpen(box, inserting);
  }

  async function commit(): Promise<void> {
    if (!model || inserting) return;
    // Taken out before the await, because a dialog that closes during the insertion runs forget()
    // and clears model.
    const { bodies, done } = model;
    const options = { name: input("stl-name").value, ...measures() };
    // Blocks a second submit and the opening of another file until the insertion has ended.
    inserting = true;
    say({ status: "Vkládám model do projektu…" });
    let error = "";
    try {
      await insert(bodies(options), select("stl-destination").value);
    } catch (refusal) {
      error = sentenceOf(refusal);
    }
    // Has to change before say, which reads it to enable the button and to let the dialog be
    // closed again.
    inserting = false;
    say({ error });
    // Not every browser keeps it open until then.
    if (error && box.open) return;
    box.close();
    toast(error || done);
  }

  for (const id of ["stl-unit", "stl-axis", "stl-scale"]) {
    // Units, axis and scale only change how the model is measured, so nothing is read again.
    // Without a model, say({}) would wipe the status or the error that is on show.
    byId(id).addEventListener("input", () => {
      if (model && !inserting) say({});
    });
  }
  quality.onchange = () => bytes && void convert(bytes);
  onSubmit("stl-form", commit);
  box.onclose = () => {
    // The event comes a moment later, when the next file may already be shown.
    if (!box.open) forget();
  };
  setupOpeners(open);
  return { open };
}

/** The buttons, one file picker for all of them, and files dropped on the window. */
function setupOpeners(open: (file: File, preferNew: boolean) => Promise<void>): void {
  let preferNew = true;
  // preferNew is looked up when a file has been picked, so the one picker serves whichever button
  // was pressed last.
  const choose = fileChoice("stl-file", (file) => void open(file, preferNew));
  const importInto = (newProject: boolean) => () => {
    preferNew = newProject;
    choose();
  };
  define("importModel", { run: importInto(false) });
  for (const opener of document.querySelectorAll<HTMLElement>("[data-import-stl=new]")) {
    opener.onclick = importInto(true);
  }
  on("trelmo:import-file", ({ file, preferNew }) => void open(file, preferNew));
}

function showForm(format: ModelFormat, { name }: File, destinations: HTMLOptionElement[]): void {
  byId("stl-form", HTMLFormElement).reset();
  byId("stl-title").textContent = format.title;
  byId("step-quality-wrap").hidden = !format.hasQuality;
  // The name loses its ending and is cut to 100 characters; if nothing is left, the format's own
  // name for a part stands in.
  input("stl-name").value = name.replace(MODEL_FILE, "").slice(0, 100) || format.unnamed;
  select("stl-destination").replaceChildren(...destinations);
}

function measures(): Required<Omit<ImportOptions, "name">> {
  return {
    unit: select("stl-unit").value as "mm" | "cm" | "in",
    up: select("stl-axis").value as "Y" | "Z",
    scale: input("stl-scale").valueAsNumber,
  };
}

/**
 * Measures the model as the form stands now. A raw size of 100, 60, 20 in cm with scale 1.5 and Z
 * up has the factor 15 and gives 1500 × 300 × 900 mm, which is a fault; scale 0.5 gives 500 × 100
 * × 300 mm and fits.
 */
function sizeOf(model: ImportedModel | undefined): { text: string; fault: string } {
  if (!model) return { text: "—", fault: "" };
  const { unit, up, scale } = measures();
  const size = importedSize(model.rawSize, up, (FILE_UNITS.get(unit) ?? 1) * scale);
  // An empty scale field gives NaN, which fails every comparison, so it counts as a fault while
  // the text shows dashes.
  const fits = scale <= 1000 && size.every((length) => length >= 0.001 && length <= 1000);
  return {
    text: `${size.map((length) => (Number.isFinite(length) ? czechNumber(length, 3) : "—")).join(" × ")} mm`,
    fault: fits ? "" : "Rozměry musí být od 0,001 do 1 000 mm. Uprav jednotky nebo měřítko.",
  };
}
