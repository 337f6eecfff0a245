/** The configurator: one dialog in which every template gets its values, is looked at, and becomes files for the printer. */
import "./designers.css";
import type { CreateCadClient } from "../cad/cad-interface.ts";
import { sentenceOf } from "../core/model/refusal.ts";
import { openDialog, TO_BE_CONTINUED } from "../core/platform/dialogs.ts";
import { button, byId, dialog, onPress, onSubmit, select, showFields } from "../core/platform/elements.ts";
import { beginWork, typingIsDone } from "../core/session/typed-work.ts";
import type { FileWriters } from "../exchange/exchange-interface.ts";
import { setupBoxDesign } from "./box-design.ts";
import { exportGroup3MF, exportGroupSTL, shareGroup3MF } from "./design-exports.ts";
import { readTemplateFields, showTemplateFields } from "./design-form.ts";
import { createDesignPreview } from "./design-preview.ts";
import type { DesignCollection, DesignPart, DesignTemplate } from "./design-template.ts";
import { DESIGNS } from "./designs.ts";
import { setupDrawerDesign } from "./drawer-design.ts";
import { createPartAnalysis } from "./part-analysis.ts";
import type { ShownPart } from "./shown-part.ts";

interface QuotePrefill {
  readonly job: string;
  readonly grams: number;
}

export interface ConfiguratorHost {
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
const HAND_OFFS = ["design-stl", "design-3mf", "design-share", "design-quote", "drawer-pack"];

export function setupConfigurator(host: ConfiguratorHost): void {
  const { startMeshCsgWorker, createCADClient, export3MF, onQuote, trackEvent } = host;
  const configurator = dialog("box-template");
  const fields = byId("design-fields", HTMLFieldSetElement);
  const picker = select("design-choice");
  const status = byId("design-status");
  const preview = createDesignPreview();
  const analysis = createPartAnalysis(startMeshCsgWorker, createCADClient);
  const { analyzePart } = analysis;
  let said = "";
  const say = (text: string) => {
    // `said` remembers the latest line, so that sayBriefly() can tell whether its own text is
    // still the one on show.
    said = status.textContent = text;
  };
  /** The line lies over the foot of the picture: what is done needn't stay there. */
  function sayBriefly(text: string) {
    say(text);
    // Clears the line only if nothing else was said meanwhile: when "Počítám 3D náhled…" replaces
    // "STL staženo." after two seconds, it stays.
    setTimeout(() => said === text && say(""), 4500);
  }
  const readFields = () => readTemplateFields(fields, template);
  // `update` and `readFields` are handed over before `template` and `run` are initialised, and
  // `template` itself comes from this result. The box design may therefore keep them for later,
  // but calling either during its setup would throw a ReferenceError.
  const box = setupBoxDesign({ update, readFields, analyzePart, export3MF, say });
  const drawer = setupDrawerDesign();

  let template = box.design;
  let collection: DesignCollection = {};
  let prepared: Prepared | undefined;
  /** The template in the picture. */
  let shown: DesignTemplate | undefined;
  /** Aborted when the values change or the dialog closes: nobody waits for those parts any more. */
  let run = new AbortController();

  function prepare(next: Prepared | undefined) {
    prepared = next;
    for (const id of HAND_OFFS) button(id).disabled = !next;
  }

  // Also runs when the dialog closes. Aborting makes a waiting compute() drop its parts, and
  // emptying `prepared` disables the hand-offs until the next render().
  function stop() {
    run.abort();
    analysis.cancel();
    prepare(undefined);
  }

  function open(designs: DesignCollection) {
    const choices = Object.entries(designs);
    collection = designs;
    picker.replaceChildren(...choices.map(([key, { name }]) => new Option(name, key)));
    byId("design-choice-field").hidden = choices.length < 2;
    configurator.dataset.for = Object.keys(designs).join(" ");
    // The dialog has to be open before setDesign(), which may draw known parts at once: without a
    // width the canvas can't be fitted. Scrolling to the top also takes effect only on something
    // displayed.
    openDialog(configurator);
    configurator.scrollTop = 0;
    setDesign(choices[0]?.[1]);
  }

  // With undefined, as from an empty collection, the present template stays. There always is one,
  // because `template` starts as the box design.
  function setDesign(next = template) {
    template = next;
    // The sections for box and drawer depend on the identity of the template object, so the
    // openers below must pass these same objects and not copies.
    box.show(template === box.design);
    showFields("drawer-section", template === drawer.design);
    byId("design-name").textContent = template.name;
    showTemplateFields(fields, template.fields);
    update(true);
  }

  /** Builds and shows what the fields say now. */
  function update(immediate = false) {
    // The old run is stopped before its controller is replaced and before the fields are read. A
    // refused value thus leaves no computation going and no button enabled.
    stop();
    run = new AbortController();
    let parts: readonly DesignPart[];
    try {
      parts = template.build(readFields());
    } catch (error) {
      preview.hide();
      say(sentenceOf(error));
      return;
    }
    const known = parts.map(analysis.known).filter((part) => part !== undefined);
    if (known.length === parts.length) {
      render(known);
      return;
    }
    preview.setBusy(true);
    say("Počítám 3D náhled…");
    // `run.signal` is read now, so the timer carries the signal of this run even if `run` has been
    // replaced when it fires. A timer that has been overtaken returns at the first check in
    // compute().
    setTimeout(compute, immediate ? 0 : TYPING_PAUSE, parts, run.signal);
  }

  async function compute(parts: readonly DesignPart[], signal: AbortSignal) {
    try {
      const solids: ShownPart[] = [];
      for (const part of parts) {
        if (signal.aborted) return;
        solids.push(await analyzePart(part));
      }
      // render() takes the name from the current `template`. That fits these parts because
      // setDesign() changes the template and aborts the run in one synchronous stretch, so a
      // result for the former template ends here.
      if (!signal.aborted) render(solids);
    } catch (error) {
      if (signal.aborted) return;
      preview.setBusy(false);
      say(sentenceOf(error));
    }
  }

  function render(parts: readonly ShownPart[]) {
    // Compared before `shown` is updated. The first picture of a template gives false and is seen
    // from the usual side; after a changed width it gives true, and the side to which it was
    // turned is kept.
    const { gramsPla } = preview.show(parts, shown === template);
    shown = template;
    prepare({ name: template.name, parts, grams: gramsPla });
    say("");
  }

  /**
   * A button that makes a file of the shown design; `format` is what that counts as. `act` returns what to say of it, if
   * anything, and undefined when the person changed their mind.
   */
  function onExport(id: string, format: string, act: (design: Prepared) => Promise<string | undefined>) {
    onPress(id, async () => {
      if (!prepared) return;
      const { name } = prepared;
      const finish = beginWork(configurator);
      try {
        const done = await act(prepared);
        // Any string counts as done, even an empty one; only undefined, a changed mind, leaves
        // `finish` uncalled.
        if (done !== undefined) finish();
        trackEvent?.("designer_export", { design: name, format });
        sayBriefly(done ?? "");
      } catch (error) {
        say(sentenceOf(error));
      }
    });
  }
  // The main button makes a file.
  onSubmit("design-form", () => undefined);
  onExport("design-stl", "stl", async ({ name, parts }) => (exportGroupSTL(parts, name) ? "STL staženo." : ""));
  onExport("design-3mf", "3mf", async ({ name, parts }) =>
    (await exportGroup3MF(export3MF, parts, name)) ? "Barevný 3MF stažen." : "",
  );
  onExport("design-share", "3mf-share", async ({ name, parts }) => {
    const way = await shareGroup3MF(export3MF, parts, name);
    // "saved" is asked for first because it is truthy too and would otherwise be announced as
    // sharing. An undefined `way` passes through the next line unchanged and reaches onExport() as
    // a changed mind.
    if (way === "saved") return "Barevný 3MF stažen.";
    return way && "Barevný 3MF připraven ke sdílení.";
  });
  button("drawer-pack").onclick = () => {
    // The pack is made from the parts on show, without building them again. The button is one of
    // the HAND_OFFS, so it is disabled while there are none.
    if (!prepared) return;
    drawer.exportPack(prepared.parts);
    typingIsDone(configurator);
  };
  button("design-quote").hidden = !onQuote;
  button("design-quote").onclick = () => {
    if (!prepared) return;
    // Name and weight are read before closing, because the close handler empties `prepared`.
    const { name, grams } = prepared;
    configurator.close(TO_BE_CONTINUED);
    onQuote?.({ job: name, grams });
  };

  // The two added collections hold one template each, so open() hides the picker for them.
  const openers = { ...DESIGNS, "box-open": { box: box.design }, "drawer-open": { drawer: drawer.design } };
  for (const [opener, designs] of Object.entries(openers)) button(opener).onclick = () => open(designs);
  byId("design-form").oninput = ({ target }) => {
    if (target === picker) setDesign(collection[picker.value]);
    else update();
  };
  configurator.onclose = () => {
    // The event comes a moment after the closing.
    if (configurator.open) return;
    stop();
    preview.clear();
    // The picture is empty now, so reopening the same template starts from the usual side again.
    shown = undefined;
  };
}
