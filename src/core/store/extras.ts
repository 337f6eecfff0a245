/** Bought pieces that go into finished products: magnets, screws, inserts. The stock and the quotes share the list. */
import { isRecord } from "../model/checks.ts";
import { readSetting, writeSetting } from "../platform/key-value.ts";

export interface ExtraItem {
  readonly id: string;
  readonly name: string;
  /** Of one piece, in hundredths. */
  readonly priceCents: number;
  /** Whole pieces; null when nobody counts them. */
  readonly stock: number | null;
}

const EXTRAS_KEY = "trelmo-extras";
const MOST_ITEMS = 500;

/** The newest first. */
export function loadExtras(): ExtraItem[] {
  try {
    const stored: unknown = JSON.parse(readSetting(EXTRAS_KEY) ?? "[]");
    return Array.isArray(stored) ? stored.filter((item) => isRecord(item) && item.name) : [];
  } catch {
    return [];
  }
}

/** False when the device refuses to keep the list. */
export const saveExtras = (items: readonly ExtraItem[]): boolean =>
  writeSetting(EXTRAS_KEY, JSON.stringify(items.slice(0, MOST_ITEMS)));

/** The list with an item in front. One of the same name gives way, but quotes go on finding it by its id. */
export function withExtra(items: readonly ExtraItem[], added: Omit<ExtraItem, "id">): ExtraItem[] {
  const isSame = ({ name }: ExtraItem) => name.toLowerCase() === added.name.toLowerCase();
  const id = items.find(isSame)?.id ?? crypto.randomUUID();
  return [{ id, ...added }, ...items.filter((item) => !isSame(item))];
}
