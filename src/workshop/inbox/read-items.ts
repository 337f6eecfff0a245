/** What was read from a document, as rows. */
import { hasCatalogueWord } from "../../core/model/filament-catalog.ts";
import { cents, currency as money } from "../../core/model/money.ts";
import { joined } from "../../core/model/phrases.ts";
import { hashRecord } from "../../core/model/record-hash.ts";
import { finishLabels } from "../../core/model/workshop-labels.ts";
import type { SpoolRecord } from "../../core/model/workshop-records.ts";
import { make } from "../../core/platform/elements.ts";
import type { ReadSpool } from "../spools/new-spool.ts";
import type { Workshop } from "../workshop.ts";
import { likenessOf } from "./recognition/invoice-lines.ts";
import type { Invoice, InvoiceItem } from "./recognition/invoice-parser.ts";

/** One thing that was recognised, with what is known of it. */
export function readItem(name: string, about: string, unnamed = ""): HTMLElement {
  const row = make("div", "read-item");
  row.append(nameAndFacts(name, about, unnamed));
  return row;
}

export function spoolItem(spool: InvoiceItem, ...facts: readonly string[]): HTMLElement {
  const row = make("div", "read-item");
  row.append(...spoolParts(spool, facts));
  return row;
}

/**
 * Puts the spools of an invoice into a list, ticked but for those that the stock has from it already. Returns what gives those
 * that are ticked by then.
 */
export function showInvoice(list: HTMLElement, invoice: Invoice, { currency, spools }: Workshop): () => ReadSpool[] {
  const haveBrands = invoice.items.some(({ brand }) => brand);
  const id = hashRecord(invoice.items.map(({ label, net, qty, price }) => [label, net, qty, price]));
  const rows = invoice.items.map((item, index) => {
    const delivery = `${id}-${index}`;
    const same = spools.filter((spool) => spool.delivery === delivery);
    const likeness = Math.max(0, ...same.map((spool) => likenessOf(invoice.marks, spool.invoiceMarks)));
    // A photo may have misread some of its marks.
    const isInStock = likeness >= 0.5;
    // An order and an advance invoice have another number than the invoice, and may list more goods. So may next month's.
    const isLike = ({ delivery: line, label, net }: SpoolRecord) =>
      line === delivery || (line && label === item.label && net === item.net);
    const row = make("label", "read-item");
    const tick = make("input");
    tick.type = "checkbox";
    tick.checked = !isInStock;
    row.append(
      tick,
      ...spoolParts(item, [
        `${item.net} g`,
        `${item.qty} ks`,
        currency(cents(item.price)),
        isInStock && likeness === 1 ? "⚠ stejná dodávka už ve skladu je" : "",
        isInStock && likeness < 1 ? "⚠ stejné zboží už ve skladu je, porovnej číslo faktury" : "",
        !isInStock && spools.some(isLike) ? "⚠ stejné zboží už jednou přišlo, není to tatáž dodávka?" : "",
        item.isDoubtful ? "⚠ zkontroluj cenu" : "",
        item.color ? "" : "⚠ chybí barva",
        // A photo may have blurred it.
        item.brand || !haveBrands ? "" : "⚠ chybí značka",
      ]),
    );
    return { item: { ...item, delivery, invoiceMarks: invoice.marks }, row, tick };
  });
  list.replaceChildren(...warnings(invoice).map((text) => make("p", "warning", text)), ...rows.map(({ row }) => row));
  return () => rows.filter(({ tick }) => tick.checked).map(({ item }) => item);
}

function warnings({ paidIn, difference, leftOut, returned }: Invoice): string[] {
  const texts = [
    ...leftOut.map((goods) => `⚠ Vynecháno. Je-li to filament, přidej ho ručně: ${goods}`),
    ...returned.map((goods) => `⚠ Vrácené zboží. Máš-li ho ve skladu, odepiš ho ručně: ${goods}`),
  ];
  if (difference) {
    const [sum, total] = [difference.sum, difference.total].map((amount) => money(cents(amount), difference.currency));
    texts.unshift(`⚠ Přečtené řádky dávají ${sum}, faktura zní na ${total}. Porovnej s ní počty a ceny.`);
  }
  if (paidIn && !paidIn.code) {
    texts.unshift(`⚠ Faktura je v měně ${paidIn.sign}, kterou neumím přepočítat. Cívky mají obvyklou cenu, oprav ji.`);
  } else if (paidIn && !paidIn.isSure) {
    texts.unshift(`⚠ Z faktury není jasné, v jaké je měně. Částky beru jako ${paidIn.sign}, porovnej je s ní.`);
  }
  return texts;
}

function spoolParts(spool: InvoiceItem, facts: readonly string[]): HTMLElement[] {
  const { label, material, finish, brand, hex } = spool;
  const swatch = make("span", "swatch");
  swatch.style.setProperty("--swatch", hex);
  return [swatch, nameAndFacts(label, joined(material, finishLabels[finish], brand, ...facts))];
}

function nameAndFacts(name: string, about: string, unnamed = ""): HTMLElement {
  const text = make("div");
  const title = make("b", "", name || unnamed);
  title.translate = !name || hasCatalogueWord(name);
  text.append(title, make("small", "", about));
  return text;
}
