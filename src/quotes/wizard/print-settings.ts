/** Layer height, infill and walls, as the wizard's selects offer them. */
import { czechNumber } from "../../core/model/numbers.ts";
import { fieldsOf } from "../../core/platform/controls.ts";

interface PrintSettings {
  readonly layerHeight: number;
  /** In per cent. */
  readonly infill: number;
  readonly walls: number;
}

export function setupPrintSettings() {
  const { form, number } = fieldsOf("quote-wizard-form");

  function show(name: keyof PrintSettings, value: number) {
    const picker = form.elements.namedItem(name) as HTMLSelectElement;
    const options = [...picker.options];
    // The slicer has other steps.
    if (!options.some((option) => Number(option.value) === value)) {
      const text = options[0]?.text.replace(/^[\d,.]+/, czechNumber(value));
      picker.add(new Option(text, String(value)), options.find((option) => Number(option.value) > value) ?? null);
    }
    picker.value = String(value);
  }

  return {
    read: (): PrintSettings => ({
      layerHeight: number("layerHeight"),
      infill: number("infill"),
      walls: number("walls"),
    }),
    show({ layerHeight, infill, walls }: PrintSettings) {
      show("layerHeight", layerHeight);
      show("infill", infill);
      show("walls", walls);
    },
  };
}
