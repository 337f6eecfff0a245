/** The select from which a part or a filament gets its material. */
import { spoolSwatch } from "../../core/model/filament-catalog.ts";
import { PRINTABLE_MATERIALS } from "../../core/model/materials.ts";
import { partOf } from "../../core/model/money.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import { takeByEnter } from "../../core/platform/controls.ts";
import { make } from "../../core/platform/elements.ts";
import { genericLabel, genericPrice } from "../pricing.ts";
import { chosenSpool, genericChoice, type MaterialChoice, spoolChoice } from "./material-choice.ts";

export interface Materials {
  readonly spools: readonly SpoolRecord[];
  readonly genericPrices?: Readonly<Record<string, number>> | undefined;
  /** Leads to the form for a new spool. */
  addSpool(): void;
}

const ADD_SPOOL = "add";

export function materialSelect(
  materials: Materials,
  chosen: MaterialChoice,
  changed: (choice: MaterialChoice) => void,
  name = "",
): HTMLElement {
  const { spools, genericPrices, addSpool } = materials;
  const field = make("div", "material-choice");
  const dot = make("span", "dot");
  const select = make("select");
  select.name = name;
  select.ariaLabel = "Materiál";
  const generic = [...PRINTABLE_MATERIALS.keys()].map(
    (code) => new Option(`${genericLabel(code)} · ${genericPrice(code, genericPrices)} Kč/kg`, genericChoice(code)),
  );
  if (spools.length)
    select.append(
      group(
        "Ze skladu",
        spools.map((spool) => new Option(spoolText(spool), spoolChoice(spool))),
      ),
    );
  select.append(group("Obecný materiál (průměrná cena)", generic), new Option("＋ Přidat cívku do skladu…", ADD_SPOOL));
  show(chosen);
  takeByEnter(select, (value) => value === ADD_SPOOL);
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

function spoolText({ label, left, priceCents, net }: SpoolRecord): string {
  const pricePerKg = Math.round(partOf(priceCents, 1000, net) / 100);
  return `● ${label} · zbývá ${Math.round(left || 0)} g · ${pricePerKg} Kč/kg`;
}

function group(label: string, options: readonly HTMLOptionElement[]): HTMLOptGroupElement {
  const element = make("optgroup");
  element.label = label;
  element.append(...options);
  return element;
}
