/** The customers of earlier quotes, offered while a name is typed. */
import type { QuoteRecord } from "../model/workshop-records.ts";
import { writeSetting } from "../platform/key-value.ts";
import { isNamed, readNamedList } from "./named-list.ts";
import { CUSTOMERS_ENTRY } from "./shared-settings.ts";

export type SavedCustomer = NonNullable<QuoteRecord["customer"]>;

const MOST_CUSTOMERS = 300;

/** The last saved first. */
export const loadCustomers = (): SavedCustomer[] => readNamedList(CUSTOMERS_ENTRY);

/** False when the device refuses to keep the list. */
export const saveCustomers = (customers: readonly SavedCustomer[]): boolean =>
  writeSetting(CUSTOMERS_ENTRY, JSON.stringify(customers.slice(0, MOST_CUSTOMERS)));

/** Takes the place of an earlier one of the same name. A device that refuses it goes without. */
export function saveCustomer(customer: SavedCustomer): void {
  if (!customer.name) return;
  const isSame = isNamed(customer.name);
  saveCustomers([customer, ...loadCustomers().filter((earlier) => !isSame(earlier))]);
}
