/** The user's own printers: their cards, and the form that the catalogue helps to fill in. */
import "./printers.css";
import { usualCost } from "../../core/model/money.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import type { PrinterRecord } from "../../core/model/workshop-records.ts";
import { fieldsOf, option } from "../../core/platform/controls.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { button, byId, input, make, own, select } from "../../core/platform/elements.ts";
import { run } from "../../core/platform/work-queue.ts";
import { isTypedInto } from "../../core/session/typed-work.ts";
import type { PrinterCatalogEntry } from "../../printing/printing-interface.ts";
import { setNotice } from "../notices.ts";
import { redraw } from "../record-cards.ts";
import type { Workshop } from "../workshop.ts";
import { buildPrinterCard } from "./printer-card.ts";
import { enteredPrinter, findPrinters, NEW_PRINTER, type PrinterEntry, shownPrinter } from "./printer-entry.ts";

interface PrintersHost {
  workshop: Workshop;
  printerCatalog: readonly PrinterCatalogEntry[];
  printerBrands: readonly string[];
}

export function setupPrinters({ workshop, printerCatalog, printerBrands }: PrintersHost): void {
  const fields = fieldsOf("printer-form");
  const fold = byId("printer-add", HTMLDetailsElement);
  const query = input("printer-find");
  const brand = select("printer-brand");
  let edited: PrinterRecord | undefined;
  let hadPrinters: boolean | undefined;
  let catalogCurrency = workshop.currencyCode;

  brand.append(new Option(`Všechny značky (${printerCatalog.length})`, ""));
  brand.append(...printerBrands.map((name) => option(name, name)));
  brand.addEventListener("change", renderPrinterCatalog);
  query.addEventListener("input", renderPrinterCatalog);
  button("printer-cancel-edit").onclick = () => startNew();
  fields.onSubmit(() => run(save));
  workshop.onRender(showPrinters, "printers-list");
  renderPrinterCatalog();
  startNew();

  function showPrinters() {
    const { printers, prints, currencyCode } = workshop;
    if (catalogCurrency !== currencyCode) renderPrinterCatalog();
    byId("printers-empty").hidden = printers.length > 0;
    redraw(
      "printers-list",
      printers,
      (printer) => buildPrinterCard(workshop, printer, (each) => void edit(each)),
      prints,
    );
    // Who has no printer finds the form open; it must not shut while somebody fills it in.
    if (hadPrinters !== printers.length > 0) fold.open ||= printers.length === 0;
    hadPrinters = printers.length > 0;
  }

  function renderPrinterCatalog() {
    catalogCurrency = workshop.currencyCode;
    const found = findPrinters(printerCatalog, query.value, brand.value);
    const none = make("p", "muted", "Žádná tiskárna v katalogu neodpovídá hledání — zadej ji ručně níže.");
    byId("printer-catalog").replaceChildren(...(found.length ? found.map(catalogRow) : [none]));
  }

  function catalogRow(entry: PrinterCatalogEntry): HTMLElement {
    const { name, bedX, bedY, bedZ, watts, wearPerHour } = withWear(entry);
    const row = make("button");
    const title = own(make("b", "", name));
    row.append(title, make("small", "", `${bedX}×${bedY}×${bedZ} mm · ${watts} W · ${czechNumber(wearPerHour)} Kč/h`));
    row.onclick = async () => {
      if (!(await mayReplace())) return;
      startNew(false);
      const { brand: _, model, ...taken } = entry;
      fields.fill({ ...withWear(taken), timeFactor: 1 });
      button("printer-submit-btn").scrollIntoView({ block: "nearest" });
      setNotice(`Vybrána tiskárna ${name} — klikni Přidat tiskárnu.`, "printers");
    };
    return row;
  }

  /** The usual wear is known in crowns. */
  function withWear<Printer extends { readonly wearPerHour: number }>(printer: Printer): Printer {
    return { ...printer, wearPerHour: usualCost(printer.wearPerHour, workshop.currencyCode) };
  }

  /** Makes the form one for a new printer, empty or with what it holds. */
  function startNew(reset = true) {
    if (reset) fillForm(withWear(NEW_PRINTER));
    showMode(undefined);
  }

  function fillForm(entry: PrinterEntry) {
    for (const field of Object.keys(NEW_PRINTER) as (keyof PrinterEntry)[]) fields.fill({ [field]: entry[field] });
    if (!entry.accel) fields.fill({ accel: null });
  }

  const mayReplace = async () =>
    !isTypedInto(fields.form) ||
    trelmoAsk("Přepsat rozepsanou tiskárnu?", "Ve formuláři jsou údaje, které ještě nejsou uložené.", "Přepsat");

  async function edit(printer: PrinterRecord) {
    if (!(await mayReplace())) return;
    fillForm(shownPrinter(printer));
    showMode(printer);
    fold.open = true;
    (fields.form.elements.namedItem("name") as HTMLInputElement).focus();
  }

  function showMode(printer: PrinterRecord | undefined) {
    edited = printer;
    fields.form.dataset.about = String(printer?.id ?? "");
    button("printer-submit-btn").textContent = printer ? "Uložit změny" : "Přidat tiskárnu";
    button("printer-cancel-edit").hidden = !printer;
  }

  async function save() {
    const entry = { ...enteredPrinter(fields.entered(NEW_PRINTER)), isTimedByNozzle: true };
    if (!entry.name) return;
    const shown = edited;
    const saved = shown ? await change(shown, entry) : await add(entry);
    // Whoever has opened another printer meanwhile goes on with that one.
    if (edited === shown) {
      startNew();
      fold.open = false;
    }
    if (saved.isDefault) workshop.selectPrinter(saved.id);
    const { name } = entry;
    const done = shown ? `✓ Tiskárna „${name}“ aktualizována.` : `✓ Tiskárna „${name}“ uložena.`;
    setNotice(done, "printers");
    byId("printers-list").lastElementChild?.scrollIntoView({ block: "nearest" });
  }

  function change(shown: PrinterRecord, entry: PrinterEntry) {
    // Who has seen whether the bed is round, and the time factor, has said so, also for a record that didn't.
    const { isDelta, timeFactor, ...known } = shownPrinter(shown);
    return workshop.save("printers", { ...shown, ...known }, { ...shown, ...entry });
  }

  /** The first printer is the default one. */
  const add = (entry: ReturnType<typeof enteredPrinter>) =>
    workshop.change(["printers"], async ({ printers }) => {
      const isDefault = (await printers.getAll()).length === 0;
      const id = await printers.add({ ...entry, isDefault, lastServiceHours: 0, lastServiceAt: null });
      return { id, isDefault };
    });
}
