/**
 * How fields are typed into, the same in every panel, dialog and screen. What somebody types is an entry until Enter or
 * leaving the field takes it over, or Escape gives it up; the model's own undo begins where the entry ends.
 */
import { czechNumber } from "../model/numbers.ts";
import { groupedNumber, isSeveralNumbers, isUnitIn, plainNumber, unitAfter } from "../model/typed-number.ts";
import { nameOf } from "./kept-controls.ts";
import { drop, on } from "./page-events.ts";
import { isPcEditor } from "./pc-layout.ts";
import { toast } from "./toast.ts";

type TextField = HTMLInputElement | HTMLTextAreaElement;

/** The one field that somebody is in. */
interface Visit {
  readonly field: TextField;
  /** It shows a whole value that nobody has clicked into nor typed over yet. */
  isFresh: boolean;
  /** Its value is marked when the mouse is let go: what was marked while it goes down, Safari takes away. */
  isToMark?: boolean;
  /** What is being typed. */
  entry?: Entry | undefined;
}

interface Entry {
  /** What the field showed before. */
  readonly before: string;
  /** A number as it was typed, with the signs that the browser leaves out; unknown after a correction. */
  typed?: string | undefined;
  /** The same with its own signs, while it is certain that it was typed from left to right. */
  signed?: string | undefined;
}

let visit: Visit | undefined;
let ownSign: "," | ".";
/** Who reads and writes English alone means 1250 by "1,250". */
let isEnglish = false;
/** An arrow key, or a press that may be on a little arrow, is being acted on. */
let isStepping = false;
/** The mouse is held down on a field of numbers. */
let isPressed = false;
/** What comes in is this module's own text, about which Safari asks as well. */
let isInserting = false;

const isTextField = (target: unknown): target is TextField =>
  target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;

const isNumberField = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.type === "number";

/**
 * Formulas stand in text fields. Like every number that may be negative they have no `inputmode`, for which an iPhone shows
 * digits and the decimal sign alone.
 */
const isOfNumbers = (target: unknown): target is HTMLInputElement =>
  target instanceof HTMLInputElement && target.matches("[type=number], [data-numbers]");

/** Whether something stands in the field that nobody has taken over yet. */
export function hasEntry(target: EventTarget | null): boolean {
  const { field, entry } = visit ?? {};
  return !!field && field === target && !!entry && (field.value !== entry.before || field.validity.badInput);
}

/** Takes over what is being typed, since the hand goes on to something that takes no focus by itself. */
export function finishEntry(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
}

/**
 * Writes a value into a field, but never over half a word for a redraw of what stood there before. After an action of its own
 * the field shows the value again `anyway`.
 */
export function showValue(field: HTMLInputElement, value: string, anyway = false): void {
  const now = hasEntry(field) ? visit?.entry?.before : field.value;
  if (now === value && !anyway) return;
  field.value = value;
  if (visit?.field === field) beginAnew(visit);
}

/** Whoever types on means another value, not more digits. */
function beginAnew(at: Visit): void {
  at.entry = undefined;
  at.isFresh = true;
  // It would bring the keyboard back into a field that is being left.
  if (document.activeElement !== at.field) return;
  if (isPressed) at.isToMark = true;
  else at.field.select();
}

/** A number that was stepped to, or taken over by Enter, is a whole one: the next digit begins another. */
function markAnew(at: Visit): void {
  if (!isOfNumbers(at.field) || document.activeElement !== at.field) return;
  at.isFresh = true;
  at.field.select();
}

/** Three fields for X, Y and Z have their unit in common, behind the words above them. */
const headingOf = (field: TextField) => field.closest(".vector")?.previousElementSibling?.closest(".section-label");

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
  ownSign = ownDecimalSign();
  // Some take that of the page's language.
  on("trelmo:lang", (language) => {
    ownSign = ownDecimalSign();
    isEnglish = language === "en" && ownSign === ".";
  });
  // Ahead of whoever shows the whole value to those who come in.
  const begin = ({ target }: FocusEvent) => {
    visit = isTextField(target) ? { field: target, isFresh: true } : undefined;
  };
  document.addEventListener("focus", begin, { capture: true });
  document.addEventListener("focusout", () => (visit = undefined));
  window.addEventListener("keydown", letGo);

  /** Ahead of whoever takes the value, and of whatever the keys close or run. */
  function early<Type extends keyof WindowEventMap>(type: Type, act: (event: WindowEventMap[Type], at: Visit) => void) {
    const follow = (event: WindowEventMap[Type]) => {
      if (visit && event.target === visit.field) act(event, visit);
    };
    window.addEventListener(type, follow, { capture: true, passive: type === "wheel" });
  }
  early("beforeinput", (event, at) => {
    at.entry ??= { before: at.field.value };
    if (isNumberField(at.field) && !isStep(event) && !isInserting) typeNumber(event, at, at.entry);
  });
  early("input", (event, at) => {
    at.isFresh = false;
    // The arrows have made another whole value.
    if (!(event instanceof InputEvent) || isStep(event)) markAnew(at);
  });
  early("change", (event, at) => {
    if (isNumberField(at.field)) takeNumber(event, at, at.field);
    at.entry = undefined;
  });
  early("keydown", (event, at) => {
    leaveByEscape(event, at);
    if (event.key === "Enter") markAnew(at);
    if (/^(Arrow|Home|End)/.test(event.key)) moveCursor(at);
    if (event.key.startsWith("Arrow") && isNumberField(at.field)) stepFinely(at.field, setTimeout);
  });
  early("wheel", (_, { field }) => isNumberField(field) && leaveToPage(field));
  early("click", markOnFirstClick);
  const press = ({ target, shiftKey, button }: PointerEvent) => {
    isPressed = isOfNumbers(target) && button === 0;
    // A press on digits that are still marked would be about to drag them away, and not to draw over some.
    if (isOfNumbers(target) && !shiftKey) getSelection()?.removeAllRanges();
  };
  document.addEventListener("pointerdown", press, { capture: true });
  const lift = () => {
    isPressed = false;
    if (visit?.isToMark) visit.field.select();
    if (visit) visit.isToMark = false;
  };
  for (const type of ["pointerup", "pointercancel", "keydown"]) window.addEventListener(type, lift, { capture: true });
  // The little arrows obey the mouse, as which a finger's tap comes, too.
  const pressArrow = ({ target, button }: MouseEvent) => {
    // The menu of the other button would keep the release to itself.
    if (!isNumberField(target) || button !== 0) return;
    stepFinely(target, (act) => window.addEventListener("mouseup", act, { capture: true, once: true }));
  };
  document.addEventListener("mousedown", pressArrow, { capture: true });
}

/**
 * Firefox reports the arrows of a number field as if a word were replaced, and Chromium as if the new value were typed, with a
 * point in every language.
 */
const isStep = ({ target, inputType, data }: InputEvent) =>
  isNumberField(target) &&
  (inputType === "insertReplacementText" ||
    (isStepping && inputType === "insertText" && /^-?\d*\.\d+$/.test(data ?? "")));

function typeNumber(event: InputEvent, at: Visit, entry: Entry): void {
  const { inputType, data } = event;
  if (inputType.startsWith("history")) {
    // The browser would go back digit by digit, and into fields that were left long ago.
    event.preventDefault();
    if (hasEntry(at.field)) giveUp(at);
  } else if (!data) {
    // Enter comes here, too, before the value is taken.
    if (inputType === "insertLineBreak") return;
    entry.typed = undefined;
    const signed = inputType === "deleteContentBackward" && !String(getSelection()) ? (entry.signed ?? "") : "";
    const left = signed.slice(0, -1);
    // In English the fourth digit behind a comma had made a fraction of thousands.
    const again = /^\D*\d+,\d{4}$/.test(signed) && groupedNumber(left, isEnglish);
    if (again) {
      event.preventDefault();
      at.field.select();
      insert(again);
    }
    // Where thousands stand as digits alone, it is these that are taken back.
    entry.signed = again || !groupedNumber(signed, isEnglish) ? left : undefined;
  } else {
    const marked = plainNumber(String(getSelection()));
    const before = entry.signed && !marked ? entry.signed : marked === at.field.value ? "" : undefined;
    const text = typedText(at.field, entry, plainNumber(data), event.cancelable).replace(".", ownSign);
    const signed = before === undefined || text === "++" ? undefined : before + (text && data.trim());
    const grouped = text && groupedNumber(signed ?? "", isEnglish);
    if (grouped || text !== data) {
      event.preventDefault();
      if (grouped) at.field.select();
      insert(grouped ? grouped.replace(".", ownSign) : text);
    }
    entry.signed = signed;
    if (grouped) entry.typed = grouped;
  }
}

function insert(text: string): void {
  isInserting = true;
  try {
    document.execCommand("insertText", false, text);
  } finally {
    isInserting = false;
  }
}

/**
 * What comes into the field for this: not the field's own unit. Where the browser would leave out what makes another number of
 * it, the field becomes unreadable, and so is refused like every other text that is no number.
 */
function typedText(field: TextField, entry: Entry, text: string, isOurs: boolean): string {
  const marked = String(getSelection());
  entry.typed = (marked ? "" : (entry.typed ?? field.value)) + text;
  // The browser would leave letters out, and take the marked digits along.
  if (marked && plainNumber(marked) !== field.value && !/[\d\s.,e+-]/i.test(text)) return "++";
  const refusal = refusalOf(field, entry.typed, true);
  if (!refusal) {
    // Safari would keep the words before a number, and then read none. What a dead key composes comes in anyway, and would do so twice.
    const [words] = (isOurs && /^[^\d.,e+-]*/i.exec(entry.typed)) || [""];
    const from = Math.max(0, words.length - (entry.typed.length - text.length));
    return text.slice(from, text.length - Math.min(text.length, unitAfter(entry.typed).length));
  }
  toast(refusal);
  // Two of these signs never are a number, and the one that a correction may leave doesn't change it.
  return "++";
}

/** Of a unit only the first letters may be there `soFar`. */
function refusalOf(field: TextField, typed: string, soFar = false): string | undefined {
  if (isSeveralNumbers(typed)) return "Napiš jedno číslo, pole samo nepočítá.";
  const unit = unitAfter(typed);
  if (!unit || isUnitIn(wordsAt(field), unit, soFar)) return undefined;
  // Its range would be no reason: the number may lie in it.
  return `${nameOf(field)}: napiš jen číslo, bez jednotky.`;
}

/**
 * A field says its unit in its label, its placeholder or the heading above it, and `data-unit` where there is no room for it:
 * "20 mm" is 20 there, and "2 cm" isn't 2.
 */
function wordsAt(field: TextField): string {
  const labels = [...(field.labels ?? []), headingOf(field)].map((label) => label?.textContent);
  const { dataset } = field.closest<HTMLElement>("[data-unit]") ?? field;
  return [...labels, field.ariaLabel, field.placeholder, dataset.unit].join(" ");
}

/**
 * What can't be read as a number never reaches whoever asks the field, who would take it for an empty one: the old value comes
 * back, with a word.
 */
function takeNumber(event: Event, at: Visit, field: HTMLInputElement): void {
  const { typed } = at.entry ?? {};
  // Where the browser leaves out letters, a field that got nothing else looks like an emptied one.
  const isUnreadable = field.validity.badInput || (typed !== undefined && !field.value);
  const refusal = refusalOf(field, typed ?? "") ?? (isUnreadable && wantedIn(field));
  if (!refusal) return;
  event.stopImmediatePropagation();
  giveUp(at);
  toast(refusal);
  dropRestOfPress();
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

/** Shows the old value again, ready for another one. */
function giveUp(at: Visit): void {
  at.field.value = at.entry?.before ?? "";
  at.field.dispatchEvent(new Event("input", { bubbles: true }));
  beginAnew(at);
}

/** Escape gives up a number that is being typed, and only the next one closes what it stands in. */
function leaveByEscape(event: KeyboardEvent, at: Visit): void {
  const { field } = at;
  if (event.key !== "Escape" || !hasEntry(field)) return;
  // In a form the words go with the whole form, and a little one over a drawing is an entry as a whole.
  if ((!isNumberField(field) && (field.type !== "text" || field.form)) || field.closest("[data-entry]")) return;
  giveUp(at);
  drop(event);
  if (!field.closest("dialog")) field.blur();
}

/** Enter takes over what was typed, and a key that the field has no use for belongs to the workspace again. */
function letGo({ key, target, defaultPrevented }: KeyboardEvent): void {
  if (defaultPrevented || !(target instanceof HTMLInputElement) || target.form) return;
  if ((key === "Enter" && isNumberField(target)) || (/^(Enter|Escape)$/.test(key) && isPcEditor())) target.blur();
}

/**
 * The arrow keys go by one, and so do the little arrows in the field, which would be the whole range of a clearance. What suits
 * the field stands in its `data-step`; as its `step` it would refuse all that lies between.
 */
function stepFinely(field: HTMLInputElement, whenDone: (act: () => void) => void): void {
  const range = Number(field.max) || Number.POSITIVE_INFINITY;
  const step = field.dataset.step ?? (range > 10 ? undefined : range > 1 ? "0.05" : "0.01");
  const isFine = step && field.step === "any";
  if (isFine) field.step = step;
  isStepping = true;
  whenDone(() => {
    if (isFine) field.step = "any";
    isStepping = false;
  });
}

/**
 * The wheel scrolls: a field that can't be written to for a moment keeps its number. A trackpad turns it for a second after the
 * fingers are lifted, and who types by then writes.
 */
function leaveToPage(field: HTMLInputElement): void {
  if (field.readOnly) return;
  field.readOnly = true;
  const done = new AbortController();
  function writeAgain() {
    done.abort();
    field.readOnly = false;
  }
  setTimeout(writeAgain);
  window.addEventListener("keydown", writeAgain, { capture: true, signal: done.signal });
}

/**
 * The first click into a field of numbers selects its value, also when a dialog or Tab has led there before; the next one
 * sets the cursor. A double click means a number as a whole, of which the browser leaves out the sign; in a formula it marks a word.
 */
function markOnFirstClick({ detail }: MouseEvent, at: Visit): void {
  // What is marked by now, somebody has drawn over, and means that.
  const isMarked = Boolean(String(getSelection()));
  const isWhole = detail > 1 && (!isMarked || /^-?[\d\s.,]*$/.test(at.field.value));
  if ((isWhole || (at.isFresh && !isMarked)) && isOfNumbers(at.field)) at.field.select();
  at.isFresh = false;
  moveCursor(at);
}

/** Nobody tells where in a number it stands now. */
function moveCursor({ entry }: Visit): void {
  if (entry) entry.signed = undefined;
}

/** Browsers take the decimal sign of their own language alone, and drop the other one without a word. */
function ownDecimalSign(): "," | "." {
  const probe = Object.assign(document.createElement("input"), { type: "number", inputMode: "none", step: "any" });
  const focused = document.activeElement;
  document.body.append(probe);
  probe.focus({ preventScroll: true });
  // What comes in here stays as it is.
  visit = undefined;
  document.execCommand("insertText", false, "1,5");
  const sign = probe.value === "1.5" ? "," : ".";
  probe.remove();
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return sign;
}
