/** The paper itself: every text, line and price of the document is typed where it will stand. */
import "./sheet.css";
import { WRONG_ACCOUNT } from "../../core/model/czech-account.ts";
import { type Currency, currency } from "../../core/model/money.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { buildSpdPaymentString } from "../../core/model/payment-string.ts";
import { button, byId, make } from "../../core/platform/elements.ts";
import { makeQrSvg } from "../documents/pages/payment-qr.ts";
import { numberWithin } from "../pricing.ts";
import type { Drafts } from "./drafts.ts";
import { asksForPayment, closingSum, wholeCaption } from "./pages/balance.ts";
import { renumbered } from "./pages/default-documents.ts";
import {
  ADDED_ITEM,
  type ChecklistLine,
  NEW_ITEM,
  type StudioDocument,
  type StudioItem,
} from "./pages/studio-document.ts";
import { computeDocTotals, lineTotal, paymentOf, takenOff } from "./pages/totals.ts";

type Field = HTMLInputElement | HTMLTextAreaElement;

/** Fields that are no plain texts. */
const READERS: Readonly<Record<string, (typed: string) => number>> = {
  discountPct: (typed) => numberWithin(typed, 0, 100),
  depositPct: (typed) => numberWithin(Number(typed) || 50, 1, 100),
  paidDeposit: (typed) => numberWithin(typed),
};

/** What the sums and the payment code say besides the lines. */
const SUMMED = new Set(["discountPct", "depositPct", "paidDeposit", "iban", "vs", "docNumber", "subject"]);

/** Returns the function that shows the document. `changed` is called after every change by hand, once the sheet shows it. */
export function setupSheet(drafts: Drafts, currencyCode: () => Currency, changed: () => void): () => void {
  const sheet = byId("studio-sheet");
  const fields = [...sheet.querySelectorAll<Field>("[data-field]")];
  const paid = sheet.querySelector("[data-field=paidDeposit]") as HTMLInputElement;
  const items = byId("sheet-items");
  const checks = byId("sheet-checks");
  const showQr = createQrPlace();
  for (const field of fields) if (!field.labels?.length) field.ariaLabel ??= field.placeholder;

  sheet.addEventListener("input", ({ target }) => {
    const { document: before } = drafts;
    drafts.write(typedInto(target as Field));
    showTyped(target as Field, before);
    changed();
  });
  // A percentage out of its range is put right once it is typed.
  sheet.addEventListener("change", ({ target }) => {
    const { field } = (target as Field).dataset;
    if (field && READERS[field]) (target as Field).value = String(drafts.document[field as keyof StudioDocument]);
  });
  items.addEventListener("click", ({ target }) => {
    if (!(target instanceof HTMLButtonElement)) return;
    const left = drafts.document.items.toSpliced(rowOf(target), 1);
    changeItems(left.length ? left : [NEW_ITEM]);
  });
  button("sheet-add-item").onclick = () => changeItems([...drafts.document.items, ADDED_ITEM]);

  function changeItems(changedItems: readonly StudioItem[]) {
    drafts.write({ items: changedItems });
    showItems();
    showSums();
    changed();
  }

  function typedInto(field: Field): Partial<StudioDocument> {
    const { items, checklist } = drafts.document;
    const { field: name, item, check } = field.dataset;
    if (name === "docNumber") return renumbered(drafts.document, field.value.trim());
    if (name) return { [name]: saidIn(field) };
    const row = rowOf(field);
    if (item) return { items: items.with(row, { ...(items[row] as StudioItem), [item]: saidIn(field) }) };
    const value = check === "checked" ? (field as HTMLInputElement).checked : field.value;
    return { checklist: checklist.with(row, { ...(checklist[row] as ChecklistLine), [check as string]: value }) };
  }

  /** Typing must not wait for the sheet: only what follows from the field is drawn anew. */
  function showTyped({ dataset: { field: name, item } }: Field, before: StudioDocument) {
    const { document } = drafts;
    // The shop's name and contact stand twice, and a new document gets its number with the first letter.
    for (const field of fields) {
      const each = field.dataset.field as keyof StudioDocument;
      if (each === name || document[each] !== before[each]) fill(field, document[each]);
    }
    if (item) showItems();
    if (item === "qty" || item === "unitPrice" || SUMMED.has(name ?? "")) showSums();
  }

  function showItems() {
    const { items: lines, showPrices } = drafts.document;
    showRows(items, lines, makeItemRow, showItem);
    for (const cell of items.querySelectorAll<HTMLElement>("[data-priced]")) cell.hidden = !showPrices;
  }

  function show() {
    const { document } = drafts;
    for (const field of fields) fill(field, document[field.dataset.field as keyof StudioDocument]);
    byId("sheet-due-label").textContent = document.dueLabel || "Platnost do";
    byId("sheet-item-heading").textContent = document.showPrices ? "Položka / popis" : "Předávaný díl / popis";
    byId("sheet-checklist").hidden = !document.showChecklist;
    byId("sheet-signatures").hidden = !document.showSignatures;
    showItems();
    showRows(checks, document.checklist, makeCheckRow, showCheck);
    showSums();
    for (const part of sheet.querySelectorAll<HTMLElement>("[data-priced]")) part.hidden = !document.showPrices;
  }

  const money = (hundredths: number) => currency(hundredths, currencyCode());
  const moneySign = () => (currencyCode() === "EUR" ? "€" : "Kč");

  function showItem(row: HTMLElement, item: StudioItem) {
    for (const field of row.querySelectorAll<Field>("[data-item]")) {
      const value = item[field.dataset.item as keyof StudioItem];
      fill(field, field.dataset.item === "unit" ? value || "ks" : value);
      if (field.dataset.item === "qty") field.placeholder = item.unit || "ks";
      if (field.dataset.item === "unitPrice") field.placeholder = moneySign();
    }
    const total = row.querySelector("output");
    if (total) total.textContent = money(lineTotal(item));
  }

  function showSums() {
    const { document } = drafts;
    const totals = computeDocTotals(document);
    for (const place of sheet.querySelectorAll<HTMLElement>("[data-total]")) {
      const name = place.dataset.total as keyof typeof totals;
      const isTakenOff = name === "discountAmt" || name === "paidAmt";
      place.textContent = isTakenOff ? takenOff(totals[name], money) : money(totals[name]);
    }
    byId("sheet-vat").hidden = !totals.vatRate;
    byId("sheet-vat-label").textContent = `DPH (${czechNumber(totals.vatRate)} %)`;
    const { templateId } = document;
    const isDeposit = templateId === "deposit";
    byId("sheet-price").hidden = !isDeposit && !totals.paidAmt;
    byId("sheet-price-label").textContent = wholeCaption(document);
    byId("sheet-paid").hidden = totals.grandTotal < 0 || !(templateId === "invoice" || totals.paidAmt);
    // Whoever only looks has no use for a field without an amount.
    byId("sheet-paid").classList.toggle("sheet-edit", totals.paidAmt === 0);
    paid.placeholder = moneySign();
    fill(paid, totals.paidAmt / 100);
    byId("sheet-deposit").hidden = !isDeposit;
    byId("sheet-closing").hidden = isDeposit;
    const { caption, amount } = closingSum(document, totals);
    byId("sheet-closing-label").textContent = caption;
    byId("sheet-closing-sum").textContent = money(amount);

    const hasQr = asksForPayment(document);
    byId("sheet-payment").hidden = !hasQr;
    const toPay = `Částka: ${money(totals.depositAmt)}`;
    byId("sheet-to-pay").textContent = document.vs ? `${toPay} · VS: ${document.vs}` : toPay;
    if (hasQr) {
      const missing = document.iban ? WRONG_ACCOUNT : "Vyplň IBAN → QR";
      showQr(buildSpdPaymentString(paymentOf(document, currencyCode())) || missing);
    }
  }

  return show;
}

/** The field's text as the document has it. */
function saidIn({ dataset: { field: name = "" }, type, value }: Field): string | number {
  return READERS[name]?.(value) ?? (type === "number" ? Number(value) || 0 : value);
}

/** Where somebody is typing the text stays as it was typed, unless they have written another one in another window. */
function fill(field: Field, value: unknown) {
  const isTyped = field === document.activeElement && (document.hasFocus() || saidIn(field) === value);
  if (!isTyped) field.value = String(value ?? "");
}

/** Shows a payment as its code, and any other text as it is. The code is made anew only when it says something else. */
function createQrPlace() {
  const place = byId("sheet-qr");
  let shown: string | undefined;
  return (text: string) => {
    if (text === shown) return;
    shown = text;
    if (text.startsWith("SPD")) place.innerHTML = makeQrSvg(text);
    else place.textContent = text;
  };
}

/** Rows that are there already stay, with whoever types in them. */
function showRows<Line>(
  list: HTMLElement,
  lines: readonly Line[],
  makeRow: () => HTMLElement,
  show: (row: HTMLElement, line: Line) => void,
) {
  while (list.childElementCount > lines.length) list.lastElementChild?.remove();
  while (list.childElementCount < lines.length) list.append(makeRow());
  for (const [index, line] of lines.entries()) show(list.children[index] as HTMLElement, line);
}

const rowOf = (control: HTMLElement): number => {
  const row = control.closest("tr, li");
  return [...(row?.parentElement?.children ?? [])].indexOf(row as Element);
};

function makeItemRow(): HTMLElement {
  const row = make("tr");
  const cell = (content: HTMLElement, isPriced = false) => {
    const place = make("td");
    if (isPriced) place.dataset.priced = "";
    place.append(content);
    row.append(place);
    return place;
  };
  const field = (name: keyof StudioItem, label: string, settings: Readonly<Record<string, string | number>>) => {
    const input = make(name === "name" ? "textarea" : "input");
    input.dataset.item = name;
    Object.assign(input, settings, { ariaLabel: label });
    return input;
  };
  const amount = { type: "number", step: "any" };
  cell(field("name", "Popis položky nebo výtisku", { placeholder: "Popis položky nebo výtisku", rows: 1 }));
  cell(field("qty", "Počet", amount));
  cell(field("unit", "Jedn.", { placeholder: "ks" }));
  cell(field("unitPrice", "Cena / j.", amount), true);
  cell(make("output"), true);
  const removing = make("button", "icon quiet", "✕");
  removing.title = "Smazat řádek";
  removing.ariaLabel = "Smazat položku";
  cell(removing).className = "sheet-edit";
  return row;
}

function makeCheckRow(): HTMLElement {
  const row = make("li");
  const [box, label] = [make("input"), make("textarea")];
  box.type = "checkbox";
  box.dataset.check = "checked";
  box.ariaLabel = "Splněno";
  label.dataset.check = "label";
  label.rows = 1;
  label.ariaLabel = "Bod kontroly";
  row.append(box, label);
  return row;
}

function showCheck(row: HTMLElement, { label, checked }: ChecklistLine) {
  const box = row.querySelector("input");
  const text = row.querySelector("textarea");
  if (box) box.checked = checked;
  if (text) fill(text, label);
}
