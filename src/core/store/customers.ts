/** The customers of earlier quotes, offered while a name is typed. */
import { CUSTOMERS } from "../model/record-joins.ts";
import type { QuoteRecord } from "../model/workshop-records.ts";
import { isNamed, readNamedList } from "./named-list.ts";
import { saveWorkshopSetting } from "./workshop-settings.ts";

export type SavedCustomer = NonNullable<QuoteRecord["customer"]>;

const MOST_CUSTOMERS = 300;

/** The last saved first. */
export const loadCustomers = (): SavedCustomer[] => readNamedList(CUSTOMERS);

/** False when the device refuses to keep the list. */
export const saveCustomers = (customers: readonly SavedCustomer[]): boolean =>
  saveWorkshopSetting(CUSTOMERS, customers.slice(0, MOST_CUSTOMERS));

/** Takes the place of an earlier one of the same name. A device that refuses it goes without. */
export function saveCustomer(customer: SavedCustomer): void {
  if (!customer.name) return;
  const isSame = isNamed(customer.name);
  saveCustomers([customer, ...loadCustomers().filter((earlier) => !isSame(earlier))]);
}

/** What a paper newly says of a customer of the list; `before` is what its order knew. What it doesn't say stays. */
export function learnCustomer(customer: SavedCustomer, before: Partial<SavedCustomer> = {}): void {
  const known = loadCustomers().find(isNamed(customer.name));
  const isNew = ([field, text]: [string, string]) => text && text !== before[field as keyof SavedCustomer];
  if (known) saveCustomer({ ...known, ...Object.fromEntries(Object.entries(customer).filter(isNew)) });
}
