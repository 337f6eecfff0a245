/** Asks how an order ended, and takes what it used off the stock. */
import { rounded } from "../../core/model/numbers.ts";
import { filamentInDoubt, filamentLeft } from "../../core/model/orders.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { fieldsOf } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { byId, dialog, input } from "../../core/platform/elements.ts";
import { filamentInLanguage } from "../../core/platform/i18n.ts";
import { run } from "../../core/platform/work-queue.ts";
import { loadExtras, saveExtras } from "../../core/store/extras.ts";
import { STOCK_STORES } from "../../core/store/workshop-db.ts";
import type { PrintStock } from "../../workshop/workshop-interface.ts";
import { extraCuts, filamentCuts, finishedOrder, type OrderEnd, shareToLog, withoutExtras } from "./finished-order.ts";

const CHANGED = "Zakázka se mezitím změnila. Zkontroluj, co se odečte a zapíše, a potvrď to znovu.";

function loggedText(hasRest: boolean, isSlack: boolean): string {
  if (hasRest) return "Tisk této zakázky už v deníku je. Odečte a zapíše se jen zbytek.";
  return isSlack
    ? "Tisk této zakázky už v deníku je, nejspíš jen vzal méně, než se čekalo. Tisklo se ještě něco? Zaškrtni i zbytek."
    : "Tisk této zakázky už v deníku je.";
}

/** Returns the function that asks about one order. */
export function setupFinishDialog({
  workshop,
  setNotice,
  renderExtrasStock,
}: PrintStock): (quote: QuoteRecord) => void {
  const fields = fieldsOf("finish-form");
  const box = dialog("finish-dialog");
  const deduct = input("finish-deduct");
  const deductDoubtful = input("finish-deduct-doubtful");
  const log = input("finish-log");
  let order: QuoteRecord | undefined;
  /** The estimate stands in the field at first: nobody has measured that. */
  let isMeasured = false;
  /** What the dialog says to be left. */
  let shown = "";

  function open(quote: QuoteRecord) {
    order = quote;
    byId("finish-title").textContent = `✓ Hotovo: ${quote.job?.job || "zakázka"}`;
    fields.fill({ hours: rounded(quote.job?.hours || 0, 2) || null });
    isMeasured = false;
    showRest(quote);
    box.dataset.for = String(quote.id);
    openDialog(box);
  }

  const restOf = (...known: Parameters<typeof shareToLog>) =>
    JSON.stringify([filamentLeft(...known), filamentInDoubt(...known), shareToLog(...known)]);

  const named = (...known: Parameters<typeof filamentCuts>) =>
    filamentCuts(...known).map(({ spool, grams }) => `${filamentInLanguage(spool.label)} ${Math.round(grams)} g`);

  function showRest(quote: QuoteRecord) {
    shown = restOf(quote, workshop);
    const filament = named(quote, workshop);
    const doubtful = named(quote, workshop, filamentInDoubt(quote, workshop));
    const extras = extraCuts(quote, loadExtras()).map(({ item, count }) => `${item.name} ${count} ks`);
    const share = shareToLog(quote, workshop);
    const left = filamentLeft(quote, workshop);
    const isSlack = left.some((rest) => rest.isSlack);
    const hasSpool = filamentCuts(quote, { ...workshop, prints: [] }).length > 0;
    const spoolless = left
      .filter(({ spoolId }) => !workshop.spools.some(({ id }) => id === spoolId))
      .reduce((sum, { grams }) => sum + grams, 0);
    log.checked = share > 0 && !isSlack;
    deduct.checked = filament.length > 0 && !isSlack;
    byId("finish-logged").hidden = share === 1;
    byId("finish-logged").textContent = loggedText(log.checked, isSlack);
    deduct.disabled = filament.length === 0;
    byId("finish-filament").textContent = filament.length
      ? `Odečíst ze skladu: ${filament.join(", ")}`
      : left.length === 0
        ? "Filament už je ze skladu odečtený"
        : hasSpool
          ? "Odečíst ze skladu"
          : "Nabídka nemá přiřazenou cívku ze skladu";
    byId("finish-spoolless").hidden = !hasSpool || spoolless === 0;
    byId("finish-spoolless").textContent = `${Math.round(spoolless)} g filamentu nemá cívku ve skladu a neodečte se.`;
    deductDoubtful.checked = false;
    (deductDoubtful.parentElement as HTMLElement).hidden = doubtful.length === 0;
    byId("finish-doubtful").textContent = `Odečíst i to, co se tisklo a v deníku chybí: ${doubtful.join(", ")}`;
    byId("finish-extras").textContent = extras.length
      ? `Ze skladu dalších položek se odečte: ${extras.join(", ")}.`
      : "";
  }

  async function save() {
    if (!order) return;
    const { id } = order;
    const end: OrderEnd = {
      actualHours: isMeasured ? fields.number("hours") : 0,
      takesFilament: deduct.checked,
      takesDoubtful: deductDoubtful.checked,
      isLogged: log.checked,
      printerId: workshop.selectedPrinter()?.id,
      createdAt: new Date().toISOString(),
    };
    // After a failure the dialog stays open with what was typed.
    await run(async () => {
      const done = await finish(id, end).catch((error: unknown) => {
        const stored = workshop.quotes.find((quote) => quote.id === id);
        if (stored && !stored.finished && restOf(stored, workshop) !== shown) showRest(stored);
        throw new Refusal(`Dokončení zakázky se nepovedlo: ${sentenceOf(error)}`);
      });
      box.close();
      setNotice(done);
    });
  }

  /** The records change together or not at all. Returns what to say about it. */
  async function finish(id: number, end: OrderEnd): Promise<string> {
    const { quote, taken, isPart } = await workshop.change(STOCK_STORES, async (stores) => {
      const quote = await stores.quotes.get(id);
      if (!quote) throw new Refusal("Tento záznam už v dílně není.");
      // Another window may have been quicker; the stock must not pay twice.
      if (quote.finished) throw new Refusal("Zakázka už je hotová.");
      const stock = {
        spools: await stores.spools.getAll(),
        prints: await stores.prints.getAll(),
        printers: await stores.printers.getAll(),
      };
      // Somebody may have logged its print since the dialog was opened.
      if (restOf(quote, stock) !== shown) throw new Refusal(CHANGED);
      const changes = finishedOrder(quote, stock, end);
      const [left, doubtful] = [filamentLeft(quote, stock), filamentInDoubt(quote, stock)];
      const ticked = [...(end.takesFilament ? left : []), ...(end.takesDoubtful ? doubtful : [])];
      for (const spool of changes.spools) await stores.spools.put(spool);
      if (changes.printer) await stores.printers.put(changes.printer);
      // By its order's id, so that two devices that finish the same order log one print. Old ids may be taken.
      const isFree = !(await stores.prints.get(id));
      if (changes.print) await stores.prints.put(isFree ? { ...changes.print, id } : changes.print);
      await stores.quotes.put(changes.quote);
      const taken = named(quote, stock, ticked);
      return { quote: changes.quote, taken, isPart: taken.length < left.length + doubtful.length };
    });
    const items = loadExtras();
    const cuts = extraCuts(quote, items);
    const isKept = cuts.length === 0 || saveExtras(withoutExtras(items, cuts, id, end.createdAt));
    renderExtrasStock();
    const name = quote.job?.job ?? "";
    if (!isKept) return `Zakázka „${name}“ je hotová, ale sklad dalších položek zařízení odmítlo uložit.`;
    const documents = "Doklady (předávací protokol, faktura) najdeš v nabídce 📄 Doklady.";
    if (!taken.length) return `Zakázka „${name}“ je hotová. ${documents}`;
    return isPart
      ? `Zakázka „${name}“ je hotová – ze skladu odečteno: ${taken.join(", ")}. ${documents}`
      : `Zakázka „${name}“ je hotová – filament odečten ze skladu. ${documents}`;
  }

  const measured = () => {
    isMeasured = true;
  };
  fields.onChange("hours", measured, "input");
  fields.onSubmit(save);
  return open;
}
