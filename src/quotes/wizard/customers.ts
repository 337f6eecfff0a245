/** The customers of earlier quotes, offered while a name is typed. */
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { writeSetting } from "../../core/platform/key-value.ts";
import { isNamed, readNamedList } from "../../core/store/named-list.ts";

export type SavedCustomer = NonNullable<QuoteRecord["customer"]>;

const CUSTOMERS_KEY = "trelmo-customers";
const MOST_CUSTOMERS = 300;

/** The last saved first. */
export const loadCustomers = (): SavedCustomer[] => readNamedList(CUSTOMERS_KEY);

/** Takes the place of an earlier one of the same name. A device that refuses it goes without. */
export function saveCustomer(customer: SavedCustomer): void {
  if (!customer.name) return;
  const isSame = isNamed(customer.name);
  const others = loadCustomers().filter((earlier) => !isSame(earlier));
  writeSetting(CUSTOMERS_KEY, JSON.stringify([customer, ...others].slice(0, MOST_CUSTOMERS)));
}
