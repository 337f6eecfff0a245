/** The rates of a quote. What is typed here is remembered for the next one. */
import { usualCost } from "../../core/model/money.ts";
import { fieldsOf } from "../../core/platform/controls.ts";
import { byId } from "../../core/platform/elements.ts";
import type { Workshop } from "../../workshop/workshop-interface.ts";
import type { QuoteLook } from "../documents/quote-look.ts";
import { cleanRates, DEFAULT_RATES, type Rates } from "../pricing.ts";

const RATES = Object.keys(DEFAULT_RATES) as (keyof Rates)[];
const PAUSE_MS = 600;

export function setupRateFields(workshop: Workshop, look: QuoteLook) {
  const fields = fieldsOf("quote-wizard-form");
  let pause = 0;
  /** What the fields said when they were last filled or kept: another window may have changed the rates since. */
  let known: Partial<Rates> = {};

  const usual = (): Rates => ({ ...DEFAULT_RATES, kwh: usualCost(DEFAULT_RATES.kwh, workshop.currencyCode) });

  /** An empty field takes the default. */
  function read(): Rates {
    const standing = usual();
    return cleanRates(Object.fromEntries(RATES.map((name) => [name, fields.optional(name) ?? standing[name]])));
  }

  function keep() {
    clearTimeout(pause);
    const rates = read();
    const changed: Partial<Rates> = Object.fromEntries(
      RATES.filter((name) => rates[name] !== known[name]).map((name) => [name, rates[name]]),
    );
    known = rates;
    if (Object.keys(changed).length) workshop.saveProfile(changed);
    // How long quotes hold is said in their look: every other paper goes by it.
    if (changed.validDays !== undefined) look.save({ ...look.design, validDays: changed.validDays });
  }

  byId("wizard-rates").addEventListener("input", () => {
    clearTimeout(pause);
    pause = window.setTimeout(keep, PAUSE_MS);
  });

  return {
    read,
    keep,
    fill() {
      const { profile } = workshop;
      const standing = { ...profile, validDays: look.design.validDays };
      fields.fill(Object.fromEntries(RATES.map((name) => [name, standing[name] ?? usual()[name]])));
      known = read();
    },
  };
}
