/** A studio document as a page for the customer, to be printed or sent. */
import { escapeXml } from "../../../core/model/escape-xml.ts";
import { type Currency, currency, percentOf } from "../../../core/model/money.ts";
import { czechNumber } from "../../../core/model/numbers.ts";
import { contactLine, letterhead, logoPicture, noteBox, paperPage, paymentBlock } from "../../documents/pages/paper.ts";
import { paymentQr } from "../../documents/pages/payment-qr.ts";
import type { QuoteDesign } from "../../documents/quote-design.ts";
import { asksForPayment, closingSum, wholeCaption } from "./balance.ts";
import { PAGE_LOOKS, PAGE_STYLE } from "./document-page-style.ts";
import type { StudioDocument } from "./studio-document.ts";
import { computeDocTotals, lineTotal, numberIn, paymentOf, type StudioTotals, takenOff } from "./totals.ts";

interface DocumentPageOptions {
  readonly design: QuoteDesign;
  /** A picture as a data address. */
  readonly logo: string;
  readonly currencyCode: Currency;
}

type Money = (hundredths: number) => string;

/** More than anybody types into a document. */
const DECIMALS = 6;

export function buildStudioDocumentHtml(document: StudioDocument, options: DocumentPageOptions): string {
  const { design, logo, currencyCode } = options;
  const money: Money = (hundredths) => escapeXml(currency(hundredths, currencyCode));
  const totals = computeDocTotals(document);
  const content = [
    head(document, design, logo),
    parties(document),
    facts(document),
    element("h2", document.subject),
    element("p", document.intro),
    itemTable(document, currencyCode, money),
    document.showPrices &&
      `<section class="sums"><div>${payment(document, currencyCode, money(totals.depositAmt))}</div>${totalsBox(document, totals, money)}</section>`,
    document.showChecklist && checklist(document),
    noteBox(document.note),
    document.showSignatures && signatures(document),
  ];
  return paperPage({
    title: `${document.docTitle || "Dokument"} ${document.docNumber}`,
    design,
    style: PAGE_STYLE + PAGE_LOOKS[design.template],
    content: content.filter(Boolean).join("\n"),
  });
}

/** An element with a text from outside; empty when there is none. */
const element = (tag: string, text: string, className = ""): string =>
  text && `<${tag}${className && ` class="${className}"`}>${escapeXml(text)}</${tag}>`;

function head({ shopName, shopContact, docTitle, docNumber }: StudioDocument, design: QuoteDesign, logo: string) {
  const shop = `<div><b>${escapeXml(shopName)}</b>${contactLine(shopContact)}</div>`;
  const number = docNumber && element("div", `č. ${docNumber}`, "muted");
  return letterhead(
    design,
    `<div class="brand">${logoPicture(logo)}${shop}</div>`,
    `<div class="title"><h1>${escapeXml(docTitle)}</h1>${number}</div>`,
  );
}

function parties(document: StudioDocument): string {
  const party = (role: string, name: string, ...lines: readonly string[]) =>
    `<div class="party"><h3>${role}</h3><b>${escapeXml(name)}</b>${lines.map((line) => contactLine(line, "")).join("")}</div>`;
  const { shopName, shopAddress, shopId, shopContact, customerName, customerAddress, customerContact } = document;
  return [
    '<section class="pair">',
    party("Dodavatel", shopName, shopAddress, shopId, shopContact),
    party("Zákazník / Odběratel", customerName, customerAddress, customerContact),
    "</section>",
  ].join("");
}

function facts(document: StudioDocument): string {
  const { templateId, issueDate, dueLabel, dueDate, vs, showQr, iban, showPrices } = document;
  const hasSymbol = templateId === "invoice" || templateId === "deposit" || showQr;
  const cells = [
    ["Vystaveno", issueDate],
    [dueLabel || "Platnost do", dueDate],
    ["Variabilní symbol", hasSymbol && vs],
    ["Účet / IBAN", showPrices && iban],
  ].flatMap(([caption, value]) =>
    value ? `<div><dt>${escapeXml(caption)}</dt><dd>${escapeXml(value)}</dd></div>` : [],
  );
  return cells.length ? `<dl class="facts">${cells.join("")}</dl>` : "";
}

function itemTable({ items, showPrices }: StudioDocument, code: Currency, money: Money): string {
  const headings = showPrices
    ? ["#", "Položka / popis", "Množství", "Jedn. cena", "Celkem"]
    : ["#", "Předávaný díl / popis", "Množství"];
  const rows = items.map((item, index) => {
    const qty = czechNumber(numberIn(item.qty), DECIMALS);
    // Screws at 0.335 each: with a rounded price the line would seem miscounted.
    const each = escapeXml(currency(numberIn(item.unitPrice) * 100, code, DECIMALS));
    const prices = showPrices ? [each, `<b>${money(lineTotal(item))}</b>`] : [];
    return [`${index + 1}.`, escapeXml(item.name), escapeXml(`${qty} ${item.unit || "ks"}`), ...prices];
  });
  const row = (cells: readonly string[], tag: "th" | "td") =>
    `<tr>${cells.map((cell, column) => `<${tag}${column > 1 ? ' class="money"' : ""}>${cell}</${tag}>`).join("")}</tr>`;
  return `<table class="items${showPrices ? " priced" : ""}"><thead>${row(headings, "th")}</thead><tbody>${rows.map((cells) => row(cells, "td")).join("")}</tbody></table>`;
}

function payment(document: StudioDocument, currencyCode: Currency, toPay: string): string {
  const payment = paymentOf(document, currencyCode);
  if (!asksForPayment(document) || !document.iban || !(Number(payment.amount) > 0)) return "";
  const lines = [`<code>${escapeXml(document.iban)}</code>`, `K úhradě: ${toPay}`];
  if (document.vs) lines.splice(1, 0, `VS: <b>${escapeXml(document.vs)}</b>`);
  return paymentBlock(paymentQr(payment), ...lines);
}

function totalsBox(document: StudioDocument, totals: StudioTotals, money: Money): string {
  const { discountPct, discountAmt, vatRate, depositPct, paidAmt, depositAmt } = totals;
  const isDeposit = document.templateId === "deposit";
  const share = (percent: number) => `(${czechNumber(percent, DECIMALS)}\u00a0%)`;
  const { caption, amount } = closingSum(document, totals);
  const isShare = isDeposit && depositAmt === percentOf(totals.grandTotal, depositPct);
  const lines: [caption: string, value: string, isShown: boolean][] = [
    ["Mezisoučet", money(totals.subtotal), discountAmt !== 0 || vatRate > 0 || isDeposit],
    [`Sleva ${share(discountPct)}`, takenOff(discountAmt, money), discountAmt !== 0],
    ["Základ daně", money(totals.afterDiscount), vatRate > 0],
    [`DPH ${share(vatRate)}`, money(totals.vatAmt), vatRate > 0],
    [wholeCaption(document), money(totals.grandTotal), isDeposit || paidAmt > 0],
    ["Uhrazeno", takenOff(paidAmt, money), paidAmt > 0],
    [isShare ? `${caption} ${share(depositPct)}` : caption, money(amount), true],
  ];
  const shown = lines
    .filter(([, , isShown]) => isShown)
    .map(([caption, value]) => `<div><dt>${caption}</dt><dd>${value}</dd></div>`);
  return `<dl class="totals">${shown.join("")}</dl>`;
}

function checklist({ checklistTitle, checklist }: StudioDocument): string {
  if (!checklist.length) return "";
  const lines = checklist.map(({ label, checked }) => `<li><i>${checked ? "✓" : ""}</i>${escapeXml(label)}</li>`);
  return `<section class="checklist"><h3>${escapeXml(checklistTitle || "Kontrola")}</h3><ul class="pair">${lines.join("")}</ul></section>`;
}

const signatures = ({ signLeft, signRight }: StudioDocument): string =>
  `<section class="pair signatures">${element("div", signLeft || "Za dílnu / Předal")}${element("div", signRight || "Zákazník / Převzal")}</section>`;
