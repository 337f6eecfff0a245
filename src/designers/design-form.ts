/** The fields of a template as controls, and back to values. */

import { Refusal } from "../core/model/refusal.ts";
import { make } from "../core/platform/elements.ts";
import { wantedIn } from "../core/platform/number-field.ts";
import { type DesignTemplate, type Field, type FieldValues, isChoice } from "./design-template.ts";

export function showTemplateFields(form: HTMLFieldSetElement, fields: readonly Field[]): void {
  form.replaceChildren(
    ...fields.map((field) => {
      const [key, label, initial] = field;
      const control = isChoice(field) ? choice(field[3]) : number(field);
      // The key becomes the control's name, by which readTemplateFields() files the value and a
      // template's `sync` finds the control.
      control.name = key;
      control.value = String(initial);
      // A choice goes wide as soon as one caption is longer than 18 characters: 18 still fits, 19
      // doesn't.
      const row = make("label", hasLongCaption(field) ? "field wide" : "field", label);
      row.append(control);
      return row;
    }),
  );
}

/** Half a phone's width shows about this many characters. */
const SHORT_CAPTION = 18;

const hasLongCaption = (field: Field): boolean =>
  isChoice(field) && field[3].some(([, caption]) => caption.length > SHORT_CAPTION);

function choice(options: readonly (readonly [value: string, caption: string])[]): HTMLSelectElement {
  const list = make("select");
  list.append(...options.map(([value, caption]) => new Option(caption, value)));
  return list;
}

function number([, , , min, max, step]: Exclude<Field, { 3: readonly unknown[] }>): HTMLInputElement {
  const control = make("input");
  // Without a step, "any" is needed, since the browser's default of 1 would refuse 2.5 from a
  // least value of 0. Steps count from `min`: with 10 and a step of 5, 15 is valid and 12 isn't.
  Object.assign(control, { type: "number", inputMode: "decimal", required: true, min, max, step: step ?? "any" });
  return control;
}

/** Throws when a field is empty or out of its bounds. A disabled one has no value. */
export function readTemplateFields(form: HTMLFieldSetElement, template: DesignTemplate): FieldValues {
  // Has to come first: a field that `sync` disables is skipped below, even if it is empty.
  template.sync?.(form);
  const values: Record<string, number | string> = {};
  for (const control of form.elements) {
    if (!(control instanceof HTMLInputElement || control instanceof HTMLSelectElement) || control.disabled) continue;
    // Text that is no number also reads as an empty value here. The first bad control throws, so
    // no partial values are returned.
    if (!control.value || !control.validity.valid) {
      throw new Refusal(control instanceof HTMLInputElement ? wantedIn(control) : "Vyber jednu z nabízených hodnot.");
    }
    values[control.name] = control instanceof HTMLInputElement ? control.valueAsNumber : control.value;
  }
  return values;
}
