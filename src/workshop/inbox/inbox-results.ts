/** What the inbox shows of a recognised thing, and what can be done with it. */
import { czechNumber } from "../../core/model/numbers.ts";
import { counted, joined } from "../../core/model/phrases.ts";
import { currencyOn } from "../../core/model/record-joins.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import type { RestoreRecords } from "../../core/model/shared-records.ts";
import { statusLabels } from "../../core/model/workshop-labels.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { make } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import { keepUnfinished } from "../../core/platform/unfinished.ts";
import { run } from "../../core/platform/work-queue.ts";
import type { Session } from "../../core/session/session.ts";
import type { ReadSlicerFile } from "../../printing/printing-interface.ts";
import { OTHER_CURRENCY } from "../backup/backup.ts";
import { checkedRecords, countOf } from "../backup/sound-records.ts";
import type { ReadSpool } from "../spools/new-spool.ts";
import { saveSpoolsBatch } from "../spools/spool-batch.ts";
import type { PrintStock } from "../workshop-screen.ts";
import type { Incoming } from "./incoming.ts";
import { readItem, showInvoice, spoolItem } from "./read-items.ts";
import type { Invoice, InvoiceItem } from "./recognition/invoice-parser.ts";
import type { PrintSummary } from "./recognition/print-summary.ts";

export interface InboxHost {
  readonly session: Session;
  readonly stock: PrintStock;
  readonly readSlicerFile: ReadSlicerFile;
  readonly restoreRecords: RestoreRecords;
  /** Leads to the calculator with what a slicer says of a print. */
  priceOf(print: PrintSummary): Promise<void>;
}

interface InboxResult {
  readonly title: string;
  readonly pill: string;
  readonly body: readonly HTMLElement[];
  /** The most sensible one first. */
  readonly actions: readonly HTMLElement[];
}

interface Screen {
  say(status: string): void;
  /** The shown thing is where it belongs now. */
  done(): void;
}

export function createResults({ session, stock, priceOf, restoreRecords }: InboxHost, { say, done }: Screen) {
  const { workshop, setNotice, openLogDialog } = stock;

  function resultOf(incoming: Incoming): InboxResult {
    switch (incoming.mode) {
      case "stl":
        return modelResult(incoming.file);
      case "full-backup":
        return fullBackupResult(incoming);
      case "workshop-backup":
        return workshopBackupResult(incoming);
      case "project-backup":
        return projectResult(incoming);
      case "gcode":
        return gcodeResult(incoming);
      case "invoice":
        return invoiceResult(incoming.text.invoice);
      case "spool-label":
        return labelResult(incoming.text.spoolLabel);
      case "print-result":
        return printResult(incoming.text.printSummary);
    }
  }

  const modelResult = (file: File): InboxResult => ({
    title: "3D model STL",
    pill: "📦 3D model",
    body: [readItem(file.name, `${kilobytes(file)} KB · připraveno k importu do 3D Dílny`)],
    actions: [action("📦 Otevřít v Dílně", () => raise("trelmo:import-file", { file, preferNew: true }))],
  });

  function fullBackupResult({ file, savedAt, keys, damaged, card }: Of<"full-backup">): InboxResult {
    const [projects, parts, spools, quotes] = ["p:", "l:", "s:spools:", "s:quotes:"].map((kind) => countOf(keys, kind));
    const when = (savedAt && czechTime(savedAt)) || "neznámé datum";
    const content = `${when} · projekty: ${projects} · díly v knihovně: ${parts} · cívky: ${spools} · nabídky: ${quotes}`;
    const notes = [
      "Obnova spojí záznamy se zálohou. Nic nesmaže, novější věci, které v záloze nejsou, zůstanou.",
      ...(card && currencyOn(card) !== workshop.currencyCode ? [OTHER_CURRENCY] : []),
      ...(damaged ? [`Poškozené záznamy, které se neobnoví: ${damaged}.`] : []),
    ];
    return {
      title: "Automatická záloha",
      pill: "💾 Záloha",
      body: [readItem(file.name, content, "Záloha Zelvorn"), ...notes.map((note) => make("p", "note", note))],
      actions: [action("💾 Obnovit ze zálohy", () => restoreEverything(file))],
    };
  }

  async function restoreEverything(file: File) {
    const text = "Stejné záznamy se spojí. Kde se liší, platí záloha.";
    if (!(await trelmoAsk("Obnovit data ze zálohy?", text, "Obnovit"))) return;
    try {
      await session.join(() => restoreRecords(checkedRecords(file)));
    } catch (error) {
      say(`Obnova selhala: ${sentenceOf(error)}`);
      return;
    }
    say("✓ Obnoveno. Načítám aplikaci znovu…");
    await new Promise((resolve) => setTimeout(resolve, RELOAD_MS));
    await keepUnfinished();
    location.reload();
  }

  function workshopBackupResult({ fileName, records }: Of<"workshop-backup">): InboxResult {
    const [spools, printers, quotes, prints] = ["spools", "printers", "quotes", "prints"].map((name) =>
      countOf(records.keys(), `s:${name}:`),
    );
    const content = `Cívky: ${spools} · tiskárny: ${printers} · nabídky: ${quotes} · tisky: ${prints}`;
    return {
      title: "Záloha celé dílny",
      pill: "💾 Záloha dílny",
      body: [readItem(fileName, content, "Záloha dílny Zelvorn")],
      actions: [action("💾 Obnovit celou dílnu", () => stock.restoreWorkshopData(records, done))],
    };
  }

  const projectResult = ({ project }: Of<"project-backup">): InboxResult => ({
    title: "Záloha 3D projektu",
    pill: "💾 3D projekt",
    body: [readItem(project.name, counted(project.document.bodies.length, "solid"))],
    actions: [
      action("📁 Importovat 3D projekt", () => {
        done();
        return run(() => session.importProject(async () => project));
      }),
    ],
  });

  function gcodeResult({ fileName, print }: Of<"gcode">): InboxResult {
    const { job } = print;
    const log = () => openLogDialog({ captured: { ...print, status: "ok" } });
    return {
      title: "Soubor ze sliceru (G-code)",
      pill: "⚙️ G-code",
      body: [readItem(job || fileName, joined(gramsOf(print), hoursOf(print)) || "Soubor G-code načten", "Výtisk")],
      actions: [action("💰 Spočítat cenu", () => priceOf(print)), action("🖨️ Zapsat tisk", log)],
    };
  }

  function invoiceResult(invoice: Invoice): InboxResult {
    const { items } = invoice;
    const list = make("div", "read-list");
    const ticked = showInvoice(list, invoice, workshop);
    const hint =
      "V textu nebyly nalezeny řádky faktury s filamenty. Zkus přepnout na Štítek cívky nebo Výsledek tisku.";
    return {
      title: "Faktura filamentů",
      pill: `📄 ${counted(items.length, "filament")}`,
      body: [list.hasChildNodes() ? list : make("p", "muted", hint)],
      actions: items.length ? [action("＋ Naskladnit vybrané cívky", () => addSpools(ticked()))] : [],
    };
  }

  function labelResult(label: InvoiceItem | undefined): InboxResult {
    const hint = "Nepodařilo se přečíst materiál ani značku ze štítku. Zkus ostřejší fotku nebo přepni typ nahoře.";
    return {
      title: "Štítek cívky filamentu",
      pill: "🏷️ Štítek cívky",
      body: [label ? spoolItem(label, label.printTemp, `${label.net} g`) : make("p", "muted", hint)],
      actions: label
        ? [
            action("＋ Přidat do Skladu", () => addSpools([label])),
            action("Upravit údaje", () => stock.openAddSpoolPrefilled(label)),
          ]
        : [],
    };
  }

  const printResult = (print: PrintSummary): InboxResult => ({
    title: "Výsledek tisku",
    pill: "🖨️ Tisk",
    body: [
      readItem(
        print.job,
        joined(print.brand, statusLabels[print.status], hoursOf(print), gramsOf(print)),
        "Rozpoznaný tisk",
      ),
    ],
    actions: [action("🖨️ Zapsat do Deníku (předvyplněno)", () => openLogDialog({ captured: print }))],
  });

  const addSpools = (spools: readonly ReadSpool[]) =>
    run(async () => {
      if (!spools.length) {
        setNotice("Vyber alespoň jednu cívku.");
        return;
      }
      const amount = await saveSpoolsBatch(workshop, spools);
      setNotice(`✓ Naskladněno ${amount} do Skladu.`);
      done();
      say(`Hotovo — uloženo ${amount} do Skladu.`);
    });

  return resultOf;
}

type Of<Mode> = Extract<Incoming, { mode: Mode }>;

const RELOAD_MS = 600;

const kilobytes = ({ size }: File) => czechNumber(Math.max(1, Math.round(size / 1024)));
const gramsOf = ({ grams }: PrintSummary) => grams > 0 && `${czechNumber(grams)} g`;
const hoursOf = ({ hours }: PrintSummary) => hours > 0 && `${czechNumber(hours)} h`;

function czechTime(time: string): string {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleString("cs-CZ");
}

/** While it acts it cannot be pressed again. */
function action(text: string, act: () => unknown): HTMLButtonElement {
  const button = make("button", "", text);
  button.onclick = async () => {
    button.disabled = true;
    try {
      await act();
    } finally {
      button.disabled = false;
    }
  };
  return button;
}
