/** Controls that forms and lists share. */
import { layerHeights } from "../model/nozzle.ts";
import { button, byId, input, make, onSubmit } from "./elements.ts";
import { markTabs } from "./tabs.ts";

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement;

type Values = Readonly<Record<string, string | number | boolean | null | undefined>>;

/** Reads and fills the named fields of a form. */
export function fieldsOf(id: string) {
  const form = byId(id, HTMLFormElement);
  const field = (name: string) => form.elements.namedItem(name) as Field;
  /** What the fields were last filled with. */
  const filled = new Map<string, string | boolean>();
  const stateOf = (each: Field) => (each.type === "checkbox" ? (each as HTMLInputElement).checked : each.value);

  function fill(values: Values) {
    for (const [name, value] of Object.entries(values)) {
      const each = field(name);
      if (typeof value === "boolean") (each as HTMLInputElement).checked = value;
      else each.value = String(value ?? "");
      filled.set(name, stateOf(each));
    }
  }

  const text = (name: string): string => field(name).value.trim();
  const optional = (name: string) => (field(name).value === "" ? null : Number(field(name).value));
  const number = (name: string): number => optional(name) ?? 0;
  const isChecked = (name: string): boolean => (field(name) as HTMLInputElement).checked;
  return {
    form,
    text,
    number,
    /** Null when the field is empty. */
    optional,
    isChecked,
    fill,
    /** What the fields say, as a record like this one. */
    entered<Shown extends object>(like: Shown): Shown {
      const read = { boolean: isChecked, number, string: text };
      const values = Object.entries(like).map(([name, value]) => [name, read[typeof value as keyof typeof read](name)]);
      return Object.fromEntries(values) as Shown;
    },
    /**
     * The same, but what somebody has entered since the last filling stays: they haven't saved it yet. Returns the values that
     * are shown now.
     */
    follow(values: Values): Values {
      const isUntouched = ([name]: [string, unknown]) => stateOf(field(name)) === filled.get(name);
      const followed = Object.fromEntries(Object.entries(values).filter(isUntouched));
      fill(followed);
      return followed;
    },
    onChange(name: string, act: (value: string) => void, event: "change" | "input" = "change") {
      field(name).addEventListener(event, () => act(field(name).value));
    },
    /** The browser has checked the fields by then. */
    onSubmit: (act: () => unknown) => onSubmit(id, act),
  };
}

/**
 * A form on a screen that shows a stored record. Its fields follow the record, whoever changes that; what somebody has
 * entered stays until it is saved. `save` returns false when it couldn't be; it learns over which values somebody has written
 * that are no longer those of the record.
 */
export function recordForm<Shown extends Values>(
  id: string,
  record: () => Shown,
  save: (before: Partial<Shown>) => unknown,
) {
  const fields = fieldsOf(id);
  fields.form.dataset.about = "record";
  let shown: Values = {};
  function fill() {
    shown = record();
    fields.fill(shown);
  }
  function follow() {
    shown = { ...shown, ...fields.follow(record()) };
  }
  fields.onSubmit(async () => {
    // The other fields must not bring back what the record has lost meanwhile, nor wipe what it has learned.
    follow();
    const now: Values = record();
    const before = Object.entries(shown).filter(([name, value]) => value !== now[name]);
    if ((await save(Object.fromEntries(before) as Partial<Shown>)) !== false) fill();
  });
  fill();
  return { ...fields, follow };
}

interface Control<Value> {
  value: Value;
}

/** A row of buttons, or of tabs, of which one is pressed. Those that the page doesn't have itself come from `labels`. */
export function choice(
  id: string,
  changed?: (value: string) => void,
  labels: Readonly<Record<string, string>> = {},
): Control<string> {
  const row = byId(id);
  row.append(...Object.entries(labels).map(([value, label]) => Object.assign(make("button", "", label), { value })));
  const buttons = [...row.querySelectorAll("button")];
  let chosen = buttons.find(({ ariaPressed, ariaSelected }) => (ariaPressed ?? ariaSelected) === "true")?.value ?? "";
  function show(value: string) {
    chosen = value;
    if (row.role === "tablist") markTabs(buttons, (tab) => tab.value === value);
    else for (const button of buttons) button.ariaPressed = String(button.value === value);
  }
  show(chosen);
  for (const button of buttons) {
    button.onclick = () => {
      show(button.value);
      changed?.(chosen);
    };
  }
  return {
    get value() {
      return chosen;
    },
    set value(value) {
      show(value);
    },
  };
}

/** A slider for whole per cent with a text and buttons for the usual values. It keeps a value between its steps. */
export function pctSlider(id: string, changed?: (pct: number) => void): Control<number> {
  const slider = input(id);
  let pct = 0;
  function show(value: number) {
    pct = Math.min(Math.max(value || 0, 0), 100);
    slider.value = String(pct);
    slider.style.setProperty("--fill", `${slider.value}%`);
    byId(`${id}-text`).textContent = `${pct} %`;
    changed?.(pct);
  }
  slider.addEventListener("input", () => show(slider.valueAsNumber));
  for (const preset of document.querySelectorAll<HTMLButtonElement>(`[data-presets-of="${id}"] button`)) {
    preset.onclick = () => show(Number(preset.value));
  }
  return {
    get value() {
      return pct;
    },
    set value(value) {
      show(value);
    },
  };
}

/** How far the keys lead through a list. Those that would open it lead to the next entry. */
const LEADS = new Map([
  ["ArrowDown", 1],
  ["ArrowRight", 1],
  [" ", 1],
  ["F4", 1],
  ["ArrowUp", -1],
  ["ArrowLeft", -1],
  ["PageDown", 5],
  ["PageUp", -5],
  ["End", Infinity],
  ["Home", -Infinity],
]);

/**
 * For a list that acts on what is chosen: keys lead through it, and Enter takes an entry. They don't open it, because some browsers
 * take the marked entry of an open list also when it is left by Escape. Entries that don't act are chosen at once, as in any list.
 */
export function takeByEnter(list: HTMLSelectElement, acts: (value: string) => boolean = () => true): void {
  /** What was chosen when the keys began to lead. */
  let before: string | undefined;
  let typed = "";
  let typedAt = -Infinity;
  const isTyping = ({ timeStamp }: KeyboardEvent) => timeStamp - typedAt < 1000;

  function lead(event: KeyboardEvent, to: number): void {
    event.preventDefault();
    before ??= list.value;
    list.selectedIndex = Math.min(Math.max(to, 0), list.length - 1);
    if (!acts(list.value)) end(true);
  }

  /** To the next entry that begins with what is being typed, as in any list; the same letter again leads on. */
  function type(event: KeyboardEvent): void {
    typed = (isTyping(event) ? typed : "") + event.key.toLowerCase();
    typedAt = event.timeStamp;
    const isOneLetter = new Set(typed).size === 1;
    const start = isOneLetter ? typed.slice(0, 1) : typed;
    const from = list.selectedIndex + (isOneLetter ? 1 : 0);
    const entries = [...list.options].map(({ text }) => text.toLowerCase().startsWith(start));
    const next = entries.indexOf(true, from);
    const at = next < 0 ? entries.indexOf(true) : next;
    lead(event, at < 0 ? list.selectedIndex : at);
  }

  function end(isTaken: boolean): void {
    const [value, start] = [list.value, before];
    before = undefined;
    if (start === undefined || start === value) return;
    if (!isTaken) list.value = start;
    else for (const name of ["input", "change"]) list.dispatchEvent(new Event(name, { bubbles: true }));
  }

  list.addEventListener("keydown", (event) => {
    const by = LEADS.get(event.key);
    if (event.ctrlKey || event.metaKey) return;
    if (event.key === " " && isTyping(event)) type(event);
    else if (by) lead(event, list.selectedIndex + by);
    // Enter would open it otherwise.
    else if (event.key === "Enter" || (event.key === "Escape" && before !== undefined)) {
      event.preventDefault();
      end(event.key === "Enter");
    }
  });
  // A letter may take two keys.
  list.addEventListener("keypress", (event) => {
    if (event.key.length === 1) type(event);
  });
  list.addEventListener("mousedown", () => end(false));
  list.addEventListener("blur", () => end(false));
}

/** Returns what asks for a file. The same file can be chosen again. */
export function fileChoice(inputId: string, chosen: (file: File) => unknown): () => void {
  const picker = input(inputId);
  picker.addEventListener("change", () => {
    const [file] = picker.files ?? [];
    picker.value = "";
    if (file) chosen(file);
  });
  return () => picker.click();
}

/** A button that asks for a file. */
export function filePicker(buttonId: string, inputId: string, chosen: (file: File) => unknown): void {
  button(buttonId).onclick = fileChoice(inputId, chosen);
}

/**
 * What a person makes beside the fields of a form, such as a list of rows, as one more of its fields: so it is kept with the
 * others, and `show` brings it back. Where a form has several, `label` tells them apart.
 */
export function madeField<Made>(formId: string, name: string, show: (made: Made) => void, label = "") {
  const field = make("input");
  Object.assign(field, { type: "hidden", name, ariaLabel: label });
  byId(formId).append(field);
  let noted = "";
  field.addEventListener("input", () => {
    if (field.value === noted) return;
    noted = field.value;
    show(JSON.parse(noted));
  });
  /** It begins like this. */
  function begin(made: Made) {
    noted = field.value = JSON.stringify(made);
  }
  return {
    begin,
    /** A hand has changed it; the form hears of that as of every other field. */
    change(made: Made) {
      begin(made);
      field.dispatchEvent(new Event("input", { bubbles: true }));
    },
  };
}

/** An entry of a select whose text the user has written. */
export function option(text: string, value: string | number = ""): HTMLOptionElement {
  const entry = new Option(text, String(value));
  entry.translate = false;
  return entry;
}

const offered = new WeakMap<HTMLSelectElement, unknown>();

/** Fills a select with entries made of `source`; while that is the same object, they stay. */
export function offer(choices: HTMLSelectElement, source: unknown, entries: () => readonly HTMLOptionElement[]): void {
  if (offered.get(choices) === source) return;
  offered.set(choices, source);
  choices.replaceChildren(...entries());
}

/** A field of a list, for nothing or more; its label is read aloud. */
export function numberField(label: string, value: number | null, step: string): HTMLInputElement {
  const field = make("input");
  Object.assign(field, { type: "number", min: "0", step, value: String(value ?? ""), ariaLabel: label });
  return field;
}

export function withUnit(field: HTMLInputElement, unit: string): HTMLElement {
  const label = make("label");
  label.append(field, make("span", "", unit));
  return label;
}

/** Offers the layers that a nozzle can lay, the usual one first chosen. Later the choice stays as fine as it was. */
export function offerLayers(picker: HTMLSelectElement, nozzle?: number, names: readonly string[] = []): void {
  const chosen = picker.options.length ? picker.selectedIndex : 2;
  const options = layerHeights(nozzle).map((height, i) => {
    const text = `${height.toFixed(2).replace(".", ",")} mm`;
    return new Option(names[i] ? `${text} (${names[i]})` : text, String(height));
  });
  picker.replaceChildren(...options);
  picker.selectedIndex = chosen;
}
