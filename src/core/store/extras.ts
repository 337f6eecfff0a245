/** Bought pieces that go into finished products: magnets, screws, inserts. The stock and the quotes share the list. */
import { EXTRAS } from "../model/record-joins.ts";
import type { ExtraItem } from "../model/workshop-records.ts";
import { isNamed, readNamedList } from "./named-list.ts";
import { saveWorkshopSetting } from "./workshop-settings.ts";

const MOST_ITEMS = 500;

/** The newest first. */
export const loadExtras = (): ExtraItem[] => readNamedList(EXTRAS);

/** False when the device refuses to keep the list. */
export const saveExtras = (items: readonly ExtraItem[]): boolean =>
  saveWorkshopSetting(EXTRAS, items.slice(0, MOST_ITEMS));

/** Stores an item of which only some fields were edited since it was `shown`. Returns it as it is stored now; one that was deleted stays so. */
export function saveExtra(edited: ExtraItem, shown: ExtraItem): { item: ExtraItem; isKept: boolean } {
  if (!loadExtras().some(({ id }) => id === edited.id)) return { item: edited, isKept: true };
  const isKept = saveWorkshopSetting(EXTRAS, [edited], [shown]);
  return { item: loadExtras().find(({ id }) => id === edited.id) ?? edited, isKept };
}

/** The list with an item in front. One of the same name gives way, but quotes go on finding it by its id. */
export function withExtra(items: readonly ExtraItem[], added: Omit<ExtraItem, "id">): ExtraItem[] {
  const isSame = isNamed(added.name);
  // What was taken of it is counted, here and on the other devices.
  const { id = crypto.randomUUID(), uses } = items.find(isSame) ?? {};
  return [{ id, ...added, ...(uses && { uses }) }, ...items.filter((item) => !isSame(item))];
}

/** The list with this price at the item of that name, which is new where nobody has counted it yet. */
export function withPrice(items: readonly ExtraItem[], name: string, priceCents: number): ExtraItem[] {
  const known = items.find(isNamed(name));
  if (!known) return withExtra(items, { name, priceCents, stock: null });
  return items.map((item) => (item === known ? { ...item, priceCents } : item));
}
