/** Puts the spools of a supplier's invoice into the stock, after the person has looked at what was read. */
import { sentenceOf } from "../../core/model/refusal.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog } from "../../core/platform/elements.ts";
import { toast } from "../../core/platform/toast.ts";
import type { ReadSpool } from "../spools/new-spool.ts";
import { saveSpoolsBatch } from "../spools/spool-batch.ts";
import type { PrintStock } from "../workshop-screen.ts";
import { showInvoice } from "./read-items.ts";
import { LONGEST_SHOWN_TEXT } from "./reading/document-text.ts";
import { type Invoice, readInvoice } from "./recognition/invoice-parser.ts";
import { readStoppably } from "./stoppable-reading.ts";

const NOTHING: Invoice = { items: [], leftOut: [], returned: [] };
const READING_BUTTONS = ["invoice-pick", "invoice-shoot", "invoice-parse"];

export function createInvoiceDialog({ workshop, setNotice }: Pick<PrintStock, "workshop" | "setNotice">) {
  const box = dialog("invoice-dialog");
  const text = byId("invoice-text", HTMLTextAreaElement);
  const commit = button("invoice-commit");
  const foot = commit.parentElement as HTMLElement;
  let ticked: () => ReadSpool[] = () => [];

  button("invoice-parse").onclick = parse;
  commit.onclick = () => void store();

  function open() {
    text.value = "";
    say("");
    show(NOTHING);
    openDialog(box);
  }

  async function readFile(file: File) {
    // A photo may come from before the app was closed, and its dialog with it.
    if (!box.open) open();
    setReading(true);
    show(NOTHING);
    say("Načítám fakturu…");
    try {
      const read = await readStoppably(file, say);
      text.value = read.slice(0, LONGEST_SHOWN_TEXT);
      if (text.value.length < read.length) toast("Text je moc dlouhý, přečte se jen jeho začátek. Zbytek vlož zvlášť.");
      if (text.value.trim()) parse();
      else {
        say("Ze souboru se nepodařilo přečíst žádný text. Zkus ostřejší fotku nebo zkopíruj text faktury ručně.");
      }
    } catch (error) {
      say(sentenceOf(error, "Soubor se nepodařilo přečíst. Zkus jiný soubor nebo vlož text ručně."));
    } finally {
      setReading(false);
    }
  }

  function parse() {
    const invoice = readInvoice(text.value, workshop.currencyCode);
    const { items } = invoice;
    show(invoice);
    say(
      items.length
        ? `Rozpoznané filamenty: ${items.length}. Zkontroluj výběr a klikni na Naskladnit.`
        : "Nepodařilo se rozpoznat žádný filament. Zkontroluj text níže (můžeš ho upravit) a klikni na Rozpoznat filamenty.",
    );
  }

  async function store() {
    const items = ticked();
    if (!items.length) {
      say("Vyber alespoň jednu cívku k naskladnění.");
      return;
    }
    commit.disabled = true;
    try {
      const amount = await saveSpoolsBatch(workshop, items);
      box.close();
      setNotice(`✓ Z faktury naskladněno ${amount}.`);
    } catch (error) {
      say(sentenceOf(error, "Naskladnění z faktury se nepodařilo uložit."));
    } finally {
      commit.disabled = false;
    }
  }

  function show(invoice: Invoice) {
    ticked = showInvoice(byId("invoice-preview"), invoice, workshop);
    foot.hidden = invoice.items.length === 0;
  }

  function say(status: string) {
    byId("invoice-status").textContent = status;
  }

  return { open, readFile };
}

function setReading(isReading: boolean) {
  for (const id of READING_BUTTONS) button(id).disabled = isReading;
}
