/** Saves the whole workshop into a file, and joins such a file with it. */

import { backupHead, WORKSHOP_BACKUP } from "../../core/model/backup-head.ts";
import { isRecord } from "../../core/model/checks.ts";
import { dayOf } from "../../core/model/phrases.ts";
import { currencyOn, PROFILE, QUOTE_DESIGN } from "../../core/model/record-joins.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import type { Records, RestoreRecords } from "../../core/model/shared-records.ts";
import { filePicker } from "../../core/platform/controls.ts";
import { confirmDialog } from "../../core/platform/dialogs.ts";
import { onPress } from "../../core/platform/elements.ts";
import { download } from "../../core/platform/files.ts";
import { raise } from "../../core/platform/page-events.ts";
import { loadCustomers } from "../../core/store/customers.ts";
import { loadExtras } from "../../core/store/extras.ts";
import { givenNumbers } from "../../core/store/given-numbers.ts";
import { loadWorkshopSetting } from "../../core/store/workshop-settings.ts";
import { setNotice } from "../notices.ts";
import type { Workshop } from "../workshop.ts";
import { countOf } from "./sound-records.ts";
import { backupText, readWorkshopBackup } from "./workshop-backup.ts";

export const OTHER_CURRENCY = "Měna dílny bude podle zálohy: ceny, které v záloze nejsou, pak zadej znovu.";

/** Asks whether to restore a workshop's backup, and does it. `restored` is called once that is done. */
type RestoreWorkshopData = (records: Records, restored?: () => void) => void;

export function setupWorkshopBackup(workshop: Workshop, restoreRecords: RestoreRecords): RestoreWorkshopData {
  onPress("workshop-export", saveBackup);
  filePicker("workshop-restore", "workshop-restore-file", restoreFile);

  async function saveBackup() {
    try {
      await workshop.refresh();
      const { profile, spools, printers, quotes, prints } = workshop;
      const design = loadWorkshopSetting(QUOTE_DESIGN);
      const lists = { spools, printers, quotes, prints, customers: loadCustomers(), extras: loadExtras() };
      const quoteDesign = isRecord(design) ? design : {};
      const text = backupText({ profile, quoteDesign, ...lists, numbers: givenNumbers() });
      const isSaved = download(text, `Zelvorn-dilna-zaloha-${dayOf(new Date())}.json`, "application/json");
      setNotice(isSaved ? "Záloha celé dílny stažena." : "");
    } catch {
      setNotice("Zálohu dílny se nepodařilo vytvořit.");
    }
  }

  async function restoreFile(file: File) {
    // The inbox knows every kind of backup.
    if ((await backupHead(file)).format !== WORKSHOP_BACKUP) return raise("trelmo:inbox-file", { file });
    try {
      ask(readWorkshopBackup(JSON.parse(await file.text())));
    } catch (error) {
      setNotice(sentenceOf(error, "Zálohu se nepodařilo načíst."));
    }
  }

  function ask(records: Records, restored?: () => void) {
    const [spools, printers] = ["s:spools:", "s:printers:"].map((start) => countOf(records.keys(), start));
    const text = `Spojí sklad, tiskárny, nabídky, deník a nastavení dílny se zálohou (cívky: ${spools}, tiskárny: ${printers}). Kde se liší, platí záloha. Co v ní není, zůstane.`;
    const card = records.get(PROFILE);
    const isForeign = card && currencyOn(card) !== workshop.currencyCode;
    const restore = async () => {
      await restoreRecords(records);
      restored?.();
      setNotice(`Obnoveno ze zálohy (cívky: ${spools}, tiskárny: ${printers}).`);
    };
    confirmDialog("Obnovit zálohu dílny?", isForeign ? `${text} ${OTHER_CURRENCY}` : text, restore, "Obnovit zálohu");
  }

  return ask;
}
