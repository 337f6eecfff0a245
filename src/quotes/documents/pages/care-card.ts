/** The text file that goes with a print: what was made, how to look after it, and what else lies in the package. */
import { currency } from "../../../core/model/money.ts";
import { piecesOf } from "../../../core/model/orders.ts";
import type { QuoteDesign } from "../quote-design.ts";
import type { ShownQuote } from "../shown-quote.ts";
import { orderPrice } from "./order-price.ts";
import { grams } from "./quote-page.ts";

interface CareCardOptions {
  readonly design: QuoteDesign;
  readonly isCustomerModel: boolean;
  readonly includedFiles: readonly string[];
}

const PLA = [
  "• Tepelná odolnost do ~55 °C — nenechávejte na přímém slunci za oknem ani v rozehřátém autě.",
  "• Čistěte vlažnou vodou a jemným mýdlem (ne do myčky).",
];
const CARE: ReadonlyMap<string, readonly string[]> = new Map([
  ["PLA", PLA],
  [
    "PETG",
    [
      "• Tepelná odolnost do ~75 °C, dobrá pružnost a odolnost proti vlhkosti.",
      "• Vhodné i pro venkovní a technické použití; čistěte vlažnou vodou.",
    ],
  ],
  [
    "ABS",
    ["• Vysoká tepelná odolnost do ~95 °C, odolné mechanicky.", "• Chraňte před agresivními rozpouštědly (aceton)."],
  ],
  ["ASA", ["• Vysoká odolnost proti UV záření a teplotě do ~95 °C — vhodné do exteriéru."]],
  ["TPU", ["• Pružný elastomer odolný nárazům; čistěte vlažnou vodou."]],
]);

export function buildCareGuideText(quote: ShownQuote, options: CareCardOptions): string {
  const { job, spool, cost, meta = {} } = quote;
  const { design, isCustomerModel, includedFiles } = options;
  const material = (spool?.material || "PLA").toUpperCase();
  const facts = {
    "Datum dokončení:": new Date().toLocaleDateString("cs-CZ"),
    "Zakázka:": job.job || "3D výtisk",
    "Zákazník:": job.client,
    "Množství:": `${piecesOf(quote)} ks`,
    "Materiál:": `${spool?.label || material} (${grams(cost.used)})`,
    "Tiskárna:": meta.printerName,
    "Celková cena:": currency(orderPrice(quote).total, quote.currency),
    "Kontakt dílny:": meta.contact,
  };
  return [
    `KARTA DOKONČENÉ ZAKÁZKY — ${(meta.shopName || "Zelvorn 3D tisk").toUpperCase()}`,
    "=".repeat(60),
    ...Object.entries(facts).flatMap(([label, value]) => (value ? label.padEnd(17) + value : [])),
    "",
    "PÉČE O 3D VÝTISK",
    "-".repeat(16),
    ...(CARE.get(material) ?? PLA),
    "",
    "OBSAH TOHOTO BALÍČKU",
    "-".repeat(20),
    ...includedFiles.map((name) => `- ${name}`),
    isCustomerModel ? "" : "(Poznámka: Zdrojový 3D model není přibalen.)",
    "",
    design.zipThankYou || "Děkujeme za zakázku!",
  ].join("\n");
}
