/**
 * How fields are typed into, the same in every panel, dialog and screen. What somebody types is an entry until Enter or
 * leaving the field takes it over, or Escape gives it up; the model's own undo begins where the entry ends.
 */
import { czechNumber } from "../model/numbers.ts";
import { isSeveralNumbers, plainNumber } from "../model/typed-number.ts";
import { isPcEditor } from "./pc-layout.ts";
import { toast } from "./toast.ts";

type TextField = HTMLInputElement | HTMLTextAreaElement;

interface Entry {
  readonly field: TextField;
  /** What the field showed before. */
  readonly before: string;
  /** A number as it was typed, with the signs that the browser leaves out; unknown after a correction. */
  typed?: string | undefined;
}

/** What is being typed. */
let entry: Entry | undefined;

const isNumberField = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === "number";

/** Whether something stands in the field that nobody has taken over yet. */
export const hasEntry = (target: EventTarget | null): boolean =>
  !!entry && entry.field === target && (entry.field.value !== entry.before || entry.field.validity.badInput);

/** Takes over what is being typed, since the hand goes on to something that takes no focus by itself. */
export function finishEntry(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

const shown = new WeakMap<HTMLInputElement, string>();

/**
 * Writes a value into a field only when it is another one than last time, so that a redraw never takes away half a word.
 * After an action of its own the field shows the value again `anyway`.
 */
export function showValue(field: HTMLInputElement, value: string, anyway = false): void {
  if (shown.get(field) === value && !anyway) return;
  shown.set(field, value);
  field.value = value;
  if (entry?.field === field) entry = undefined;
  // Whoever types on means another value, not more digits.
  if (document.activeElement !== field) return;
  field.select();
  reached = field;
}

/** What a field takes, with the name and the limits that it has on the page; for refusals of a tool's own. */
export function wantedIn(field: HTMLInputElement): string {
  const words = [...(field.labels?.[0]?.childNodes ?? [])].map(({ textContent }) => textContent?.trim());
  const label = words.find(Boolean) ?? field.ariaLabel;
  if (!field.min || !field.max) return `${label}: zadej číslo.`;
  const [from, to] = [field.min, field.max].map((limit) => czechNumber(Number(limit), 4));
  return field.step === "1"
    ? `${label}: zadej celé číslo od ${from} do ${to}.`
    : `${label}: zadej hodnotu od ${from} do ${to}.`;
}

export function setupNumberFields(): void {
  const ownSign = ownDecimalSign();

  function beforeInput(event: InputEvent): void {
    const { target, inputType, data } = event;
    if (!(target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement)) return;
    if (inputType.startsWith("history") && isNumberField(target)) {
      // The browser would go back digit by digit, and into fields that were left long ago.
      event.preventDefault();
      if (hasEntry(target)) giveUp(target);
      return;
    }
    if (entry?.field !== target) entry = { field: target, before: target.value };
    if (!isNumberField(target)) return;
    if (!data) {
      entry.typed = undefined;
      return;
    }
    const text = typedText(entry, plainNumber(data)).replace(".", ownSign);
    if (text === data) return;
    event.preventDefault();
    document.execCommand("insertText", false, text);
  }

  function takenOver(event: Event): void {
    const { target, type } = event;
    if (!entry || entry.field !== target) return;
    if (type === "change" && isNumberField(target) && target.validity.badInput) refuse(event, target);
    entry = undefined;
  }

  document.addEventListener("beforeinput", beforeInput, { capture: true });
  document.addEventListener("change", takenOver, { capture: true });
  document.addEventListener("focusout", takenOver);
  for (const type of ["pointerdown", "keydown"]) {
    document.addEventListener(type, () => (hasRefused = false), { capture: true });
  }
  document.addEventListener("click", dropAfterRefusal, { capture: true });
  document.addEventListener("submit", dropAfterRefusal, { capture: true });
  // Ahead of whatever the keys close or run.
  window.addEventListener("keydown", leaveByEscape, { capture: true });
  document.addEventListener("keydown", letGo);
  document.addEventListener("wheel", leaveToPage, { capture: true, passive: true });
  selectOnFirstClick();
}

/** A field that nobody can read as a number; two of these signs never are one. */
const UNREADABLE = "--";

/**
 * What comes into the field for this. Where the browser would leave out a sign and join the digits on both sides of it, the
 * field becomes unreadable, and so is refused like every other text that is no number.
 */
function typedText(typing: Entry, text: string): string {
  const before = String(getSelection()) ? "" : (typing.typed ?? typing.field.value);
  typing.typed = before + text;
  if (isSeveralNumbers(before) || !isSeveralNumbers(typing.typed)) return text;
  toast("Napiš jedno číslo, pole samo nepočítá.");
  return `${UNREADABLE}${text}`;
}

/** Whether the press that goes on has left a field that could not be read. */
let hasRefused = false;

/**
 * What can't be read as a number never reaches whoever asks the field, who would take it for an empty one: the old value comes
 * back, with a word.
 */
function refuse(event: Event, field: HTMLInputElement): void {
  event.stopImmediatePropagation();
  restore(field);
  toast(wantedIn(field));
  hasRefused = true;
}

/**
 * A button that is pressed straight from such a field was meant for the new value, and must not act on the old one; nor must a
 * form that Enter sends.
 */
function dropAfterRefusal(event: Event): void {
  const isMeant = event.type === "submit" || (event.target as Element).closest("button:not([data-close-dialog])");
  if (!hasRefused || !isMeant) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

function restore(field: HTMLInputElement): void {
  field.value = entry?.before ?? "";
  entry = undefined;
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

/** Shows the old value again, ready for another one. */
function giveUp(field: HTMLInputElement): void {
  restore(field);
  field.select();
  reached = field;
}

/** Escape gives up a number that is being typed, and only the next one closes what it stands in. */
function leaveByEscape(event: KeyboardEvent): void {
  const { key, target } = event;
  if (key !== "Escape" || !(target instanceof HTMLInputElement) || !hasEntry(target)) return;
  // In a form the words go with the whole form, and a little one over a drawing is an entry as a whole.
  if (target.type !== "number" && (target.type !== "text" || target.form)) return;
  if (target.closest("[data-entry]")) return;
  giveUp(target);
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!target.closest("dialog")) target.blur();
}

/** Enter takes over what was typed, and a key that the field has no use for belongs to the workspace again. */
function letGo({ key, target, defaultPrevented }: KeyboardEvent): void {
  if (defaultPrevented || !(target instanceof HTMLInputElement) || target.form) return;
  if ((key === "Enter" && isNumberField(target)) || (/^(Enter|Escape)$/.test(key) && isPcEditor())) target.blur();
}

/** The wheel scrolls: a field that can't be written to for a moment keeps its number. */
function leaveToPage({ target }: WheelEvent): void {
  if (!isNumberField(target) || target !== document.activeElement || target.readOnly) return;
  target.readOnly = true;
  setTimeout(() => {
    target.readOnly = false;
  });
}

/** The field that shows a whole value which nobody has clicked into nor typed over yet. */
let reached: EventTarget | null = null;

/**
 * The first click into a field of numbers selects its value, also when a dialog or Tab has led there before; the next one
 * sets the cursor.
 */
function selectOnFirstClick(): void {
  const isOfNumbers = (target: EventTarget | null): target is HTMLInputElement =>
    target instanceof HTMLInputElement && target.matches("[type=number], [inputmode=decimal]");
  let clicked: HTMLInputElement | undefined;
  function markClicked() {
    // What is marked by now, somebody has drawn over, and means that.
    if (clicked && clicked === document.activeElement && !String(getSelection())) clicked.select();
    clicked = undefined;
  }
  const pressed = ({ target, shiftKey }: PointerEvent) => {
    // A press on digits that are still marked would be about to drag them away, and not to draw over some.
    if (isOfNumbers(target) && !shiftKey) getSelection()?.removeAllRanges();
  };
  document.addEventListener("pointerdown", pressed, { capture: true });
  document.addEventListener("focusin", ({ target }) => {
    reached = target;
  });
  document.addEventListener("input", ({ target }) => {
    if (target === reached) reached = null;
  });
  document.addEventListener("click", ({ target }) => {
    // The click that opens a dialog comes by here when the dialog's field has the focus already.
    if (target !== reached) return;
    reached = null;
    if (!isOfNumbers(target)) return;
    // Browsers drop an old mark only once the click is over.
    clicked = target;
    setTimeout(markClicked);
  });
  // A quick hand types before that.
  document.addEventListener("keydown", markClicked, { capture: true });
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
