/**
 * How fields are typed into, the same in every panel, dialog and screen. What somebody types is an entry until Enter or
 * leaving the field takes it over, or Escape gives it up; the model's own undo begins where the entry ends.
 */
import { czechNumber } from "../model/numbers.ts";
import { isSeveralNumbers, isUnitIn, plainNumber, unitAfter } from "../model/typed-number.ts";
import { nameOf } from "./kept-controls.ts";
import { drop, on } from "./page-events.ts";
import { isPcEditor } from "./pc-layout.ts";
import { toast } from "./toast.ts";

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** What one field remembers. */
interface FieldState {
  /** What `showValue` wrote last. */
  shown?: string;
  /** What is being typed. */
  entry?: Entry | undefined;
  /** It shows a whole value that nobody has clicked into nor typed over yet. */
  isFresh?: boolean;
}

interface Entry {
  /** What the field showed before. */
  readonly before: string;
  /** A number as it was typed, with the signs that the browser leaves out; unknown after a correction. */
  typed?: string | undefined;
}

const states = new WeakMap<EventTarget, FieldState>();

function stateOf(field: EventTarget): FieldState {
  const state = states.get(field) ?? {};
  states.set(field, state);
  return state;
}

const isTextField = (target: unknown): target is TextField =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

const isNumberField = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === "number";

/** Numbers with a unit or a formula stand in text fields. */
const isOfNumbers = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.matches("[type=number], [inputmode=decimal]");

/** Whether something stands in the field that nobody has taken over yet. */
export function hasEntry(target: EventTarget | null): boolean {
  const entry = isTextField(target) && states.get(target)?.entry;
  return !!entry && (target.value !== entry.before || target.validity.badInput);
}

/** Takes over what is being typed, since the hand goes on to something that takes no focus by itself. */
export function finishEntry(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/**
 * Writes a value into a field only when it is another one than last time, so that a redraw never takes away half a word.
 * After an action of its own the field shows the value again `anyway`.
 */
export function showValue(field: HTMLInputElement, value: string, anyway = false): void {
  const state = stateOf(field);
  if (state.shown === value && !anyway) return;
  state.shown = value;
  state.entry = undefined;
  field.value = value;
  if (document.activeElement === field) markWhole(field);
}

/** Whoever types on means another value, not more digits. */
function markWhole(field: HTMLInputElement): void {
  field.select();
  stateOf(field).isFresh = true;
}

/** Three fields for X, Y and Z have their unit in common, behind the words above them. */
const headingOf = (field: HTMLInputElement) =>
  field.closest(".vector")?.previousElementSibling?.closest(".section-label");

/** What a field takes, with the name and the limits that it has on the page; for refusals of a tool's own. */
export function wantedIn(field: HTMLInputElement): string {
  const label = nameOf(field);
  if (!field.min || !field.max) return `${label}: zadej číslo.`;
  const [from, most] = [field.min, field.max].map((limit) => czechNumber(Number(limit), 4));
  const unit = headingOf(field)?.lastElementChild?.textContent;
  const to = unit ? `${most} ${unit}` : most;
  return field.step === "1"
    ? `${label}: zadej celé číslo od ${from} do ${to}.`
    : `${label}: zadej hodnotu od ${from} do ${to}.`;
}

export function setupNumberFields(): void {
  let ownSign = ownDecimalSign();
  // Some take that of the page's language.
  on("trelmo:lang", () => (ownSign = ownDecimalSign()));
  document.addEventListener("focusin", ({ target }) => {
    if (isTextField(target)) followVisit(target, ownSign);
  });
  const unmark = ({ target, shiftKey }: PointerEvent) => {
    // A press on digits that are still marked would be about to drag them away, and not to draw over some.
    if (isOfNumbers(target) && !shiftKey) getSelection()?.removeAllRanges();
  };
  document.addEventListener("pointerdown", unmark, { capture: true });
}

/** Listens from the moment the field gets the focus until it loses it. */
function followVisit(field: TextField, ownSign: string): void {
  const state = stateOf(field);
  state.isFresh = true;
  const visit = new AbortController();
  const { signal } = visit;
  // Ahead of whoever takes the value, and of whatever the keys close or run.
  const early = { capture: true, signal };

  const end = () => {
    state.entry = undefined;
    visit.abort();
  };
  field.addEventListener("focusout", end, { signal });
  field.addEventListener("input", () => (state.isFresh = false), early);
  document.addEventListener("keydown", letGo, { signal });
  if (field instanceof HTMLInputElement) {
    window.addEventListener("keydown", (event) => event.target === field && leaveByEscape(event, field), early);
    if (isOfNumbers(field)) markOnFirstClick(field, signal);
  }
  if (!isNumberField(field)) {
    field.addEventListener("beforeinput", () => (state.entry ??= { before: field.value }), early);
    field.addEventListener("change", () => (state.entry = undefined), early);
    return;
  }
  field.addEventListener("beforeinput", (event) => typeNumber(event, field, ownSign), early);
  field.addEventListener("change", (event) => takeNumber(event, field), early);
  field.addEventListener("keydown", (event) => stepFinely(event, field), { signal });
  field.addEventListener("wheel", () => leaveToPage(field), { passive: true, signal });
}

function typeNumber(event: InputEvent, field: HTMLInputElement, ownSign: string): void {
  const { inputType, data } = event;
  if (inputType.startsWith("history")) {
    // The browser would go back digit by digit, and into fields that were left long ago.
    event.preventDefault();
    if (hasEntry(field)) giveUp(field);
    return;
  }
  const state = stateOf(field);
  state.entry ??= { before: field.value };
  if (!data) {
    state.entry.typed = undefined;
    return;
  }
  const text = typedText(field, state.entry, plainNumber(data)).replace(".", ownSign);
  if (text === data) return;
  event.preventDefault();
  document.execCommand("insertText", false, text);
}

/**
 * What comes into the field for this: not the field's own unit. Where the browser would leave out what makes another number of
 * it, the field becomes unreadable, and so is refused like every other text that is no number.
 */
function typedText(field: HTMLInputElement, entry: Entry, text: string): string {
  const before = String(getSelection()) ? "" : (entry.typed ?? field.value);
  entry.typed = before + text;
  const refusal = refusalOf(field, entry.typed, true);
  if (!refusal) return text.slice(0, text.length - Math.min(text.length, unitAfter(entry.typed).length));
  toast(refusal);
  // Two of these signs never are a number.
  return "--";
}

/** Of a unit only the first letters may be there `soFar`. */
function refusalOf(field: HTMLInputElement, typed: string, soFar = false): string | undefined {
  if (isSeveralNumbers(typed)) return "Napiš jedno číslo, pole samo nepočítá.";
  const unit = unitAfter(typed);
  return !unit || isUnitIn(wordsAt(field), unit, soFar) ? undefined : wantedIn(field);
}

/**
 * A field says its unit in its label, its placeholder or the heading above it, and `data-unit` where there is no room for it:
 * "20 mm" is 20 there, and "2 cm" isn't 2.
 */
function wordsAt(field: HTMLInputElement): string {
  const labels = [...(field.labels ?? []), headingOf(field)].map((label) => label?.textContent);
  const { dataset } = field.closest<HTMLElement>("[data-unit]") ?? field;
  return [...labels, field.ariaLabel, field.placeholder, dataset.unit].join(" ");
}

/**
 * What can't be read as a number never reaches whoever asks the field, who would take it for an empty one: the old value comes
 * back, with a word.
 */
function takeNumber(event: Event, field: HTMLInputElement): void {
  const { typed = "" } = stateOf(field).entry ?? {};
  if (field.validity.badInput || refusalOf(field, typed)) {
    event.stopImmediatePropagation();
    restore(field);
    toast(wantedIn(field));
    dropRestOfPress();
  }
  stateOf(field).entry = undefined;
}

/**
 * A button that is pressed straight from a refused field was meant for the new value, and must not act on the old one; nor must
 * a form that Enter sends. The next press is another one.
 */
function dropRestOfPress(): void {
  const press = new AbortController();
  function follow(event: Event): void {
    if (/down$/.test(event.type)) press.abort();
    else if (event.type === "submit" || (event.target as Element).closest("button:not([data-close-dialog])"))
      drop(event);
  }
  for (const type of ["click", "submit", "pointerdown", "keydown"]) {
    document.addEventListener(type, follow, { capture: true, signal: press.signal });
  }
}

function restore(field: HTMLInputElement): void {
  const state = stateOf(field);
  field.value = state.entry?.before ?? "";
  state.entry = undefined;
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

/** Shows the old value again, ready for another one. */
function giveUp(field: HTMLInputElement): void {
  restore(field);
  markWhole(field);
}

/** Escape gives up a number that is being typed, and only the next one closes what it stands in. */
function leaveByEscape(event: KeyboardEvent, field: HTMLInputElement): void {
  if (event.key !== "Escape" || !hasEntry(field)) return;
  // In a form the words go with the whole form, and a little one over a drawing is an entry as a whole.
  if (field.type !== "number" && (field.type !== "text" || field.form)) return;
  if (field.closest("[data-entry]")) return;
  giveUp(field);
  drop(event);
  if (!field.closest("dialog")) field.blur();
}

/** Enter takes over what was typed, and a key that the field has no use for belongs to the workspace again. */
function letGo({ key, target, defaultPrevented }: KeyboardEvent): void {
  if (defaultPrevented || !(target instanceof HTMLInputElement) || target.form) return;
  if ((key === "Enter" && isNumberField(target)) || (/^(Enter|Escape)$/.test(key) && isPcEditor())) target.blur();
}

/** The arrow keys go by one, which would be the whole range of a clearance. */
function stepFinely({ key }: KeyboardEvent, field: HTMLInputElement): void {
  if (!key.startsWith("Arrow") || field.step !== "any" || !field.max || Number(field.max) > 10) return;
  field.step = Number(field.max) > 1 ? "0.05" : "0.01";
  setTimeout(() => {
    field.step = "any";
  });
}

/** The wheel scrolls: a field that can't be written to for a moment keeps its number. */
function leaveToPage(field: HTMLInputElement): void {
  if (field.readOnly) return;
  field.readOnly = true;
  setTimeout(() => {
    field.readOnly = false;
  });
}

/**
 * The first click into a field of numbers selects its value, also when a dialog or Tab has led there before; the next one
 * sets the cursor.
 */
function markOnFirstClick(field: HTMLInputElement, signal: AbortSignal): void {
  const state = stateOf(field);
  let isClicked = false;
  function mark() {
    // What is marked by now, somebody has drawn over, and means that.
    if (isClicked && !signal.aborted && !String(getSelection())) field.select();
    isClicked = false;
  }
  function click() {
    if (!state.isFresh) return;
    state.isFresh = false;
    // Browsers drop an old mark only once the click is over.
    isClicked = true;
    setTimeout(mark);
  }
  field.addEventListener("click", click, { signal });
  // A quick hand types before that.
  field.addEventListener("keydown", mark, { capture: true, signal });
}

/** Browsers take the decimal sign of their own language alone, and drop the other one without a word. */
function ownDecimalSign(): "," | "." {
  const probe = Object.assign(document.createElement("input"), { type: "number", inputMode: "none", step: "any" });
  const focused = document.activeElement;
  document.body.append(probe);
  probe.focus({ preventScroll: true });
  document.execCommand("insertText", false, "1,5");
  const sign = probe.value === "1.5" ? "," : ".";
  probe.remove();
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return sign;
}
