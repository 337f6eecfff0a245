/** The controls of a dialog or a form as plain values, to be kept for whoever comes back to it. */

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

/**
 * No secrets, and nothing that is only looked for. `data-unkept` marks further secrets with what is of no use without them,
 * what acts at once, so that there is nothing left to send, and rooms that keep their work themselves.
 */
const KEPT = ":not([data-unkept], [data-unkept] *)";
const FIELDS = `:is(input:not([type=file], [type=password], [type=search]), select, textarea)${KEPT}`;
const CHOICES = `:is(button[value][aria-pressed], button[value][role=tab])${KEPT}`;

const isTickBox = (control: HTMLElement): control is HTMLInputElement =>
  control instanceof HTMLInputElement && control.type === "checkbox";

const rowOf = (control: HTMLElement) => control.parentElement?.closest<HTMLElement>("[id]");

/**
 * By their names; a row of buttons of which one is pressed counts as one control. Those without a name are the room's own. A
 * dialog that asks for a single line has none: that is typed again in a moment.
 */
export function controlsIn(root: HTMLElement): Map<string, HTMLElement> {
  const controls = new Map<string, HTMLElement>();
  for (const field of root.querySelectorAll<Field>(FIELDS)) {
    // Two groups may have fields of the same names.
    const key = field.id || (field.name && `${rowOf(field)?.id} ${field.name}`);
    if (key) controls.set(key, field);
  }
  for (const choice of root.querySelectorAll<HTMLElement>(CHOICES)) {
    const row = rowOf(choice);
    if (row) controls.set(row.id, row);
  }
  const [only] = controls.values();
  const isLine = controls.size === 1 && only instanceof HTMLInputElement && only.type !== "hidden";
  return isLine && root instanceof HTMLDialogElement ? new Map() : controls;
}

/** The control that somebody has changed at this place of the page. */
export function controlAt(target: EventTarget | null): HTMLElement | undefined {
  // Many buttons show a drawing, which is an element of its own kind.
  if (!(target instanceof Element)) return undefined;
  if (target instanceof HTMLElement && target.matches(FIELDS)) return target;
  const choice = target.closest<HTMLElement>(CHOICES);
  return (choice && rowOf(choice)) ?? undefined;
}

export function valueIn(control: HTMLElement): string {
  if (isTickBox(control)) return String(control.checked);
  if (control.matches(FIELDS)) return (control as Field).value;
  const choices = [...control.querySelectorAll<HTMLButtonElement>(CHOICES)];
  return choices.find(({ ariaPressed, ariaSelected }) => (ariaPressed ?? ariaSelected) === "true")?.value ?? "";
}

/** What people call it. */
export function nameOf(control: HTMLElement): string {
  const [label] = (control as Field).labels ?? [];
  const texts = [...(label?.childNodes ?? [])].filter((node) => node !== control);
  return texts.map(({ textContent }) => textContent?.trim()).find(Boolean) ?? control.ariaLabel ?? "";
}

/** What a person reads where it has this value; nothing for a tick, a colour, or what was made beside the fields. */
export function textOf(control: HTMLElement, value: string): string {
  const choices = control.querySelectorAll<HTMLOptionElement | HTMLButtonElement>(`option, ${CHOICES}`);
  if (choices.length) return [...choices].find((choice) => choice.value === value)?.textContent?.trim() ?? "";
  return control.matches("textarea, input:not([type=hidden], [type=checkbox], [type=color])") ? value : "";
}

export const valuesIn = (root: HTMLElement): Map<string, string> =>
  new Map([...controlsIn(root)].map(([key, control]) => [key, valueIn(control)]));

/** Changes it as a person does: whatever listens to the control hears of it. */
export function enter(control: HTMLElement, value: string): void {
  if (valueIn(control) === value) return;
  // What is entered must be seen.
  const fold = control.closest("details");
  if (fold) fold.open = true;
  if (isTickBox(control)) control.click();
  else if (control.matches(FIELDS)) {
    const field = control as Field;
    const before = field.value;
    field.value = value;
    // What was chosen may no longer be on offer.
    if (field.value !== value) field.value = before;
    else for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
  } else {
    const choices = [...control.querySelectorAll<HTMLButtonElement>(CHOICES)];
    choices.find((choice) => choice.value === value)?.click();
  }
}

const WORDS = ["text", "email", "tel", "url"];
const NUMBERS = ["number", "date", "time"];
const LONG_TEXT = 20;

/** A single number is entered again sooner than it is looked for. */
export const A_MOMENT = 1;
/** A long text, two names or three numbers. */
export const MUCH_WORK = 3;

/** How much work is in it; a tick or a colour is nothing. */
export function workIn(control: HTMLElement): number {
  if (control instanceof HTMLTextAreaElement) return MUCH_WORK;
  if (!(control instanceof HTMLInputElement)) return 0;
  // Something that was made beside the fields, such as a list.
  if (control.type === "hidden" || control.value.length >= LONG_TEXT) return MUCH_WORK;
  if (NUMBERS.includes(control.type)) return A_MOMENT;
  return WORDS.includes(control.type) ? 1.5 : 0;
}
