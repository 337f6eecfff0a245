/** A quote, or the card of the finished order, as a page for the customer. */
import { escapeXml } from "../../../core/model/escape-xml.ts";
import { currency, partOf } from "../../../core/model/money.ts";
import { czechNumber } from "../../../core/model/numbers.ts";
import { cameOf, piecesOf } from "../../../core/model/orders.ts";
import { daysLater, joined } from "../../../core/model/phrases.ts";
import type { QuoteDesign } from "../quote-design.ts";
import type { ShownQuote } from "../shown-quote.ts";
import { orderPrice, restOf } from "./order-price.ts";
import { contactLine, letterhead, logoPicture, noteBox, paperPage, paymentBlock } from "./paper.ts";
import { paymentQr } from "./payment-qr.ts";

export interface QuotePageOptions {
  readonly design: QuoteDesign;
  /** Makes it the card of the finished order, which says whether the customer's own 3D model is in the package. */
  readonly handover?: { readonly isCustomerModel: boolean } | undefined;
}

export function renderBrandedQuoteHtml(quote: ShownQuote, options: QuotePageOptions): string {
  const { design, handover } = options;
  const { job, meta = {} } = quote;
  const toPay = orderPrice(quote).total - cameOf(quote);
  const heading = handover ? "Karta dokončené zakázky 3D tisku" : "Cenová nabídka 3D tisku";
  const money = (hundredths = 0) => escapeXml(currency(hundredths, quote.currency));
  const content = [
    head(quote, design),
    `<h1>${heading}</h1>`,
    dates(quote, options),
    `<h2>${escapeXml(job.job || "3D tisk")}</h2>`,
    job.client ? `<p><b>Zákazník:</b> ${escapeXml(job.client)}</p>` : "",
    `<p class="muted">${facts(quote, design)}</p>`,
    priceTable(quote, design, money),
    // Nobody is asked for what is paid.
    design.showQrPayment && design.iban && toPay > 0
      ? paymentBlock(
          paymentQr({
            iban: design.iban,
            amount: toPay / 100,
            currency: quote.currency,
            message: job.job || "3D tisk",
          }),
          `<code>${escapeXml(design.iban)}</code>`,
          `Částka: ${money(toPay)}`,
        )
      : "",
    handover ? `<p class="handover">${handoverText(handover.isCustomerModel)}</p>` : "",
    noteBox([design.footerNote, meta.note, handover && design.zipThankYou].filter(Boolean).join("\n")),
  ];
  return paperPage({
    title: `${heading} — ${job.job ?? ""}`,
    design,
    style: STYLE + LOOKS[design.template],
    content: content.filter(Boolean).join("\n"),
  });
}

export const grams = (used = 0): string => `${czechNumber(used)} g`;

function head({ meta = {} }: ShownQuote, design: QuoteDesign): string {
  const { shopName, contact, logo } = meta;
  const picture = logoPicture(logo);
  if (!shopName && !contact && !picture) return "";
  return letterhead(
    design,
    picture,
    `<div><b>${escapeXml(shopName || "3D tisková dílna")}</b>${contactLine(contact ?? "")}</div>`,
  );
}

/** The card is made on the day on which the order is handed over. */
function dates({ createdAt, validDays }: ShownQuote, { design, handover }: QuotePageOptions): string {
  const date = (time: number | Date) => new Date(time).toLocaleDateString("cs-CZ");
  if (handover) return `<div class="dates muted"><span>Dokončeno: ${date(Date.now())}</span></div>`;
  const issued = Date.parse(createdAt) || Date.now();
  const validUntil = date(daysLater(issued, validDays || design.validDays));
  return `<div class="dates muted"><span>Vystaveno: ${date(issued)}</span><span>Platnost do: ${validUntil}</span></div>`;
}

function facts(quote: ShownQuote, { showTechInfo }: QuoteDesign): string {
  const { spool, cost, meta } = quote;
  // A semicolon would begin another declaration.
  const color = spool?.colorHex?.replaceAll(";", "");
  const dot = color ? `<i class="dot" style="background: ${escapeXml(color)}"></i>` : "";
  return joined(
    `${piecesOf(quote)} ks`,
    dot + escapeXml(spool?.label || "Filament"),
    showTechInfo && `${grams(cost.used)} celkem`,
    showTechInfo && meta?.printerName && `Tiskárna: ${escapeXml(meta.printerName)}`,
  );
}

function priceTable(quote: ShownQuote, { showBreakdown }: QuoteDesign, money: (cents?: number) => string) {
  const { job, cost } = quote;
  const { total, net, vat, vatRate } = orderPrice(quote);
  const qty = piecesOf(quote);
  const discount = `(${czechNumber(job.discount || 0)} %)`;
  const raise = raiseToLeastPrice(cost);
  const change = net - (cost.net ?? cost.total);
  const credit = quote.documents?.reduce((sum, each) => sum + (each.credit ?? 0), 0) ?? 0;
  const rows: [name: string, value: string, isShown: unknown][] = showBreakdown
    ? [
        ["Materiál (filament)", money(cost.material), true],
        ["Elektřina", money(cost.energy), true],
        ["Opotřebení tiskárny", money(cost.wear), cost.wear],
        ["Příprava a práce", money(cost.labor), true],
        ["Další položky", money(cost.extras), cost.extras],
        ["Přirážka", money(cost.markup), cost.markup],
        ["Doprava a balné", money(cost.shipping), cost.shipping],
        [`Sleva ${discount}`, `−${money(cost.discount)}`, cost.discount],
        ["Doplatek do nejnižší ceny zakázky", money(raise), raise],
        [
          total + credit === cost.total ? "Dobropis" : "Dohodnutá změna ceny",
          change < 0 ? `−${money(-change)}` : money(change),
          change,
        ],
        [`DPH (${czechNumber(vatRate)} %)`, money(vat), vat],
      ]
    : [
        [`${job.job || "3D tisk"} (${qty} ks)`, money(total), true],
        ["Cena za 1 kus", money(partOf(total, 1, qty)), qty > 1],
        [`Zahrnutá sleva ${discount}`, `−${money(cost.discount)}`, cost.discount],
      ];
  const lines = rows
    .filter(([, , isShown]) => isShown)
    .map(([name, value]) => `<tr><td>${escapeXml(name)}</td><td class="money">${value}</td></tr>`);
  const came = cameOf(quote);
  const rest = restOf(total - came);
  const sums = [["Celkem za zakázku", money(total)]];
  if (came) sums.push(["Uhrazeno", `−${money(came)}`], [rest.caption, money(rest.amount)]);
  const foot = sums.map(([name, value]) => `<tr><td>${name}</td><td class="money">${value}</td></tr>`);
  return `<table><tbody>${lines.join("")}</tbody><tfoot>${foot.join("")}</tfoot></table>`;
}

/** What the least price of a job added to its costs. Quotes without a price before tax know no least price. */
function raiseToLeastPrice({ net, discount = 0, ...cost }: ShownQuote["cost"]): number {
  const { material = 0, energy = 0, wear = 0, labor = 0, extras = 0, markup = 0, shipping = 0 } = cost;
  const computed = material + energy + wear + labor + extras + markup + shipping - discount;
  return net === undefined ? 0 : Math.max(0, net - computed);
}

const handoverText = (isCustomerModel: boolean) =>
  isCustomerModel
    ? "📦 Součástí předávacího balíčku je i zákazníkův 3D model."
    : "✓ Zakázka dokončena a předána (výrobní 3D model zůstává v archivu dílny).";

const STYLE = `
.dates { display: flex; flex-wrap: wrap; justify-content: space-between; gap: 4px 16px }
.dot { display: inline-block; width: .8em; height: .8em; margin-right: .4em; border: 1px solid #94a3b8; border-radius: 50%; vertical-align: -.05em }
tfoot { display: table-row-group; font-size: 1.15em; font-weight: 700 }
tfoot td { padding-top: 12px; border-top: 2px solid var(--accent); border-bottom: 0 }
`;

const LOOKS = {
  modern: "h2 { color: var(--accent) }",
  minimal: "",
  craft: "",
  compact: ":root { --width: 30rem } main { padding: 28px } h1 { font-size: 1.25rem } table { font-size: .9em }",
};
