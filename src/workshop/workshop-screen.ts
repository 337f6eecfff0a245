/** The workshop around the printer: the stock screen, and the user's card and printers in the settings. */
import "./workshop.css";
import { EXTRAS, PROFILE } from "../core/model/record-joins.ts";
import type { RestoreRecords } from "../core/model/shared-records.ts";
import type { ListedProject } from "../core/model/types.ts";
import { onPressAll } from "../core/platform/elements.ts";
import { on } from "../core/platform/page-events.ts";
import { defineTabs, markTabs } from "../core/platform/tabs.ts";
import type { PrinterCatalogEntry, ReadSlicerFile } from "../printing/printing-interface.ts";
import { setupWorkshopBackup } from "./backup/backup.ts";
import { setupCapturedPrints } from "./captured/captured-list.ts";
import { setupCurrencyWording } from "./currency-wording.ts";
import { renderDashboard } from "./dashboard.ts";
import { followExtras, setupExtrasStock } from "./extras/extras.ts";
import { loadFinishedProjects } from "./finished-projects.ts";
import { setupLogo } from "./logo.ts";
import { setNotice } from "./notices.ts";
import { setupNotificationSettings } from "./notifications/notification-settings.ts";
import { checkPeriodicReminders } from "./notifications/reminders.ts";
import { setupLogDialog } from "./print-log/log-dialog.ts";
import { setupPrinters } from "./printers/printers.ts";
import { adoptSupplier } from "./profile.ts";
import { setupProfileForm } from "./profile-form.ts";
import { setupQuoteLists } from "./quote-lists.ts";
import { changesOf } from "./record-lists.ts";
import { setupShoppingList } from "./shopping/shopping-list.ts";
import { setupAddSpool } from "./spools/add-spool.ts";
import { setupSpoolDetail } from "./spools/spool-detail.ts";
import { setupSpoolFilterBar } from "./spools/spool-filter-bar.ts";
import { createSpoolViews } from "./spools/spool-views.ts";
import { createWorkshop, type Workshop } from "./workshop.ts";

/** What can be bought. */
export interface PrinterModels {
  readonly printerCatalog: readonly PrinterCatalogEntry[];
  readonly printerBrands: readonly string[];
}

export interface PrintStockHost extends PrinterModels {
  listProjects(): Promise<readonly ListedProject[]>;
  readSlicerFile: ReadSlicerFile;
  restoreRecords: RestoreRecords;
}

export type PrintStock = ReturnType<typeof setupPrintStock>;

export function setupPrintStock({ printerCatalog, printerBrands, listProjects, ...host }: PrintStockHost) {
  adoptSupplier();
  const workshop = createWorkshop();
  const openLogDialog = setupLogDialog(workshop, listProjects, host.readSlicerFile);
  const openDetail = setupSpoolDetail({ workshop, openLog: (spoolId) => void openLogDialog({ spoolId }) });
  const addSpool = setupAddSpool(workshop);
  setupCurrencyWording(workshop);
  const followProfile = setupProfileForm(workshop);
  const pickLogo = setupLogo(workshop);
  const views = createSpoolViews({ workshop, openDetail, openPrice: () => openTab("quotes") });
  setupSpoolFilterBar(workshop);
  setupPrinters({ workshop, printerCatalog, printerBrands });
  const renderExtrasStock = setupExtrasStock();
  const followNotifPrefs = setupNotificationSettings();
  setupCapturedPrints(workshop, openLogDialog);
  setupShoppingList(workshop);
  const restoreWorkshopData = setupWorkshopBackup(workshop, host.restoreRecords);
  const addQuoteActions = setupQuoteLists(workshop);
  workshop.onRender(() => renderDashboard({ workshop, views, openDetail, showTab }), "stock-screen");

  defineTabs("stock", openTab);
  onPressAll("[data-print-tab]", ({ dataset }) => openTab(dataset.printTab ?? ""));
  onPressAll("[data-jump-tab]", ({ dataset }) => openTab(dataset.jumpTab ?? ""));
  onPressAll("[data-add-spool]", addSpool.open);
  onPressAll("[data-log-print]", () => void openLogDialog());
  on("trelmo-sync-applied", ({ keys }) => {
    if (keys.includes(EXTRAS)) followExtras();
    void followSync(workshop, showProfileAnew, keys);
  });

  function showProfileAnew() {
    workshop.reloadProfile();
    followProfile();
  }

  /**
   * Each time when the stock or the settings are shown: what has changed while they were hidden is drawn at once, and then
   * everything is read anew. Never fails.
   */
  async function open() {
    setNotice("");
    followProfile();
    followNotifPrefs();
    workshop.render();
    try {
      await workshop.refresh();
      checkPeriodicReminders(workshop);
    } catch {
      setNotice("Místní sklad se nepodařilo otevřít.");
    }
  }

  function openTab(tab: string) {
    setNotice("");
    showTab(tab);
  }

  function showTab(name: string) {
    markTabs(document.querySelectorAll<HTMLElement>("[data-print-tab]"), ({ dataset }) => dataset.printTab === name);
    for (const panel of document.querySelectorAll<HTMLElement>("[data-print-panel]")) {
      panel.hidden = panel.dataset.printPanel !== name;
    }
    workshop.render();
  }

  return {
    open,
    openTab,
    /** The records with the one way to change them, the profile, and what is selected. */
    workshop,
    /** Says something in one place, and as a toast. */
    setNotice,
    openLogDialog,
    openAddSpool: addSpool.open,
    openAddSpoolPrefilled: addSpool.openPrefilled,
    restoreWorkshopData,
    /** Projects with a model, the last changed first. */
    loadFinishedProjects: () => loadFinishedProjects(listProjects),
    /** Shows the extra items again after their stock was changed elsewhere. */
    renderExtrasStock,
    /** Asks for a picture; that place is told how it went. */
    pickLogo,
    /** Puts what can be done with a quote onto every quote's card. */
    addQuoteActions,
  };
}

/** Another device has changed records. What is selected here stays selected. */
async function followSync(workshop: Workshop, showProfileAnew: () => void, keys: readonly string[]) {
  if (keys.includes(PROFILE)) showProfileAnew();
  const changes = changesOf(keys);
  // What cannot be read now is read when the stock is shown.
  if (changes.size) await workshop.refresh(changes).catch(() => {});
}
