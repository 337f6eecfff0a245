/** Saves the whole workshop into a file, and puts such a file in its place. */
import { isRecord } from "../../core/model/checks.ts";
import { withNumber } from "../../core/model/document-number.ts";
import { dayOf } from "../../core/model/phrases.ts";
import { QUOTE_DESIGN } from "../../core/model/record-joins.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { QuoteRecord, WorkshopRecords } from "../../core/model/workshop-records.ts";
import { filePicker } from "../../core/platform/controls.ts";
import { confirmDialog } from "../../core/platform/dialogs.ts";
import { onPress } from "../../core/platform/elements.ts";
import { download } from "../../core/platform/files.ts";
import { raise } from "../../core/platform/page-events.ts";
import { loadCustomers, saveCustomers } from "../../core/store/customers.ts";
import { loadExtras, saveExtras } from "../../core/store/extras.ts";
import { addNumbers, type GivenNumbers, givenNumbers } from "../../core/store/given-numbers.ts";
import type { StoreView } from "../../core/store/workshop-changes.ts";
import { STOCK_STORES, type StockStore } from "../../core/store/workshop-db.ts";
import { loadWorkshopSetting, saveWorkshopSetting } from "../../core/store/workshop-settings.ts";
import { setNotice } from "../notices.ts";
import { DEFAULT_PROFILE, saveProfileStorage } from "../profile.ts";
import type { Workshop } from "../workshop.ts";
import { backupText, readWorkshopBackup, type WorkshopBackup } from "./workshop-backup.ts";

/** Asks whether to restore a parsed backup file, and does it. `restored` is called once that is done. */
type RestoreWorkshopData = (file: unknown, restored?: () => void) => void;

export function setupWorkshopBackup(workshop: Workshop, renderExtrasStock: () => void): RestoreWorkshopData {
  onPress("workshop-export", saveBackup);
  filePicker("workshop-restore", "workshop-restore-file", (file) => void restoreFile(file));

  async function saveBackup() {
    try {
      await workshop.refresh();
      const { profile, spools, printers, quotes, prints } = workshop;
      const lists = { spools, printers, quotes, prints, customers: loadCustomers(), extras: loadExtras() };
      const text = backupText({ profile, quoteDesign: storedDesign(), ...lists, numbers: numbersOf(quotes) });
      const isSaved = download(text, `Zelvorn-dilna-zaloha-${dayOf(new Date())}.json`, "application/json");
      setNotice(isSaved ? "Záloha celé dílny stažena." : "");
    } catch {
      setNotice("Zálohu dílny se nepodařilo vytvořit.");
    }
  }

  async function restoreFile(file: File) {
    try {
      const content: unknown = JSON.parse(await file.text());
      const backup = readWorkshopBackup(content);
      // The inbox also takes files of older versions, which had no printers.
      if (!isRecord(content) || !content.printers) throw new Refusal("Soubor není platná záloha dílny Zelvorn.");
      ask(backup);
    } catch (error) {
      setNotice(sentenceOf(error, "Zálohu se nepodařilo načíst."));
    }
  }

  function ask(backup: WorkshopBackup, restored?: () => void) {
    const [spools, printers] = [backup.spools.length, backup.printers.length];
    const text = `Přepíše aktuální sklad, tiskárny, nabídky a deník daty ze zálohy (${spools} cívek, ${printers} tiskáren).`;
    const restore = async () => {
      // Those of the orders that are replaced now are taken all the same.
      for (const numbers of [numbersOf(workshop.quotes), backup.numbers]) if (numbers) addNumbers(numbers);
      await replaceRecords(backup);
      replaceSettings(backup);
      renderExtrasStock();
      restored?.();
      setNotice(`Obnoveno ze zálohy (${spools} cívek, ${printers} tiskáren).`);
    };
    confirmDialog("Obnovit zálohu dílny?", text, restore, "Obnovit zálohu");
  }

  /** All stores change together: half a backup would be worse than none. */
  const replaceRecords = (backup: WorkshopBackup) =>
    workshop.change(STOCK_STORES, (stores) =>
      Promise.all(STOCK_STORES.map((name) => refill<StockStore>(stores[name], backup[name]))),
    );

  return (file, restored) => ask({ ...readWorkshopBackup(file), quoteDesign: undefined }, restored);
}

async function refill<Name extends StockStore>(store: StoreView<Name>, rows: readonly WorkshopRecords[Name][]) {
  await store.clear();
  await Promise.all(rows.map((row) => store.put(row)));
}

/** All that is known of the numbers given out; the orders know those of their own documents. */
function numbersOf(quotes: readonly QuoteRecord[]): GivenNumbers {
  const { counters, papers } = givenNumbers();
  const made = quotes.flatMap(({ documents = [] }) => documents.map(({ number }) => number));
  return { counters: made.reduce(withNumber, counters), papers };
}

function replaceSettings({ profile, quoteDesign, customers, extras }: WorkshopBackup): void {
  const isKept =
    (!profile || saveProfileStorage({ ...DEFAULT_PROFILE, ...profile })) &&
    (!quoteDesign || saveWorkshopSetting(QUOTE_DESIGN, quoteDesign)) &&
    (!customers || saveCustomers(customers)) &&
    (!extras || saveExtras(extras));
  if (!isKept) throw new Refusal("Sklad je obnovený, ale zařízení odmítlo uložit nastavení dílny. Uvolni místo.");
  raise("trelmo-workshop-restored");
}

function storedDesign() {
  const design = loadWorkshopSetting(QUOTE_DESIGN);
  return isRecord(design) ? design : {};
}
