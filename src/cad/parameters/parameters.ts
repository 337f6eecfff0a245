/** The dialog for the numbers that recur in a project. Expressions in the history of exact parts refer to them by name. */
import "./parameters.css";
import { validParameters } from "../../core/model/project-document.ts";
import type { ProjectParameter, ProjectRecord } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { madeField } from "../../core/platform/controls.ts";
import { holdOpen, openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, onSubmit } from "../../core/platform/elements.ts";
import { on } from "../../core/platform/page-events.ts";
import { setParams } from "./expressions.ts";
import { rememberParameters } from "./parameter-undo.ts";
import { type RebuildingEditor, recompute } from "./recompute.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** Opens the project's parameters. */
    "trelmo:params": undefined;
  }
}

interface ParametersHost {
  getProject(): ProjectRecord | undefined;
  saveParams(parameters: readonly ProjectParameter[]): void;
  readonly editor: RebuildingEditor;
  toast(text: string): void;
}

/** As it is typed. */
interface Row {
  readonly name: string;
  readonly value: number | string;
}

/**
 * Offered only while the project has no parameters stored; it reaches the project only when the
 * form is saved.
 */
const FIRST: ProjectParameter = { name: "tloustka", value: 2 };

/**
 * Wires up the dialog once. The rows in the page hold what is typed, `made` is told of each edit,
 * and only `save` passes the numbers on to the expressions, the parts and the project.
 */
export function setupParams({ getProject, saveParams, editor, toast }: ParametersHost): void {
  const box = dialog("params-dialog");
  const rows = byId("params-list");
  const info = byId("params-info");
  // Replaced at each save, because a controller once aborted stays so and would stop the next run
  // before its first part.
  let recomputing = new AbortController();
  const made = madeField<readonly Row[]>("params-form", "rows", show);

  function show(parameters: readonly Row[]) {
    rows.replaceChildren();
    for (const parameter of parameters) addRow(parameter);
  }

  // Values stay text here, just as they stand in the fields; `save` reads them as numbers instead.
  const typedRows = (): Row[] =>
    [...rows.querySelectorAll("li")].map((row) => {
      const [name, value] = fieldsOf(row);
      return { name: name.value, value: value.value };
    });
  const changed = () => made.change(typedRows());

  // Tells `made` nothing, so that `show` can fill the list without each row counting as an edit.
  // The name field is returned for the add button to focus.
  function addRow({ name, value }: Row): HTMLInputElement {
    const copy = byId("params-row", HTMLTemplateElement).content.cloneNode(true) as DocumentFragment;
    const row = copy.querySelector("li")!;
    const [nameField, valueField] = fieldsOf(row);
    nameField.value = name;
    valueField.value = String(value);
    row.querySelector("button")!.onclick = () => {
      row.remove();
      changed();
    };
    rows.append(row);
    return nameField;
  }

  function open() {
    const project = getProject();
    if (!project) {
      toast("Nejdřív otevři projekt.");
      return;
    }
    info.textContent = "";
    const { parameters: stored } = project.document;
    show(stored?.length ? stored : [FIRST]);
    // Begins with the rows read back from the page, not with the stored parameters, so that later
    // edits are compared in the same form: 2 is "2" here.
    made.begin(typedRows());
    openDialog(box);
  }

  // The order matters: remember the old parameters, set the new ones, recompute, remember again,
  // and save last. An invalid list leaves before any of this and keeps the dialog open.
  async function save() {
    const typed = [...rows.querySelectorAll("li")].map((row) => {
      const [name, value] = fieldsOf(row);
      return { name: name.value.trim(), value: value.valueAsNumber };
    });
    // A row without a name is dropped, so one that was added and left blank does not block saving.
    const parameters = typed.filter(({ name }) => name);
    const isValid = validParameters(parameters);
    info.textContent = isValid
      ? ""
      : "Názvy musí začínat písmenem, být bez mezer a nesmí se opakovat; hodnoty musí být čísla.";
    if (!isValid) return;
    const project = getProject();
    // Must come before the recomputing, while the snapshot is still the list that undo will bring
    // back.
    rememberParameters(editor.bodiesSnapshot(), project?.document.parameters);
    // `recompute` evaluates with whatever was set last, so the new values have to be in place
    // first.
    setParams(parameters);
    holdOpen(box, true);
    recomputing = new AbortController();
    const { count, failures } = await recompute(editor, recomputing.signal).finally(() => holdOpen(box, false));
    // Another project may have been opened during the wait; these parameters must not be saved
    // into it.
    if (getProject()?.id !== project?.id) return;
    rememberParameters(editor.bodiesSnapshot(), parameters);
    // Together with the parts: whoever leaves the page before that finds both as they were.
    saveParams(parameters);
    box.close();
    if (failures[0]) toast(`Některé díly nejde přepočítat – ${failures[0]}`);
    else toast(count ? `Přepočítáno dílů: ${count}.` : "Parametry uloženy.");
  }

  // Aborting only keeps `recompute` from its next part. The parts already made are still put into
  // the model, and `save` goes on to store the parameters.
  function stopAll({ target }: Event) {
    if ((target as Element).closest("[data-cad-cancel]")) recomputing.abort();
  }

  button("params-add").onclick = () => addRow({ name: "", value: 0 }).focus();
  onSubmit("params-form", save);
  rows.addEventListener("input", changed);
  // Before the button itself, which ends the part that is being computed.
  box.addEventListener("click", stopAll, { capture: true });
  on("trelmo:params", open);
  define("parameters", { run: open });
}

/**
 * Relies on the row template having the name input before the value input.
 */
const fieldsOf = (row: HTMLElement) => [...row.querySelectorAll("input")] as [HTMLInputElement, HTMLInputElement];
