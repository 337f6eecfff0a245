/** What a person does on one device of a trial account, in random order. Each entry is another value, so that it can be found again. */
import { sampleBody } from "../src/core/model/body-samples.ts";
import { withStatus } from "../src/core/model/orders.ts";
import { PROFILE, QUOTE_DESIGN } from "../src/core/model/record-joins.ts";
import { withoutPieces, withUse } from "../src/core/model/stock-rules.ts";
import type { Bodies } from "../src/core/model/types.ts";
import type {
  ExtraItem,
  PrinterRecord,
  QuoteRecord,
  QuoteStatus,
  SpoolRecord,
} from "../src/core/model/workshop-records.ts";
import { loadCustomers, saveCustomer } from "../src/core/store/customers.ts";
import { loadExtras, saveExtras, withExtra } from "../src/core/store/extras.ts";
import { listAll } from "../src/core/store/projects.ts";
import { openProjectsDb } from "../src/core/store/projects-db.ts";
import { createRepository } from "../src/core/store/stored-projects.ts";
import { changeStores, type StoreView } from "../src/core/store/workshop-changes.ts";
import { openStock } from "../src/core/store/workshop-db.ts";
import { loadWorkshopSetting, saveWorkshopSetting } from "../src/core/store/workshop-settings.ts";
import type { Random } from "./sync-walk.ts";

/** Nobody deletes these, so that it can be counted what must be left of them. */
export const COUNTED_SPOOL = 7;
/**
 * The ledger finds this extra by its name, so the name has to stay the same throughout a walk.
 */
export const COUNTED_EXTRA = "Magnet";

/** What the first device has before the others come. */
export async function furnish(): Promise<void> {
  const db = await openStock();
  const spool = { label: "PLA", material: "PLA", net: 1000, left: 1000, priceCents: 1, qty: 1000, note: "" };
  // `put` with a fixed id, because the `stock` edits and the ledger look this spool up by that
  // number.
  await changeStores(db, ["spools"], ({ spools }) => spools.put({ ...spool, id: COUNTED_SPOOL }));
  db.close();
  // An edit asks for at most nine pieces at a time, so it would take more than a hundred thousand
  // of them to use this up.
  saveExtras(withExtra([], { name: COUNTED_EXTRA, priceCents: 1, stock: 1_000_000 }));
  saveWorkshopSetting(PROFILE, { currency: "CZK", labor: 1, note: "" });
  saveWorkshopSetting(QUOTE_DESIGN, { iban: "", footerNote: "" });
}

/** `value` is a new number for every edit. Returns what was done. */
export function editSomething(random: Random, value: number): Promise<string> {
  // All keys are equally likely, so projects, which are listed twice, come up in 2 of 11 draws.
  // The order of the keys counts: moving or adding one changes what a given seed does.
  const kind = random.of(Object.keys(EDITS) as (keyof typeof EDITS)[]);
  // An edit that resolves to no text is reported under its key, such as "customer".
  return EDITS[kind](random, value).then((what) => String(what ?? kind));
}

type Edit = (random: Random, value: number) => Promise<unknown>;

/**
 * `satisfies` checks the entries against `Edit` but keeps the literal keys, on which the cast in
 * `editSomething` rests.
 */
const EDITS = {
  projects: editProject,
  "more projects": editProject,
  spool: (random, value) =>
    inStore<SpoolRecord>("spools", async (spools) => {
      const all = await spools.getAll();
      const spool = random.of(all);
      const label = String(value);
      // The list is filled up to three spools before one is changed or deleted here, so a deletion
      // leaves at least two.
      if (!spool || all.length < 3) {
        await spools.add({ label, material: "PETG", net: 1000, left: 1000, priceCents: value, qty: 1 });
        return "adds a spool";
      }
      const at = new Date().toISOString();
      // Of eight equally likely numbers, 0 deletes, 1 and 2 write the note, 3 the label, 4 the
      // price, 5 logs a drying, and 6 and 7 set a calibration value. The counted spool is spared
      // on 0 and gets a note instead.
      const change = random.below(8);
      if (change === 0 && spool.id !== COUNTED_SPOOL) {
        await spools.delete(spool.id);
        return "deletes a spool";
      }
      if (change < 3) await spools.put({ ...spool, note: label });
      else if (change < 4) await spools.put({ ...spool, label });
      else if (change < 5) await spools.put({ ...spool, priceCents: value });
      else if (change < 6) await spools.put({ ...spool, driedAt: at, dryLog: [{ at }, ...(spool.dryLog ?? [])] });
      else
        await spools.put({
          ...spool,
          calibration: { ...NOT_CALIBRATED, ...spool.calibration, [random.of(["nozzle", "bed"])]: value },
        });
      return `edits spool ${spool.id} ${change}`;
    }),
  stock: (random, value) =>
    inStore<SpoolRecord>("spools", async (spools) => {
      const spool = await spools.get(COUNTED_SPOOL);
      if (!spool) throw new Error("The counted spool is gone.");
      const at = new Date().toISOString();
      const change = random.below(3);
      // Adds to the count instead of setting it: purchases made on two devices apart must both
      // show in the total that the ledger compares at the end.
      if (change === 0) await spools.put({ ...spool, qty: (spool.qty ?? 0) + value });
      // The ledger titles a list entry by its `by` first, so the unique value there tells one use
      // from another.
      if (change === 1) await spools.put(withUse(spool, { by: value, at, pieces: 1 }));
      // Between 1 and 2000 g, so that one print can need more than the 1000 g of a full spool.
      if (change === 2) await spools.put(withUse(spool, { by: value, at, grams: 1 + random.below(2000) }));
      return ["buys spools", "adds a piece", "prints"][change];
    }),
  printer: (random, value) =>
    inStore<PrinterRecord>("printers", async (printers) => {
      const printer = random.of(await printers.getAll());
      // Without a printer one is added. Otherwise a fifth of the draws delete, and the rest change
      // exactly one of three fields, so two devices may edit different fields of the same printer.
      if (!printer) await printers.add({ name: String(value), watts: 1, wearPerHour: value } as PrinterRecord);
      else if (random.chance(0.2)) await printers.delete(printer.id);
      else
        await printers.put({
          ...printer,
          ...random.of([{ name: String(value) }, { watts: value }, { wearPerHour: value }]),
        });
    }),
  order: (random, value) =>
    inStore<QuoteRecord>("quotes", async (quotes) => {
      const quote = random.of(await quotes.getAll());
      const now = Date.now();
      // Each chance applies to what the earlier ones have left. With a quote at hand, 20 of 100
      // draws add another, 20 delete, 30 set the status and 30 go to its documents.
      if (!quote || random.chance(0.2)) {
        const job = { job: String(value), qty: 1, hours: 1 };
        const createdAt = new Date(now).toISOString();
        await quotes.add({
          createdAt,
          status: "draft",
          job,
          cost: { used: 1, total: value },
        } as unknown as QuoteRecord);
      } else if (random.chance(0.25)) await quotes.delete(quote.id);
      else if (random.chance(0.5))
        await quotes.put(withStatus(quote, random.of(["sent", "paid"] as QuoteStatus[]), now));
      else if (random.chance(0.5) || !quote.documents?.length) {
        // The number carries the value, so 10001 gives FA-10001, an entry of its own. A correction
        // below keeps the number and changes only the deposit.
        await quotes.put({ ...quote, documents: [...(quote.documents ?? []), { number: `FA-${value}`, deposit: 1 }] });
      } else {
        const corrected = random.of(quote.documents);
        const documents = quote.documents.map((each) => (each === corrected ? { ...each, deposit: value } : each));
        await quotes.put({ ...quote, documents });
      }
    }),
  extras: async (random, value) => {
    const items = loadExtras();
    // Relies on the counted extra being in the list, which the deleting branch spares. An empty
    // list would give undefined here, and reading `item.name` would throw.
    const item = random.of(items) as ExtraItem;
    const others = items.filter((each) => each !== item);
    const replace = (changed: object) =>
      saveExtras(items.map((each) => (each === item ? { ...each, ...changed } : each)));
    if (random.chance(0.2)) saveExtras(withExtra(items, { name: `Šroub ${value}`, priceCents: value, stock: value }));
    else if (item.name !== COUNTED_EXTRA && random.chance(0.3)) saveExtras(others);
    else if (random.chance(0.4)) replace({ priceCents: value });
    else if (random.chance(0.5)) replace(withoutPieces(item, value, new Date().toISOString(), 1 + random.below(9)));
    else replace({ stock: (item.stock ?? 0) + value });
  },
  customer: async (random, value) => {
    // In three of ten draws, or while there are no customers, this is undefined, and `nobody` is
    // saved as a new customer with one contact field already filled in.
    const known = random.chance(0.3) ? undefined : random.of(loadCustomers());
    const nobody = { name: `Zákazník ${value}`, email: "", phone: "", address: "", ico: "" };
    saveCustomer({ ...(known ?? nobody), [random.of(["email", "phone", "address"])]: String(value) });
  },
  card: async (random, value) =>
    changeSetting(PROFILE, random.of([{ labor: value }, { kwh: value }, { note: String(value) }])),
  look: async (random, value) => changeSetting(QUOTE_DESIGN, { [random.of(["iban", "footerNote"])]: String(value) }),
  currency: async (random) => {
    // Four times in five nothing changes, and `walk` then finds no record with another hash to
    // log.
    if (!random.chance(0.2)) return;
    const { currency } = loadWorkshopSetting(PROFILE) as { currency: string };
    // The numbers of the prices stay as they are; the ledger takes the switch as confirming them
    // in the new currency.
    changeSetting(PROFILE, { currency: currency === "EUR" ? "CZK" : "EUR" });
  },
} satisfies Record<string, Edit>;

/**
 * The base for a spool without a calibration: setting its nozzle to 10005 leaves the other four
 * members null.
 */
const NOT_CALIBRATED = { nozzle: null, bed: null, flow: null, pa: null, retract: null };

/**
 * A setting is saved whole, so the members that `change` does not name are carried over from the
 * stored one. Nothing is awaited between load and save, so no other edit comes in between.
 */
function changeSetting(key: string, change: object) {
  saveWorkshopSetting(key, { ...(loadWorkshopSetting(key) as object), ...change });
}

/**
 * `Row` has to fit `name`; the cast below hides a mismatch from the type checker.
 */
async function inStore<Row>(name: "spools" | "printers" | "quotes", change: (store: Store<Row>) => Promise<unknown>) {
  const db = await openStock();
  try {
    // Without this `await`, `finally` would close the database while the change is still running.
    return await changeStores(db, [name], (stores) => change(stores[name] as unknown as Store<Row>));
  } finally {
    db.close();
  }
}

type Store<Row> = {
  get(id: number): Promise<Row | undefined>;
  getAll(): Promise<Row[]>;
  put(row: Row): Promise<number>;
  add(row: Omit<Row, "id" | "_mod">): Promise<number>;
} & Pick<StoreView<"spools">, "delete">;

const modelOf = (bodies: Bodies) => ({ bodies, photoDraft: null });

async function editProject(random: Random, value: number): Promise<string> {
  const db = await openProjectsDb();
  const store = createRepository(db);
  try {
    const name = String(value);
    const projects = await listAll(store);
    // Of 20 numbers, 0 to 2 create a project, 3 to 5 add a part, 6 to 8 rename one, 9 drops one,
    // 10 and 11 rename the project, 12 and 13 remove it, 14 goes back to a saved version, and 15
    // to 19 concern the library. Without projects, one is created whatever the number.
    const kind = random.below(20);
    if (!projects.length || kind < 3) {
      await store.create({ name: "Držák", document: modelOf([sampleBody({ name })]) });
      return "creates";
    }
    const { id, revision } = random.of(projects);
    const { bodies = [] } = (await store.get(id))?.document ?? {};
    const part = random.of(bodies);
    // In a project without parts `part` is undefined; 6 to 8 then fall through to the branch that
    // saves `others`, which is empty as well.
    const others = bodies.filter((body) => body !== part);
    if (kind < 6) await store.save(id, revision, { document: modelOf([...bodies, sampleBody({ id: name, name })]) });
    else if (kind < 9 && part) {
      await store.save(id, revision, { document: modelOf([...others, { ...part, name }]) });
    } else if (kind < 10) await store.save(id, revision, { document: modelOf(others) });
    else if (kind < 12) await store.save(id, revision, { name });
    else if (kind < 14) await store.remove(id);
    else if (kind < 15) {
      const [version] = await store.savedVersions(id);
      // A project without saved versions gives undefined here, and nothing is saved.
      const document = version && (await store.savedVersion(id, version));
      if (document) await store.save(id, revision, { document });
    } else if (kind < 17) await store.saveToLibrary(id);
    else {
      // With an empty library there is no item, and neither branch below does anything.
      const item = random.of(await store.listLibrary());
      if (item && kind < 19) await store.editLibraryItem(item.id, name, [...item.tags, name]);
      else if (item) await store.removeFromLibrary(item.id);
    }
    return kind < 10 ? "edits" : kind < 12 ? "renames" : kind < 14 ? "removes" : "changes the library";
  } finally {
    db.close();
  }
}
