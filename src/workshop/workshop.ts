/** What all parts of the workshop share: its records as last read, the profile, and what is selected and filtered. */

import { type Currency, currency } from "../core/model/money.ts";
import { currencyOf } from "../core/model/orders.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { RecordKey } from "../core/model/shared-records.ts";
import type { WorkshopProfile } from "../core/model/workshop-profile.ts";
import type { PrinterRecord, QuoteRecord, SpoolRecord, WorkshopRecords } from "../core/model/workshop-records.ts";
import { saveActivePrinter } from "../core/platform/active-printer.ts";
import { byId } from "../core/platform/elements.ts";
import { readFields, writeSetting } from "../core/platform/key-value.ts";
import { raise } from "../core/platform/page-events.ts";
import { lasting } from "../core/store/local-db.ts";
import { withOtherWindow } from "../core/store/other-window.ts";
import { regaining } from "../core/store/projects-db.ts";
import { changeStores, type StoreView } from "../core/store/workshop-changes.ts";
import { openStock, type StockStore } from "../core/store/workshop-db.ts";
import { activeCurrency, loadProfile, saveProfileStorage, withPatch } from "./profile.ts";
import { isOpen } from "./record-cards.ts";
import { changesOf, EVERYTHING, NO_RECORDS, readChanged } from "./record-lists.ts";
import { NO_FILTERS, passes, type SpoolFilters, stillOffered } from "./spools/spool-filter.ts";

/** The spool and the printer that were chosen last. */
const CHOSEN = "trelmo-workshop-chosen";

export type Workshop = ReturnType<typeof createWorkshop>;

export function createWorkshop() {
  const database = lasting(openStock);
  let reading: Promise<unknown> = Promise.resolve();
  let lists = NO_RECORDS;
  let profile = loadProfile();
  let isProfileOwn = true;
  let filters = NO_FILTERS;
  let visible: readonly SpoolRecord[] = [];
  /** What a price and a print log start from is the same after the page was loaded anew, as is what was typed there. */
  let chosen = readFields(CHOSEN);
  let isLoaded = false;
  /** Not before the first reading, and not after one that has failed. */
  let isCurrent = false;
  const renderers: { show(): void; place: string }[] = [];

  /** Reads what has changed, or everything, and shows it. One reading follows the other: the last one shows the latest state. */
  function refresh(changes = EVERYTHING): Promise<void> {
    const turn = reading.then(async () => {
      const before = JSON.stringify(defaultPrinter(lists.printers));
      lists = await regaining(async () => readChanged(await database(), lists, isCurrent ? changes : EVERYTHING));
      isLoaded = isCurrent = true;
      const printer = defaultPrinter(lists.printers);
      saveActivePrinter(printer);
      if (JSON.stringify(printer) !== before) raise("zelvorn:printer-came");
      showFiltered(stillOffered(filters, lists.spools));
    });
    reading = turn.catch(() => {
      isCurrent = false;
    });
    return turn;
  }

  function render(): void {
    // Before the first reading there seems to be no spool and no printer.
    if (!isLoaded) return;
    for (const { show, place } of renderers) if (isOpen(byId(place))) show();
  }

  function choose(next: { spool?: number | undefined; printer?: number | undefined }): void {
    chosen = { ...chosen, ...next };
    writeSetting(CHOSEN, JSON.stringify(chosen));
    render();
  }

  /** Changes stores in one transaction, see `changeStores`, and shows the result. */
  async function change<Name extends StockStore, Result>(
    names: readonly Name[],
    act: (stores: { [Each in Name]: StoreView<Each> }) => Promise<Result>,
  ): Promise<Result> {
    const written = new Set<RecordKey>();
    const changing = regaining(async () => changeStores(await database(), names, act, written));
    const result = await changing.catch(async (error) => {
      // What is refused was often asked of an old picture of the stock.
      await refresh().catch(() => {});
      throw error;
    });
    // It is written, whether or not the lists can be read again just now.
    await refresh(changesOf(written)).catch(() => {});
    return result;
  }

  /** Edits a record as it is stored now: the one on the screen may be older. Returns the new state. */
  const update = <Name extends "spools" | "printers" | "quotes">(
    name: Name,
    id: number,
    edit: (record: WorkshopRecords[Name]) => WorkshopRecords[Name],
  ): Promise<WorkshopRecords[Name]> =>
    change([name], async ({ [name]: store }) => {
      const stored = await store.get(id);
      if (!stored) throw new Refusal("Tento záznam už v dílně není.");
      const edited = edit(stored);
      await store.put(edited);
      return edited;
    });

  /** Stores what somebody has made of a record since it was `shown`; what was changed elsewhere meanwhile stays. */
  const save = <Name extends "spools" | "printers">(
    name: Name,
    shown: WorkshopRecords[Name],
    edited: WorkshopRecords[Name],
  ): Promise<WorkshopRecords[Name]> =>
    update(name, shown.id, (stored) => withOtherWindow(`s:${name}:${shown.id}`, { edited, shown, stored }));

  function showFiltered(wanted: SpoolFilters) {
    filters = wanted;
    visible = lists.spools.filter((spool) => passes(spool, filters));
    render();
  }

  return {
    get spools() {
      return lists.spools;
    },
    get quotes() {
      return lists.quotes;
    },
    get prints() {
      return lists.prints;
    },
    get printers() {
      return lists.printers;
    },
    refresh,
    change,
    update,
    save,
    render,
    /**
     * `show` draws its part of the page from the records, whenever they or the selection have changed. While the place with
     * this id is on a hidden screen or tab it isn't drawn: whoever opens one renders the workshop.
     */
    onRender(show: () => void, place = "app") {
      renderers.push({ show, place });
    },

    get profile() {
      return profile;
    },
    /**
     * False when the device refuses to keep the profile; it is in force all the same. `before` is what somebody has written over, as
     * far as the profile says something else by now.
     */
    saveProfile(patch: Partial<WorkshopProfile>, before?: Partial<WorkshopProfile>): boolean {
      const isKept = saveProfileStorage(withPatch(profile, patch), { ...profile, ...before });
      profile = loadProfile();
      isProfileOwn = true;
      render();
      return isKept;
    },
    /** Whether the profile was last changed here, and not on another device. */
    get isProfileOwn() {
      return isProfileOwn;
    },
    /** After another device has changed the profile. */
    reloadProfile() {
      profile = loadProfile();
      isProfileOwn = false;
      render();
    },
    get currencyCode() {
      return activeCurrency(profile);
    },
    /** Hundredths as an amount in the workshop's currency. */
    currency: (hundredths: number): string => currency(hundredths, activeCurrency(profile)),
    /** The currency that a quote keeps, whatever the workshop's is by now. */
    currencyOf: (quote: Pick<QuoteRecord, "currency">): Currency =>
      currencyOf(quote, profile.firstCurrency ?? activeCurrency(profile)),

    get filters() {
      return filters;
    },
    filter: (changed: Partial<SpoolFilters>) => showFiltered({ ...filters, ...changed }),
    /** The spools that pass the filters. */
    get visible() {
      return visible;
    },
    /** The spool that the calculator and the print log start from: the one chosen last, or the first one shown. */
    selected(): SpoolRecord | undefined {
      return visible.find(({ id }) => id === chosen.spool) ?? visible[0];
    },
    /** Filters that hide the chosen spool are taken off: what follows is about that one. */
    select(id: number | undefined) {
      const spool = lists.spools.find((each) => each.id === id);
      if (spool && !passes(spool, filters)) showFiltered(NO_FILTERS);
      choose({ spool: id });
    },
    /** The printer chosen last, else the default one, else the first. */
    selectedPrinter: (): PrinterRecord | undefined =>
      lists.printers.find(({ id }) => id === chosen.printer) ?? defaultPrinter(lists.printers),
    selectPrinter: (id: number | undefined) => choose({ printer: id }),
  };
}

export const defaultPrinter = (printers: readonly PrinterRecord[]): PrinterRecord | undefined =>
  printers.find(({ isDefault }) => isDefault) ?? printers[0];
