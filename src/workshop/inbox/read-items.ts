/** What was read from a document, as rows. */
import { DEFAULT_SWATCH } from "../../core/model/filament-catalog.ts";
import { cents } from "../../core/model/money.ts";
import { joined } from "../../core/model/phrases.ts";
import { finishLabels } from "../../core/model/workshop-labels.ts";
import { make } from "../../core/platform/elements.ts";
import type { Workshop } from "../workshop.ts";
import type { InvoiceItem } from "./recognition/invoice-parser.ts";

/** One thing that was recognised: its name and what is known of it. */
export function readItem(name: string, about: string): HTMLElement {
  const row = make("div", "read-item");
  row.append(nameAndFacts(name, about));
  return row;
}

export function spoolItem(spool: InvoiceItem, ...facts: readonly string[]): HTMLElement {
  const row = readItem(spool.label, joined(spool.material, finishLabels[spool.finish], spool.brand, ...facts));
  row.prepend(swatch(spool));
  return row;
}

/** Puts the spools of an invoice into a list, all of them ticked. Answers what gives those that are still ticked. */
export function showInvoiceItems(
  list: HTMLElement,
  items: readonly InvoiceItem[],
  { currency }: Workshop,
): () => InvoiceItem[] {
  const rows = items.map((item) => {
    const row = make("label", "read-item");
    const tick = make("input");
    tick.type = "checkbox";
    tick.checked = true;
    row.append(tick, ...spoolItem(item, `${item.net} g`, `${item.qty} ks`, currency(cents(item.price))).childNodes);
    return { item, row, tick };
  });
  list.replaceChildren(...rows.map(({ row }) => row));
  return () => rows.filter(({ tick }) => tick.checked).map(({ item }) => item);
}

function nameAndFacts(name: string, about: string): HTMLElement {
  const text = make("div");
  const title = make("b", "", name);
  title.translate = false;
  text.append(title, make("small", "", about));
  return text;
}

function swatch({ hex }: InvoiceItem): HTMLElement {
  const dot = make("span", "swatch");
  dot.style.setProperty("--swatch", hex || DEFAULT_SWATCH);
  return dot;
}
