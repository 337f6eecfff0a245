/** Prices the open project: its parts are estimated, or a slicer's file says what they take. */
import "./wizard.css";
import { USUAL_PRINTER } from "../../core/model/bed-fit.ts";
import { isPrinted } from "../../core/model/for-others.ts";
import { type Currency, usualCost } from "../../core/model/money.ts";
import { isForResin, timeFactorOf } from "../../core/model/nozzle.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import { readyToPrint } from "../../core/model/stock-rules.ts";
import type { PrinterRecord, SpoolRecord } from "../../core/model/workshop-records.ts";
import { loadActivePrinter } from "../../core/platform/active-printer.ts";
import { fieldsOf, filePicker, offerLayers, option } from "../../core/platform/controls.ts";
import { openDialog, TO_BE_CONTINUED } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, make, onPress, select, showFields } from "../../core/platform/elements.ts";
import type { Session } from "../../core/session/session.ts";
import { saveCustomer } from "../../core/store/customers.ts";
import { loadExtras } from "../../core/store/extras.ts";
import type { Editor } from "../../editor/editor-interface.ts";
import type {
  CheckSupports,
  EstimateInWorker,
  ProfileForPrinter,
  ReadSlicerFile,
  SlicedPrintOf,
} from "../../printing/printing-interface.ts";
import type { PrintStock } from "../../workshop/workshop-interface.ts";
import type { QuoteLook } from "../documents/quote-look.ts";
import { computeQuote, genericPricesIn, type QuoteBreakdown } from "../pricing.ts";
import type { QuoteDocuments } from "../quote-documents.ts";
import { setupCustomerFields } from "./customer-fields.ts";
import { rememberExtras, setupExtraRows } from "./extra-rows.ts";
import { createFileSource } from "./file-source.ts";
import type { Materials } from "./material-select.ts";
import { modelQuote } from "./model-quote.ts";
import { createModelSource } from "./model-source.ts";
import { type PriceRow, priceRows, priceWarnings, recentTax, WITHOUT_PRINTER } from "./price-texts.ts";
import type { QuoteLine } from "./quote-lines.ts";
import { setupRateFields } from "./rate-fields.ts";

export interface QuoteWizardHost {
  session: Pick<Session, "getProject" | "toast" | "run">;
  stock: PrintStock;
  editor: Editor;
  estimateInWorker: EstimateInWorker;
  profileForPrinter: ProfileForPrinter;
  checkSupports?: CheckSupports | undefined;
  readSlicerFile: ReadSlicerFile;
  slicedPrint: SlicedPrintOf;
  documents: QuoteDocuments;
  look: QuoteLook;
}

const NO_PROJECT = "Nejdřív otevři projekt s modelem.";
const FOR_RESIN =
  "Pro tiskárnu na pryskyřici se cena z modelu spočítat nedá. Ulož model jako STL, otevři ho v jejím sliceru a jeho gramy a hodiny zadej do kalkulačky v Tisk → Nabídky.";

/** Returns what opens the price of the open project. */
export function setupQuoteWizard(host: QuoteWizardHost): () => unknown {
  const { stock, editor, documents } = host;
  const { getProject, toast, run } = host.session;
  if (!editor.available) {
    const refusal = "3D zobrazení není dostupné, nabídku z modelu teď nejde spočítat.";
    return () => toast(getProject() ? refusal : NO_PROJECT);
  }
  const { workshop } = stock;
  const box = dialog("quote-wizard");
  const fields = fieldsOf("quote-wizard-form");
  const printerPicker = select("wizard-printer");
  const rates = setupRateFields(workshop, host.look);
  const customer = setupCustomerFields();
  const extras = setupExtraRows();
  const fileSource = createFileSource(host.readSlicerFile, materials, showSource);
  const modelSource = createModelSource({ ...host, editor, materials, printer, changed: showPrice });
  const slicedPrint = () => host.slicedPrint(editor);
  let spools: readonly SpoolRecord[] = [];
  let price: QuoteBreakdown<QuoteLine> | undefined;

  function materials(): Materials {
    return { spools, genericPrices: genericPrices(), addSpool };
  }

  const genericPrices = () => genericPricesIn(workshop.currencyCode, workshop.profile.genericPrices);

  function addSpool() {
    box.close(TO_BE_CONTINUED);
    stock.openAddSpool();
    toast("Po přidání cívky otevři Cenovou nabídku znovu – cívka bude v seznamu.");
  }

  function printer(): Partial<PrinterRecord> {
    return (
      workshop.printers.find(({ id }) => String(id) === printerPicker.value) ?? genericPrinter(workshop.currencyCode)
    );
  }

  async function open() {
    const bodies = getProject()?.document.bodies.filter(isPrinted);
    if (!bodies) throw new Refusal(NO_PROJECT);
    if (!bodies.length) throw new Refusal("V projektu není žádný díl k tisku.");
    await workshop.refresh().catch(() => {
      throw new Refusal("Sklad se nepodařilo načíst.");
    });
    spools = workshop.spools.filter(({ left, qty }) => left > 0 || Number(qty) > 0).map(readyToPrint);
    rates.fill();
    showPrinters();
    customer.clear();
    fields.fill({ job: getProject()?.name, qty: 1 });
    extras.clear();
    modelSource.open(bodies, slicedPrint());
    box.dataset.for = getProject()?.id;
    openDialog(box);
    fileSource.forget();
  }

  function showPrinters() {
    const { printers } = workshop;
    const active = loadActivePrinter();
    const generic = active ? `${active.name} (obecné sazby)` : "Obecná tiskárna";
    printerPicker.replaceChildren(
      ...(printers.length
        ? printers.map(({ id, name, speed }) => option(`${name} · ${speed || USUAL_PRINTER.speed} mm/s`, id))
        : [new Option(generic, "")]),
    );
    const chosen = workshop.selectedPrinter();
    if (chosen) printerPicker.value = String(chosen.id);
    showLayers();
  }

  const showLayers = () => offerLayers(select("wizard-layer"), printer().nozzle);

  /** Shows the fields of what the price comes from now. */
  function showSource() {
    const isFile = Boolean(fileSource.file);
    button("wizard-from-model").ariaPressed = String(!isFile);
    button("wizard-from-file").ariaPressed = String(isFile);
    showFields("wizard-model", !isFile);
    showFields("wizard-settings", !isFile);
    showFields("wizard-slicer", isFile);
    if (isFile) modelSource.stop();
    else modelSource.start();
  }

  async function useFile(file: File) {
    try {
      toast(await fileSource.read(file));
    } catch (error) {
      toast(sentenceOf(error));
    }
  }

  function showPrice() {
    const hasNoEstimate = !fileSource.file && isForResin(printer().nozzle);
    const lines = fileSource.file ? fileSource.lines() : modelSource.lines();
    price = lines && !hasNoEstimate ? priceOf(lines) : undefined;
    // Half an estimate would be half a price.
    for (const id of ["wizard-save", "wizard-save-open"]) button(id).disabled = !price?.lines.length || !price.total;
    const rows = price ? priceRows(price, workshop.currency) : [{ text: hasNoEstimate ? FOR_RESIN : "Počítám…" }];
    byId("wizard-price").replaceChildren(...rows.map(priceRow));
    byId("wizard-total-amount").textContent =
      rows.find(({ isTotal }) => isTotal)?.amount ?? (hasNoEstimate ? "–" : "…");
    const surroundings = {
      hasPrinter: workshop.printers.length > 0,
      recentTax: recentTax(workshop.quotes),
      items: loadExtras(),
      estimated: fileSource.file ? [] : modelSource.estimated(),
      doubts: fileSource.file ? [] : modelSource.doubts(),
    };
    // The fields below must not move away from under a hand when the price arrives.
    const early = surroundings.hasPrinter ? [] : [WITHOUT_PRINTER];
    const warnings = price ? priceWarnings(price, surroundings) : early;
    byId("wizard-warnings").replaceChildren(...warnings.map((text) => make("li", "", text)));
  }

  const priceOf = (parts: readonly QuoteLine[]) =>
    computeQuote({
      parts,
      extras: extras.entries(),
      qty: fields.number("qty") || 1,
      // A slicer has said how long it takes.
      printer: { ...printer(), timeFactor: fileSource.file ? 1 : timeFactorOf(printer()) },
      rates: { ...rates.read(), genericPrices: genericPrices() },
    });

  async function save(opensDocument: boolean) {
    if (!price) return;
    const { file } = fileSource;
    const project = getProject();
    const { total } = price;
    const estimated = file ? [] : (modelSource.lines() ?? []);
    const quote = modelQuote(price, {
      createdAt: new Date().toISOString(),
      currency: workshop.currencyCode,
      job: fields.text("job") || project?.name || "Zakázka",
      customer: customer.read(),
      printer: printer(),
      profile: workshop.profile,
      projectId: project?.id ?? null,
      hoursRaw: estimated.reduce((sum, { hours }) => sum + hours, 0),
      extras: rememberExtras(price.extraLines),
      source: file ? "slicer" : "model",
      slicerFile: file?.name ?? null,
      settings: file ? {} : { ...modelSource.settings(), nozzle: printer().nozzle },
    });
    await run(async () => {
      if (quote.customer) saveCustomer(quote.customer);
      rates.keep();
      const id = await workshop.change(["quotes"], ({ quotes }) => quotes.add(quote));
      box.close();
      const say = () => toast(`Nabídka uložena (${workshop.currency(total)}). Najdeš ji v Tisk → Nabídky.`);
      if (!opensDocument) return say();
      // It may ask something, for which no other work has to wait.
      void documents.openStudioWith("quote", { ...quote, id }).then((isOpen) => isOpen || say());
    });
  }

  box.addEventListener("close", () => {
    // The event comes a moment after the closing.
    if (!box.open) modelSource.stop();
  });
  // A changed row has noted it by the time that the event arrives here.
  fields.form.addEventListener("input", showPrice);
  printerPicker.addEventListener("input", showLayers);
  for (const part of ["wizard-printer", "wizard-settings"]) {
    byId(part).addEventListener("input", () => {
      modelSource.forget();
      if (!fileSource.file) modelSource.start();
    });
  }
  for (const id of ["wizard-from-model", "wizard-back"]) button(id).onclick = fileSource.forget;
  filePicker("wizard-from-file", "wizard-file", (file) => void useFile(file));
  onPress("wizard-save", () => save(false));
  onPress("wizard-save-open", () => save(true));
  return open;
}

const priceRow = ({ text, amount, isTotal }: PriceRow): HTMLElement => {
  const row = make("div", isTotal ? "total" : "");
  row.append(make("dt", "", text));
  if (amount) row.append(make("dd", "", amount));
  return row;
};

/** For workshops that have no printer of their own yet. */
function genericPrinter(code: Currency): Partial<PrinterRecord> {
  const active = loadActivePrinter();
  return {
    ...active,
    name: active?.name || "Obecná tiskárna",
    speed: active?.speed || USUAL_PRINTER.speed,
    watts: active?.watts || 120,
    wearPerHour: active?.wearPerHour || usualCost(3, code),
    timeFactor: active?.timeFactor || 1,
  };
}
