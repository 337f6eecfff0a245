/** An order's customer as its papers show them. Whoever has moved, or has put the name right on one paper, stands so on the next. */
import { joined } from "../../../core/model/phrases.ts";
import type { QuoteRecord } from "../../../core/model/workshop-records.ts";
import type { StudioDocument } from "./studio-document.ts";

type PaperCustomer = Pick<StudioDocument, "customerName" | "customerAddress" | "customerContact">;

export const customerOn = ({ customer, job }: Pick<QuoteRecord, "customer" | "job">): PaperCustomer => ({
  customerName: customer?.name || job?.client || "",
  customerAddress: joined(customer?.address, customer?.ico && `IČO: ${customer.ico}`),
  customerContact: joined(customer?.email, customer?.phone),
});

/** The order with what somebody has written of its customer since the document was made, or has last left the house. */
export function withCustomer(order: QuoteRecord, document: StudioDocument): QuoteRecord {
  const { madeFor: last, customerName: name, customerAddress, customerContact } = document;
  const isSame =
    name === last?.customerName && customerAddress === last.customerAddress && customerContact === last.customerContact;
  if (!last || isSame) return order;
  const [, address = "", ico = ""] = /^(.*?)(?: · )?(?:IČO: (.*))?$/s.exec(customerAddress) ?? [];
  const contacts = customerContact.split(" · ");
  const email = contacts.find((each) => each.includes("@")) ?? "";
  const phone = joined(...contacts.filter((each) => each !== email));
  return { ...order, job: { ...order.job, client: name }, customer: { name, address, ico, email, phone } };
}
