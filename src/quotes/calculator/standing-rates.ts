/** The rates that every calculation begins with: those of the workshop's card and of the chosen printer. */
import type { fieldsOf } from "../../core/platform/controls.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";

export function followRates(workshop: Workshop, fields: ReturnType<typeof fieldsOf>) {
  /** What the fields were last filled with. */
  let standing: Readonly<Record<string, number>> = {};

  const printerRates = () => {
    const { watts, wearPerHour } = workshop.selectedPrinter() ?? {};
    return { watts: watts || 0, wear: wearPerHour || 0 };
  };
  const profileRates = () => {
    const { kwh, labor, markup, discount } = workshop.profile;
    return { kwh: kwh || 0, labor: labor || 0, markup: markup || 0, discount: discount || 0 };
  };

  function takeChanged(rates: Readonly<Record<string, number>>, keepsTyped: boolean) {
    for (const [name, rate] of Object.entries(rates)) {
      const isTyped = fields.text(name) !== String(standing[name] ?? "");
      if (rate !== standing[name] && !(isTyped && keepsTyped)) fields.fill({ [name]: rate });
    }
    standing = { ...standing, ...rates };
  }

  return {
    /** Takes over the rates that have changed. What was typed here doesn't give way to another device. */
    follow() {
      takeChanged(profileRates(), !workshop.isProfileOwn);
      takeChanged(printerRates(), false);
    },
    fill: () => fields.fill({ ...profileRates(), ...printerRates() }),
    fillPrinter: () => fields.fill(printerRates()),
  };
}
