/** The select from which a part or a filament gets its material. */
import { spoolSwatch } from "../../core/model/filament-catalog.ts";
import { PRINTABLE_MATERIALS } from "../../core/model/materials.ts";
import { type Currency, partOf } from "../../core/model/money.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import { make } from "../../core/platform/elements.ts";
import { genericLabel, genericPrice } from "../pricing.ts";
import { chosenSpool, genericChoice, type MaterialChoice, spoolChoice } from "./material-choice.ts";

export interface Materials {
  readonly spools: readonly SpoolRecord[];
  readonly genericPrices?: Readonly<Record<string, number>> | undefined;
  readonly currency: Currency;
  /** Leads to the form for a new spool. */
  addSpool(): void;
}

const ADD_SPOOL = "add";

export function materialSelect(
  materials: Materials,
  chosen: MaterialChoice,
  changed: (choice: MaterialChoice) => void,
): HTMLElement {
  const { spools, genericPrices, currency, addSpool } = materials;
  const perKg = (price: number) => (currency === "EUR" ? `${czechNumber(price)} €/kg` : `${czechNumber(price)} Kč/kg`);
  const field = make("div", "material-choice");
  const dot = make("span", "dot");
  const select = make("select");
  select.ariaLabel = "Materiál";
  const generic = [...PRINTABLE_MATERIALS.keys()].map(
    (code) => new Option(`${genericLabel(code)} · ${perKg(genericPrice(code, genericPrices))}`, genericChoice(code)),
  );
  if (spools.length)
    select.append(
      group(
        "Ze skladu",
        spools.map((spool) => new Option(spoolText(spool, perKg), spoolChoice(spool))),
      ),
    );
  select.append(group("Obecný materiál (průměrná cena)", generic), new Option("＋ Přidat cívku do skladu…", ADD_SPOOL));
  show(chosen);
  select.addEventListener("input", () => {
    const { value } = select;
    if (value === ADD_SPOOL) {
      show(chosen);
      addSpool();
      return;
    }
    show(value);
    changed(value);
  });
  field.append(dot, select);
  return field;

  function show(choice: MaterialChoice) {
    chosen = select.value = choice;
    const spool = chosenSpool(choice, spools);
    dot.hidden = !spool;
    if (spool) dot.style.setProperty("--swatch", spoolSwatch(spool));
  }
}

function spoolText({ label, left, priceCents, net }: SpoolRecord, perKg: (price: number) => string): string {
  return `● ${label} · zbývá ${Math.round(left || 0)} g · ${perKg(Math.round(partOf(priceCents, 1000, net) / 100))}`;
}

function group(label: string, options: readonly HTMLOptionElement[]): HTMLOptGroupElement {
  const element = make("optgroup");
  element.label = label;
  element.append(...options);
  return element;
}
