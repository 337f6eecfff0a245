/** The numbered steps of the selected exact part: each can be changed, deleted or returned to. */
import "./history.css";
import { readBindings } from "../../core/model/bindings.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import { isUnitIn, plainNumber, unitAfter } from "../../core/model/typed-number.ts";
import type { Bindings, CadBody, RecipeNode } from "../../core/model/types.ts";
import { make } from "../../core/platform/elements.ts";
import type { HistoryHost } from "../../editor/tools-interface.ts";
import { failureText } from "../kernel-texts.ts";
import { negative } from "../mirrored-recipe.ts";
import { evaluate, isExpression } from "../parameters/expressions.ts";
import { typeTogether } from "../typed-together.ts";
import {
  cutsThrough,
  type HistoryStep,
  historySteps,
  refuseFaultyBase,
  shiftBindings,
  upToStep,
  withoutStep,
  withValues,
} from "./history-steps.ts";
import { sameMeasure, withSameMeasures } from "./round-sides.ts";
import { refuseOutOfRange, type StepField, stepFields, stepLabel, typedNumber } from "./step-texts.ts";
import { isSeenReversed, readNumber, storedNumber } from "./typed-numbers.ts";

/** A step as it stands in the history of a part. */
interface Entry extends HistoryStep {
  readonly root: RecipeNode;
  readonly bindings: Bindings | undefined;
  readonly index: number;
  readonly label: string;
  readonly isThrough: boolean;
  /** How many steps follow. */
  readonly later: number;
}

interface TypedField {
  readonly field: StepField;
  readonly input: HTMLInputElement;
}

interface Change {
  readonly root: RecipeNode;
  readonly bindings: Bindings | undefined;
  /** The number of the step that was deleted. */
  readonly removed?: number;
}

export function setupHistory({ container, current, rebuild, toast, ask }: HistoryHost): { render(): void } {
  let openIndex = -1;
  /** What is on the page. A redraw that changes nothing must not take away what is being typed. */
  let shown: CadBody | undefined;

  const exactBody = () => {
    const body = current();
    return body?.type === "cad" ? body : undefined;
  };

  function render() {
    const exact = exactBody();
    container.hidden = !exact;
    const isSame = exact?.cad === shown?.cad && exact?.bindings === shown?.bindings;
    shown = exact;
    if (!isSame) draw();
  }

  function draw() {
    const body = exactBody();
    if (!body) {
      container.replaceChildren();
      return;
    }
    const { bindings, size } = body;
    const { root } = body.cad;
    const steps = historySteps(root);
    const list = make("ol", "history-list");
    list.append(
      ...steps.map((step, index) => {
        const isThrough = cutsThrough(root, step, size);
        const label = stepLabel(step.node, isThrough);
        return listItem({ ...step, root, bindings, index, label, isThrough, later: steps.length - 1 - index });
      }),
    );
    const hint =
      steps.length > 1
        ? "Klikni na krok a změň ho. Díl se přepočítá od začátku."
        : "Zatím jen základní tvar. Každá díra, zaoblení nebo text sem přidá krok.";
    container.replaceChildren(make("h3", "section-label", "HISTORIE ÚPRAV"), make("p", "note", hint), list);
  }

  function listItem(entry: Entry): HTMLElement {
    const { index, label } = entry;
    const isOpen = index === openIndex;
    const head = make("button", "history-step");
    head.title = "Klikni pro úpravu kroku";
    head.ariaExpanded = String(isOpen);
    head.append(make("b", "", String(index + 1)), make("span", "history-label", label));
    head.onclick = () => {
      openIndex = isOpen ? -1 : index;
      draw();
      const drawn = container.querySelectorAll("li")[index];
      drawn?.querySelector("button")?.focus();
      drawn?.scrollIntoView({ block: "nearest" });
    };
    const item = make("li");
    item.append(head, ...(isOpen ? [form(entry)] : []));
    return item;
  }

  function form(entry: Entry): HTMLElement {
    const { index, later } = entry;
    const fields = stepFields(entry.node).map((field) => ({
      field,
      input: input(entry, field),
    }));
    const made = make("form", "history-form");
    made.append(...fields.map(({ field: [, name], input }) => labelled(name, input)));
    typeTogether(new Map(fields.map(({ field: [path], input }) => [path, input])), (path) =>
      sameMeasure(entry.node, path),
    );
    made.onsubmit = (event) => {
      event.preventDefault();
      try {
        void apply(entry, changed(entry, fields), `Krok ${index + 1} změněn, díl přepočítán.`);
      } catch (refusal) {
        toast(sentenceOf(refusal));
      }
    };
    const actions = make("div", "history-actions");
    actions.append(Object.assign(make("button", "primary", "Přepočítat"), { type: "submit" }));
    if (later) {
      const back = make("button", "", "Vrátit se sem");
      back.title = "Zahodí všechny pozdější kroky";
      back.onclick = () => void returnTo(entry);
      actions.append(back);
    }
    if (index) {
      const remove = make("button", "danger quiet", "Smazat krok");
      remove.onclick = () => void removeStep(entry);
      actions.append(remove);
    }
    made.append(actions);
    return made;
  }

  async function returnTo(entry: Entry) {
    const { root, index, later, label, path } = entry;
    const text = `Všechny kroky po „${label}“ (${later}) se zahodí. Jde to vrátit přes Zpět (Ctrl+Z).`;
    if (!(await ask("Vrátit se ke kroku?", text, "Vrátit se"))) return;
    const bindings = shiftBindings(entry.bindings, index, "upto");
    await apply(entry, { root: upToStep(root, path), bindings }, `Díl vrácen ke kroku ${index + 1}.`);
  }

  async function removeStep(entry: Entry) {
    const { root, index, label, path } = entry;
    const text = `„${label}“ zmizí a díl se přepočítá bez něj.`;
    if (!(await ask("Smazat krok?", text, "Smazat krok"))) return;
    const bindings = shiftBindings(entry.bindings, index, "delete");
    await apply(entry, { root: withoutStep(root, path), bindings, removed: index }, `Krok ${index + 1} smazán.`);
  }

  async function apply(entry: Entry, { root, bindings, removed }: Change, done: string) {
    // Its name or place may have changed since the steps were drawn.
    const body = exactBody();
    if (body?.cad.root !== entry.root) return;
    container.inert = true;
    try {
      await rebuild({ ...body, ...(bindings && { bindings }) }, root, removed);
      openIndex = -1;
      draw();
      toast(done);
    } catch (error) {
      const refused = error instanceof Refusal ? error.step : undefined;
      toast(failureText(error, (reason) => refusedText(reason.replace(/\.$/, ""), refused, entry.index + 1)));
    }
    container.inert = false;
  }

  return { render };
}

/** What can be done about a step that can't be made: it may be the changed one itself, or one that builds on it. */
function refusedText(reason: string, refused: number | undefined, changed: number): string {
  if (refused === undefined) return `Nejde přepočítat: ${reason}.`;
  return refused === changed
    ? `Nejde přepočítat: ${reason}. Zkus v tomto kroku jinou hodnotu.`
    : `Nejde přepočítat: ${reason}. Uprav nejdřív krok ${refused}, nebo ho smaž.`;
}

/** The recipe with the typed numbers; refuses what is no number or out of range. */
function changed({ root, path, index, node, ...entry }: Entry, fields: readonly TypedField[]): Change {
  const values: Record<string, number> = {};
  const bindings = { ...entry.bindings };
  for (const { field, input } of fields) {
    const [place, name] = field;
    const text = withoutUnit(input.value.trim(), name);
    if (!text && input.placeholder) continue;
    const value = numberIn(text);
    refuseOutOfRange(field, value);
    const isReversed = isSeenReversed(node, place);
    values[place] = storedNumber(node, place, isReversed ? 0 - value : value);
    const key = `${index}|${place}`;
    if (isExpression(text)) bindings[key] = isReversed ? negative(text) : text;
    else delete bindings[key];
  }
  const next = withValues(root, path, withSameMeasures(node, values));
  refuseFaultyBase(root, next);
  return { root: next, bindings };
}

/** "12 mm" is 12 in a field of millimetres; any other unit stays, and is refused. */
function withoutUnit(text: string, name: string): string {
  const unit = unitAfter(plainNumber(text));
  const number = text.slice(0, text.length - unit.length).trim();
  return unit && isUnitIn(name, unit) && !isExpression(number) ? number : text;
}

function numberIn(text: string): number {
  try {
    return evaluate(text);
  } catch (error) {
    throw new Refusal(`${sentenceOf(error)} (${text})`);
  }
}

/** Shows the expression that a number is bound to, else the number. A cut right through has no depth until one is typed. */
function input({ bindings, node, index, isThrough }: Entry, [path]: StepField): HTMLInputElement {
  const bound = readBindings(bindings).find((binding) => binding.step === index && binding.path === path);
  const field = make("input", bound ? "bound" : "");
  field.dataset.numbers = "";
  field.autocomplete = "off";
  // A phone would write another name than the parameter's.
  field.autocapitalize = "none";
  field.autocorrect = false;
  field.title = "Číslo, nebo výraz s parametry projektu (např. tloustka*2)";
  const [value, isReversed] = [readNumber(node, path) ?? 0, isSeenReversed(node, path)];
  if (bound) field.value = isReversed ? negative(bound.expression) : bound.expression;
  else if (isThrough && path === "height") field.placeholder = "průchozí";
  else field.value = typedNumber(isReversed ? 0 - value : value);
  return field;
}

function labelled(name: string, field: HTMLInputElement): HTMLElement {
  const label = make("label", "field history-field");
  label.append(make("span", "", name), field);
  return label;
}
