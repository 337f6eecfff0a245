/** Slices the model on the device, shows it layer by layer, and hands the G-code over. */
import "./slicer-dialog.css";
import { type ActivePrinter, checkBedFit, USUAL_PRINTER } from "../../core/model/bed-fit.ts";
import { PRINTABLE_MATERIALS } from "../../core/model/materials.ts";
import { rounded } from "../../core/model/numbers.ts";
import { counted } from "../../core/model/phrases.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { loadActivePrinter } from "../../core/platform/active-printer.ts";
import { type CheckRow, checkRow } from "../../core/platform/check-rows.ts";
import { offerLayers } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, select, showFill } from "../../core/platform/elements.ts";
import { download, filename } from "../../core/platform/files.ts";
import { on } from "../../core/platform/page-events.ts";
import { showUnderWay } from "../../core/platform/under-way.ts";
import type { Session } from "../../core/session/session.ts";
import type { FullEditor, Scope } from "../../editor/editor-interface.ts";
import { makeGcode } from "../made-gcode.ts";
import { CHECKING, supportChecks } from "../mid-air/support-checks.ts";
import type { SliceOptions, SliceResult } from "../printing-interface.ts";
import { drawSlicedLayer, LINE_COLORS } from "./layer-preview.ts";
import { missingTop, missingWalls } from "./left-out.ts";
import { onPrinter } from "./slice-settings.ts";

export interface SlicerHost extends Pick<Session, "toast"> {
  readonly editor: FullEditor;
  /** Takes weight and time over into the price calculator. Without one there is no button for it. */
  onQuote?(print: { job: string; grams: number; hours: number }): void;
}

/** What another dialog has reckoned with: the slicer starts with the same, as far as it is on offer there. */
interface Start {
  readonly material: string;
  /** mm/s */
  readonly speed: number;
}

/** Slices a part, or the whole model, whose name the G-code gets. */
export type OpenSlicer = (scope: Scope, name: string, start?: Start) => void;

/** What was sliced last, and the settings that it was made with. */
interface Sliced {
  readonly name: string;
  readonly result: SliceResult;
  /**
   * In the order of `fields`: a boolean for each input, the value for each select.
   */
  readonly settings: readonly (string | boolean)[];
}

const PREVIEW_PX = 320;
const LAYERS = ["detail", "jemná", "standard", "rychlá"];

/**
 * Wires up the dialog once and returns what opens it. The variables below outlive each opening:
 * `subject` is what the next run slices, `last` is what can be looked at, saved and quoted.
 */
export function setupSlicer({ editor, toast, onQuote }: SlicerHost): OpenSlicer {
  const box = dialog("slicer-dialog");
  const run = button("slicer-run");
  const slider = input("slicer-layer-range");
  const materials = [...PRINTABLE_MATERIALS].map(
    ([code, { nozzle, bed }]) => new Option(`${code} (${nozzle} / ${bed} °C)`, code),
  );
  select("slicer-material").append(...materials);
  // `slice` stores the settings by their place in this list and `returnToLast` puts them back by
  // it, so the list is made just once.
  const fields = [...byId("slicer-settings").querySelectorAll<HTMLSelectElement | HTMLInputElement>("select, input")];
  let subject = { scope: "", name: "Model" };
  let last: Sliced | undefined;
  /** Of what was sliced last. */
  let checks: readonly CheckRow[] = [];
  /** Whether that was since the dialog was opened: before, the model may have been another one. */
  let isFresh = false;
  // Belongs to the newest run. A run that finds another controller here has been overtaken.
  let running = new AbortController();

  async function slice(): Promise<void> {
    // A new choice makes the run before it pointless, so that one is stopped first.
    running.abort();
    const own = new AbortController();
    running = own;
    // Name, printer and settings are read before the first `await`: they may change while the
    // worker is busy, and `last` must describe what the G-code was really made with.
    const { scope, name } = subject;
    const printer = loadActivePrinter() ?? USUAL_PRINTER;
    const settings = fields.map((field) => (field instanceof HTMLInputElement ? field.checked : field.value));
    byId("slicer-error").textContent = "";
    for (const each of [run, button("slicer-download"), button("slicer-quote")]) each.disabled = true;
    const work = showUnderWay("Slicuji vrstvy…", () => own.abort());
    try {
      const result = await makeGcode(editor, scope, sliceOptions(name, printer), {
        signal: own.signal,
        onProgress: (share) => work.say(`Slicuji vrstvy… ${Math.round(share * 100)} %`),
      });
      last = { name, result, settings };
      isFresh = true;
      // Another device may have chosen another one since the dialog was opened.
      showPrinter(printer);
      showResult(result);
      // Not awaited: the result can be used while the supports are still being checked. The next
      // run, or closing the dialog, stops the check through the same signal.
      void showChecks(checksOf(result, printer), own.signal);
      const { layerCount, grams, timeText } = result.stats;
      toast(`Naslicováno: ${counted(layerCount, "layer")} · ${grams} g · ${timeText}`);
    } catch (error) {
      // A run that was stopped on purpose has no error to show.
      if (!own.signal.aborted) {
        byId("slicer-error").textContent = sentenceOf(error, "Slicování se nepodařilo.");
      }
      // An overtaken run must leave the fields alone, because they already hold the choices of the
      // newer one.
      if (running === own) returnToLast();
    } finally {
      work.end();
      // Otherwise the newer run is still busy and enables the button itself.
      if (running === own) run.disabled = false;
    }
  }

  /** G-code holds the heat of its material: what can be saved and the settings beside it belong together. */
  function returnToLast(): void {
    // Nothing has been sliced since the dialog was opened, so an older result must not be offered
    // for what may be another model.
    if (!last || !isFresh) {
      for (const id of ["slicer-result", "slicer-download", "slicer-quote"]) byId(id).hidden = true;
      return;
    }
    // Setting fields from code fires no change event, so this doesn't start another run.
    for (const [i, field] of fields.entries()) {
      const value = last.settings[i]!;
      if (field instanceof HTMLInputElement) field.checked = Boolean(value);
      else field.value = String(value);
    }
    button("slicer-download").disabled = button("slicer-quote").disabled = false;
  }

  // Shows what is already known at once, with a row for the pending check, and replaces that row
  // when the supports have been looked at.
  async function showChecks(known: readonly CheckRow[], signal: AbortSignal): Promise<void> {
    function show(supports: readonly CheckRow[]): void {
      checks = [...known, ...supports];
      byId("slicer-checks").replaceChildren(...checks.map((row) => checkRow(row, slice)));
    }
    show([CHECKING]);
    const supports = await supportChecks(editor, subject.scope, "under the model", signal);
    // By now a newer run may have put its own rows there.
    if (!signal.aborted) show(supports);
  }

  function showLayer(): void {
    // The sharpness event can come before anything has been sliced.
    if (!last) return;
    const { layers } = last.result;
    // Counts from 0, while the label counts from 1: index 4 of 120 layers reads "5 / 120".
    const index = slider.valueAsNumber;
    byId("slicer-layer-label").textContent =
      `${index + 1} / ${layers.length} (Z = ${layers[index]?.z.toFixed(2) ?? "0.20"} mm)`;
    showFill(slider);
    const canvas = byId("slicer-canvas", HTMLCanvasElement);
    // Setting the size also clears the canvas. At a pixel ratio of 2 it gets 640 × 640 pixels, and
    // `drawSlicedLayer` is given the same ratio to draw as if there were 320.
    canvas.width = canvas.height = Math.round(PREVIEW_PX * devicePixelRatio);
    drawSlicedLayer(canvas, last.result, index, devicePixelRatio);
  }

  function showResult({ stats }: SliceResult): void {
    const { timeText, grams, meters, layerCount } = stats;
    byId("slicer-time").textContent = timeText;
    byId("slicer-grams").textContent = `${grams} g (${meters} m)`;
    byId("slicer-layers").textContent = counted(layerCount, "layer");
    // The limit must come before the value, since a slider cuts its value down to `max`. After a
    // model of 50 layers, one of 120 should start at 60 but would stop at 49.
    slider.max = String(layerCount - 1);
    slider.valueAsNumber = Math.floor(layerCount / 2);
    byId("slicer-result").hidden = button("slicer-download").hidden = false;
    button("slicer-quote").hidden = !onQuote;
    button("slicer-download").disabled = button("slicer-quote").disabled = false;
    showLayer();
  }

  run.onclick = slice;
  // Changes bubble up from the fields, so one handler slices again after any of them.
  byId("slicer-settings").onchange = slice;
  box.onclose = () => {
    // The event comes a moment later, when the dialog may be open again.
    if (!box.open) running.abort();
  };
  slider.oninput = showLayer;
  // Draws the layer again with the current `devicePixelRatio`.
  on("zelvorn:sharpness", showLayer);
  button("slicer-download").onclick = () => {
    if (!last) return;
    // On a phone the checks may lie out of sight.
    const doubt = () => checks.find(({ level }) => level !== "ok")?.text;
    // `doubt` is passed as a function because the check of the supports may still replace
    // `checks`. When `download` gives back something falsy, no message claims that the file was
    // saved.
    if (!download(last.result.gcode, `${filename(last.name)}.gcode`, "text/plain", doubt)) return;
    toast(doubt() ? `G-code uložen. ${doubt()}` : "G-code uložen");
  };
  button("slicer-quote").onclick = () => {
    if (!last) return;
    const { grams, minutes } = last.result.stats;
    box.close();
    // 95 minutes become 1.58 hours.
    onQuote?.({ job: last.name, grams, hours: rounded(minutes / 60, 2) });
  };

  for (const [line, color] of Object.entries(LINE_COLORS)) {
    box.querySelector<HTMLElement>(`[data-line=${line}]`)?.style.setProperty("--line-color", color);
  }

  function startWith({ material, speed }: Start): void {
    select("slicer-material").value = material;
    const speeds = select("slicer-speed");
    // Takes the last speed on offer that isn't above the wanted one, which relies on options in
    // ascending order: of 60, 120 and 200, a wish for 150 gets 120. If all are faster, the choice
    // stays as it is.
    const slower = [...speeds.options].findLast(({ value }) => Number(value) <= speed);
    if (slower) speeds.value = slower.value;
  }

  return (scope, name, start) => {
    subject = { scope, name };
    if (start) startWith(start);
    // From here on a failed run hides the old result instead of returning to it.
    isFresh = false;
    const printer = loadActivePrinter() ?? USUAL_PRINTER;
    // The heights on offer depend on the printer's nozzle. They must be in place before `slice`,
    // which reads the fields right away.
    offerLayers(select("slicer-layer"), printer.nozzle, LAYERS);
    showPrinter(printer);
    openDialog(box);
    void slice();
  };
}

function showPrinter({ name, bedX, bedY, bedZ }: ActivePrinter): void {
  byId("slicer-printer-info").textContent = `Tiskárna: ${name} (${bedX}×${bedY}×${bedZ} mm)`;
}

/**
 * An empty select counts as 0. `sliceSettings` then takes its default for layer height, walls and
 * speed, but keeps 0 as a valid infill.
 */
function sliceOptions(modelName: string, printer: ActivePrinter): SliceOptions {
  return {
    ...onPrinter(printer),
    material: select("slicer-material").value,
    layerHeight: Number(select("slicer-layer").value),
    walls: Number(select("slicer-walls").value),
    infillPct: Number(select("slicer-infill").value),
    speed: Number(select("slicer-speed").value),
    brim: input("slicer-brim").checked,
    modelName,
  };
}

/** What is missing of the model or doesn't fit, and how it lies on the bed. */
function checksOf(result: SliceResult, printer: ActivePrinter): CheckRow[] {
  const { level, text } = checkBedFit(...result.stats.sizeMm, printer);
  // Each of the three is an empty string when there is nothing to say, and the filter drops those.
  const doubts = [level === "warn" ? text : "", missingTop(result), missingWalls(result)].filter(Boolean);
  const rows = doubts.map((doubt): CheckRow => ({ level: "warn", text: doubt }));
  if (result.isTurned) rows.push({ level: "ok", text: "Model leží na podložce otočený o 90°, aby se vešel." });
  return rows;
}
