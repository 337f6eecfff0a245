/** The configurator: one dialog in which every template gets its values, is looked at, and becomes files for the printer. */
import "./designers.css";
import type { CreateCadClient } from "../cad/cad-interface.ts";
import { button, byId, dialog, select } from "../core/platform/elements.ts";
import type { FileWriters } from "../exchange/exchange-interface.ts";
import { exportGroup3MF, exportGroupSTL, shareGroup3MF } from "./design-exports.ts";
import { readTemplateFields, showTemplateFields } from "./design-form.ts";
import { createDesignPreview } from "./design-preview.ts";
import type { DesignCollection, DesignPart, DesignTemplate } from "./design-template.ts";
import { DESIGNS } from "./designs.ts";
import { createPartAnalysis } from "./part-analysis.ts";
import type { ShownPart } from "./shown-part.ts";

export interface QuotePrefill {
  readonly job: string;
  readonly grams: number;
}

export interface ConfiguratorOptions {
  startMeshCsgWorker(): Worker;
  createCADClient: CreateCadClient;
  export3MF: FileWriters["export3MF"];
  /** Takes a design over into the price calculator. */
  onQuote?(prefill: QuotePrefill): void;
  trackEvent?(name: string, attributes: Readonly<Record<string, string>>): void;
}

/** A complete preview: what the fields say now. */
interface Prepared {
  readonly name: string;
  readonly parts: readonly ShownPart[];
  readonly grams: number;
}

/** Fast typing computes once. */
const TYPING_PAUSE = 80;
/**
 * The buttons that take a finished design out of the dialog. prepare() switches them together, so
 * another button that needs a complete preview belongs in this list.
 */
const HAND_OFFS = ["design-stl", "design-3mf", "design-share", "design-quote"];

export function setupBoxTemplate(options: ConfiguratorOptions): void {
  const { startMeshCsgWorker, createCADClient, export3MF, onQuote, trackEvent } = options;
  const box = dialog("box-template");
  const fields = byId("design-fields", HTMLFieldSetElement);
  const picker = select("design-choice");
  const status = byId("design-status");
  const preview = createDesignPreview();
  const analysis = createPartAnalysis(startMeshCsgWorker, createCADClient);
  let collection: DesignCollection = {};
  let template: DesignTemplate | undefined;
  let prepared: Prepared | undefined;
  /** Aborted when the values change or the dialog closes: nobody waits for those parts any more. */
  let run = new AbortController();

  const say = (text: string) => {
    status.textContent = text;
  };

  // Keeps `prepared` and the hand-off buttons in step: undefined disables them, a value enables
  // them. Assigning `prepared` anywhere else would let the two drift apart.
  function prepare(next: Prepared | undefined) {
    prepared = next;
    for (const id of HAND_OFFS) button(id).disabled = !next;
  }

  // Ends the present run: the aborted signal makes compute() drop its result, and emptying
  // `prepared` keeps the former parts from being exported under new values.
  function stop() {
    run.abort();
    analysis.cancel();
    prepare(undefined);
  }

  function setDesign(next: DesignTemplate | undefined) {
    if (!next) return;
    template = next;
    byId("design-name").textContent = next.name;
    // The controls have to be those of the new template before update(true), because update()
    // reads the values back from them.
    showTemplateFields(fields, next.fields);
    update(true);
  }

  function update(immediate = false) {
    if (!template) return;
    const { name } = template;
    // Comes before the fields are read, so that a refused value leaves the hand-offs disabled, and
    // before `run` is replaced, because abort() has to reach the old controller.
    stop();
    run = new AbortController();
    const { signal } = run;
    let parts: readonly DesignPart[];
    try {
      parts = template.build(readTemplateFields(fields, template));
    } catch (error) {
      preview.hide();
      say((error as Error).message);
      return;
    }
    // When each part has a known result, the picture is drawn at once, without pause or busy
    // state. With two of three parts known the counts are 2 and 3, and all three go through
    // compute().
    const known = parts.map(analysis.known).filter((part) => part !== undefined);
    if (known.length === parts.length) {
      render(name, known);
      return;
    }
    preview.setBusy(true);
    say("Počítám 3D náhled…");
    // Earlier timers aren't cleared, they only find their signal aborted. Typing 1, 2, 0 within 80
    // ms starts three of them; the first two return from compute() before any analysis, and the
    // last one does the work.
    setTimeout(() => void compute(name, parts, signal), immediate ? 0 : TYPING_PAUSE);
  }

  async function compute(name: string, parts: readonly DesignPart[], signal: AbortSignal) {
    try {
      const shown: ShownPart[] = [];
      for (const part of parts) {
        if (signal.aborted) return;
        // Parts are awaited one after another, which keeps their order and lets an abort end the
        // loop before the next part begins.
        shown.push(await analysis.analyzePart(part));
      }
      if (!signal.aborted) render(name, shown);
    } catch (error) {
      if (signal.aborted) return;
      preview.setBusy(false);
      say((error as Error).message);
    }
  }

  function render(name: string, parts: readonly ShownPart[]) {
    prepare({ name, parts, grams: preview.show(parts).gramsPla });
    say("");
  }

  /** What a button does with the design on show. `format` is what the export counts as. */
  function onExport(id: string, format: string, done: string, act: (design: Prepared) => unknown) {
    button(id).addEventListener("click", async (event) => {
      event.preventDefault();
      if (!prepared) return;
      // The name is taken now because an edit during the await can replace or empty `prepared`.
      // `act` likewise keeps the design it was given at the click.
      const { name } = prepared;
      try {
        await act(prepared);
        trackEvent?.("designer_export", { design: name, format });
        say(done);
      } catch (error) {
        say((error as Error).message);
      }
    });
  }
  onExport("design-stl", "stl", "STL staženo.", ({ name, parts }) => exportGroupSTL(parts, name));
  onExport("design-3mf", "3mf", "Barevný 3MF stažen.", ({ name, parts }) => exportGroup3MF(export3MF, parts, name));
  onExport("design-share", "3mf-share", "Barevný 3MF připraven ke sdílení.", ({ name, parts }) =>
    shareGroup3MF(export3MF, parts, name),
  );
  button("design-quote").hidden = !onQuote;
  button("design-quote").onclick = () => {
    if (!prepared) return;
    const { name: job, grams } = prepared;
    box.close();
    onQuote?.({ job, grams });
  };

  function open(designs: DesignCollection) {
    collection = designs;
    const choices = Object.entries(designs);
    picker.replaceChildren(...choices.map(([key, { name }]) => new Option(name, key)));
    byId("design-choice-field").hidden = choices.length < 2;
    // Opened before the design is set: known parts are drawn synchronously, and the view can't fit
    // its canvas while a closed dialog gives it no width.
    box.showModal();
    setDesign(choices[0]?.[1]);
  }
  for (const [opener, designs] of Object.entries(DESIGNS)) button(opener).onclick = () => open(designs);
  byId("design-form").oninput = ({ target }) => {
    if (target === picker) setDesign(collection[picker.value]);
    else update();
  };
  box.onclose = () => {
    // The close event arrives after the closing itself. If the dialog has been opened again by
    // then, cleaning up would stop the new run and empty its picture.
    if (box.open) return;
    stop();
    preview.clear();
  };
}
