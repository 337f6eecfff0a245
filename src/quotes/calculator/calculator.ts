/** The price of a print from one spool of the stock, which becomes a saved quote. */

import { FILAMENT_DIAMETER, PLA } from "../../core/model/materials.ts";
import { partOf } from "../../core/model/money.ts";
import { czechNumber, rounded } from "../../core/model/numbers.ts";
import { cameOf, withOffer } from "../../core/model/orders.ts";
import { joined } from "../../core/model/phrases.ts";
import { hashRecord } from "../../core/model/record-hash.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { readyToPrint, spoolPct } from "../../core/model/stock-rules.ts";
import type { NewRecord, QuoteJob, QuoteRecord, SpoolRecord } from "../../core/model/workshop-records.ts";
import { fieldsOf, filePicker, offer, option } from "../../core/platform/controls.ts";
import { button, byId, onPress, ownFilament, select, showFields } from "../../core/platform/elements.ts";
import { wantedIn } from "../../core/platform/number-field.ts";
import { raise } from "../../core/platform/page-events.ts";
import { typingIsDone } from "../../core/session/typed-work.ts";
import type { PrintStock } from "../../workshop/workshop-interface.ts";
import type { QuoteDocuments } from "../quote-documents.ts";
import { quoteMeta, quoteSpool } from "../record-parts.ts";
import { calculatePrint } from "./calculate-print.ts";
import { readFilamentUse } from "./filament-use.ts";
import { followRates } from "./standing-rates.ts";

/** What another room knows of a print that is to be priced. */
export interface QuotePrefill {
  readonly job?: string;
  readonly grams?: number;
  readonly hours?: number;
}

interface CalculatorHost {
  stock: PrintStock;
  documents: QuoteDocuments;
}

function openFold(field: Element) {
  const fold = field.closest("details");
  if (fold) fold.open = true;
}

const MADE = {
  printed: "Nabídka otevřena k tisku / uložení do PDF.",
  downloaded: "Nabídka stažena a uložena do přehledu.",
};

export function setupCalculator({ stock, documents }: CalculatorHost) {
  const { workshop, setNotice } = stock;
  const fields = fieldsOf("print-form");
  const spoolPicker = select("quote-spool");
  const printerPicker = select("quote-printer");
  const projectPicker = select("quote-project-select");
  const rates = followRates(workshop, fields);
  /** What was saved last from here, until another job begins; it is done once "Uložit" has saved it. */
  let saved: { readonly id: number; readonly quote: NewRecord<QuoteRecord>; isDone?: boolean } | undefined;
  fields.fill({ diameter: FILAMENT_DIAMETER, density: PLA.density });

  function render() {
    const spool = workshop.selected();
    byId("print-job").hidden = !spool;
    byId("print-job-empty").hidden = Boolean(spool);
    if (!spool) return;
    const printer = workshop.selectedPrinter();
    const { visible } = workshop;
    offer(spoolPicker, visible, () =>
      visible.map((each) => ownFilament(option(`${each.label} · ${spoolPct(each)} %`, each.id))),
    );
    spoolPicker.value = String(spool.id);
    printerPicker.replaceChildren(
      ...workshop.printers.map(
        ({ id, name, watts, wearPerHour }) =>
          new Option(`${name} (${watts} W · ${czechNumber(wearPerHour || 0)} Kč/h)`, String(id)),
      ),
    );
    if (!printer) printerPicker.append(new Option("Ruční sazba (přidej tiskárnu v Nastavení ⚙)", ""));
    printerPicker.value = String(printer?.id ?? "");
    byId("quote-spool-chip").textContent = joined(
      spool.label,
      `${spoolPct(spool)} % na cívce`,
      spool.net > 0 && `${workshop.currency(partOf(spool.priceCents, 1000, spool.net))}/kg`,
      printer?.name,
    );
    renderPrice();
  }

  function renderPrice() {
    const spool = workshop.selected();
    if (!spool) return;
    const inMetres = fields.text("unit") === "m";
    showFields("print-length", inMetres);
    byId("print-amount-label").textContent = inMetres ? "Filament na kus (m)" : "Filament na kus (g)";
    // A rate from elsewhere may be out of bounds: whoever is to put it right has to see it.
    const hiddenFault = fields.form.querySelector("details:not([open]) [type=number]:invalid");
    if (hiddenFault) openFold(hiddenFault);
    const wrong = fields.form.querySelector<HTMLInputElement>("[type=number]:invalid");
    if (!wrong) byId("print-totals").textContent = summary(spool, readJob());
    else if (wrong.value) byId("print-totals").textContent = wantedIn(wrong);
    else byId("print-totals").textContent = "Zadej spotřebu na kus a platné číselné hodnoty.";
  }

  function summary(spool: SpoolRecord, job: QuoteJob): string {
    const { currency } = workshop;
    const cost = calculatePrint(spool, job);
    const share = spool.net > 0 ? Math.round((cost.used / spool.net) * 100) : 0;
    const rest = spoolPct(readyToPrint(spool)) - share;
    const price = joined(
      `Spotřeba ${czechNumber(cost.used)} g (${share} % cívky)`,
      `materiál ${currency(cost.material)}`,
      cost.wear > 0 && `opotřebení ${currency(cost.wear)}`,
      cost.discount > 0 && `sleva −${currency(cost.discount)}`,
      `celkem ${currency(cost.total)}`,
    );
    const left = rest >= 0 ? `Po tisku zbude cca ${rest} %.` : "Cívka nebude stačit — potřeba doplnit.";
    const told = `${price}. ${left}`;
    return job.hours > 0 ? told : `${told} ⚠ Chybí čas tisku, cena je bez elektřiny a opotřebení.`;
  }

  function readJob(): QuoteJob {
    const { text, number } = fields;
    const unit = text("unit") === "m" ? "m" : "g";
    const length = (name: string) => (unit === "m" ? number(name) : 0);
    return {
      job: text("job"),
      client: text("client"),
      unit,
      amount: number("amount"),
      diameter: length("diameter"),
      density: length("density"),
      qty: number("qty"),
      hours: number("hours"),
      watts: number("watts"),
      wear: number("wear"),
      kwh: number("kwh"),
      labor: number("labor"),
      markup: number("markup"),
      discount: number("discount"),
    };
  }

  /** The next job has another customer and another model, unless somebody has said so already. */
  function beginNext() {
    const { job, meta } = saved?.quote ?? {};
    if (!job || fields.text("job") === job.job) return;
    if (fields.text("client") === job.client) fields.fill({ client: "" });
    if (projectPicker.value === meta?.projectId) projectPicker.value = "";
    saved = undefined;
  }

  /** The customer's page comes before the saving: it is there even when the device refuses to keep the quote. */
  async function save(as?: "print" | "download") {
    const spool = workshop.selected();
    if (!spool || !fields.form.reportValidity()) return;
    // Whoever saves the same once more, or after money has come for it, has sold it once more. A page may be printed again.
    const last = workshop.quotes.find(({ id }) => id === saved?.id);
    if (!as && (saved?.isDone || (last && cameOf(last) > 0))) saved = undefined;
    const job = readJob();
    const quote: NewRecord<QuoteRecord> = {
      createdAt: new Date().toISOString(),
      status: "draft",
      currency: workshop.currencyCode,
      spool: quoteSpool(spool),
      job,
      cost: calculatePrint(spool, job),
      meta: quoteMeta(workshop.profile, workshop.selectedPrinter(), projectPicker.value || null),
    };
    // What hasn't changed since is the same order, whether it is saved, printed or both.
    const savedId = () => {
      const isSame = saved && hashRecord(saved.quote) === hashRecord({ ...quote, createdAt: saved.quote.createdAt });
      return isSame ? saved?.id : undefined;
    };
    const before = savedId();
    const known = workshop.quotes.find(({ id, finished }) => id === before && !finished);
    const made = as && (await documents.issue(known ?? quote, as));
    try {
      await workshop.change(["quotes"], async ({ quotes }) => {
        // Another button may be saving it: what it has made is known once the store has answered.
        const open = (await quotes.getAll()).filter(({ finished }) => !finished);
        const mine = savedId();
        if (!open.some(({ id }) => id === mine))
          // The Android app tells by itself how the file fares.
          saved = { quote, id: await quotes.add(made || as === "download" ? withOffer(quote) : quote) };
      });
      if (!as && saved) saved.isDone = true;
      typingIsDone(fields.form);
      // A double click sells it once.
      raise("zelvorn:work-done");
      setNotice(made ? MADE[made] : "Nabídka uložena do přehledu.");
    } catch (error) {
      setNotice(sentenceOf(error, "Nabídku se nepodařilo uložit."));
    }
  }

  async function readGcode(file: File) {
    try {
      fields.fill(await readFilamentUse(file));
      renderPrice();
      setNotice("Načtena spotřeba ze sliceru.");
    } catch (error) {
      setNotice(sentenceOf(error));
    }
  }

  async function showProjects() {
    const chosen = projectPicker.value;
    const projects = await stock.loadFinishedProjects();
    const none = new Option("— Vybrat hotový 3D projekt —", "");
    projectPicker.replaceChildren(none, ...projects.map(({ id, name }) => option(name, id)));
    projectPicker.value = projects.some(({ id }) => id === chosen) ? chosen : "";
    byId("quote-project").hidden = projects.length === 0;
  }

  spoolPicker.addEventListener("change", () => {
    setNotice("");
    workshop.select(Number(spoolPicker.value));
  });
  printerPicker.addEventListener("change", () => {
    workshop.selectPrinter(Number(printerPicker.value));
    rates.fillPrinter();
    renderPrice();
  });
  projectPicker.addEventListener("change", () => {
    const [project] = projectPicker.selectedOptions;
    if (!project?.value) return;
    fields.fill({ job: project.text });
    beginNext();
    setNotice(`Projekt „${project.text}“ načten do kalkulačky.`);
  });
  fields.onChange("job", beginNext);
  fields.form.addEventListener("input", renderPrice);
  // The browser can't point at a field in a closed fold.
  fields.form.addEventListener("invalid", ({ target }) => openFold(target as HTMLElement), true);
  button("print-load-rates").onclick = () => {
    rates.fill();
    renderPrice();
    setNotice("Načteny sazby z Nastavení.");
  };
  filePicker("print-gcode-pick", "print-gcode", (file) => void readGcode(file));

  onPress("quote-save-only", () => save());
  onPress("quote-pdf-btn", () => save("print"));
  fields.onSubmit(() => save("download"));
  // Whose the change is decides what becomes of a typed rate: that can't wait until somebody looks.
  workshop.onRender(rates.follow);
  workshop.onRender(render, "print-form");

  return {
    showProjects,
    /** Opens the calculator with what is known; the rest stays as it was. */
    prefill({ job, grams = 0, hours = 0 }: QuotePrefill) {
      stock.openTab("quotes");
      fields.fill({ unit: "g" });
      if (job) fields.fill({ job });
      beginNext();
      if (grams > 0) fields.fill({ amount: rounded(grams, 1) });
      if (hours > 0) fields.fill({ hours: rounded(hours, 1) });
      renderPrice();
      setNotice(
        workshop.spools.length
          ? "Údaje načteny do kalkulačky."
          : "Nejdřív přidej alespoň jednu cívku do skladu, pak se spočítá cena.",
      );
    },
  };
}
