/** Bought pieces that go into finished products: magnets, screws, inserts. The stock and the quotes share the list. */
import type { ExtraItem } from "../model/workshop-records.ts";
import { writeSetting } from "../platform/key-value.ts";
import { isNamed, readNamedList } from "./named-list.ts";
import { EXTRAS_ENTRY } from "./shared-settings.ts";

const MOST_ITEMS = 500;

/** The newest first. */
export const loadExtras = (): ExtraItem[] => readNamedList(EXTRAS_ENTRY);

/** False when the device refuses to keep the list. */
export const saveExtras = (items: readonly ExtraItem[]): boolean =>
  writeSetting(EXTRAS_ENTRY, JSON.stringify(items.slice(0, MOST_ITEMS)));

/** The list with an item in front. One of the same name gives way, but quotes go on finding it by its id. */
export function withExtra(items: readonly ExtraItem[], added: Omit<ExtraItem, "id">): ExtraItem[] {
  const isSame = isNamed(added.name);
  const id = items.find(isSame)?.id ?? crypto.randomUUID();
  return [{ id, ...added }, ...items.filter((item) => !isSame(item))];
}

/** The list with this price at the item of that name, which is new where nobody has counted it yet. */
export function withPrice(items: readonly ExtraItem[], name: string, priceCents: number): ExtraItem[] {
  const known = items.find(isNamed(name));
  if (!known) return withExtra(items, { name, priceCents, stock: null });
  return items.map((item) => (item === known ? { ...item, priceCents } : item));
}
