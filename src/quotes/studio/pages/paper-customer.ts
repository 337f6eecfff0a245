/** An order's customer as its papers show them. Whoever has moved, or has put the name right on one paper, stands so on the next. */
import { joined } from "../../../core/model/phrases.ts";
import type { QuoteRecord } from "../../../core/model/workshop-records.ts";
import type { StudioDocument } from "./studio-document.ts";

const FIELDS = ["customerName", "customerAddress", "customerContact"] as const;
type PaperCustomer = Pick<StudioDocument, (typeof FIELDS)[number]>;

export const customerOn = ({ customer, job }: Pick<QuoteRecord, "customer" | "job">): PaperCustomer => ({
  customerName: customer?.name || job?.client || "",
  customerAddress: joined(customer?.address, customer?.ico && `IČO: ${customer.ico}`),
  customerContact: joined(customer?.email, customer?.phone),
});

/** With what parts it from the text before. A tax number ends like it. */
const ICO = /[ ,;·/]*(?<!\p{L})IČO?:? *(\d[\d ]*\d)/iu;

/** The order with what somebody has written of its customer since the document was made, or has last left the house. */
export function withCustomer(order: QuoteRecord, document: StudioDocument): QuoteRecord {
  const { madeFor: last } = document;
  // Whoever leaves the name out on one paper still knows whose order it is.
  if (!last || !document.customerName.trim() || FIELDS.every((field) => document[field] === last[field])) return order;
  // What nobody has touched here may have been put right on another paper since.
  const known = customerOn(order);
  const [name = "", place = "", contact = ""] = FIELDS.map((field) =>
    (document[field] === last[field] ? known : document)[field].trim().replace(/\s*\n\s*/g, ", "),
  );
  // Somebody may have put it beside the telephone.
  const [, ico = ""] = ICO.exec(contact) ?? ICO.exec(place) ?? [];
  const [address = "", reached = ""] = [place, contact].map((text) => text.replace(ICO, "").replace(/^[ ,;·]+/, ""));
  const contacts = reached.split(/ *[,;·] *| \/ /);
  const email = contacts.find((each) => each.includes("@")) ?? "";
  const phone = joined(...contacts.filter((each) => each !== email));
  return { ...order, job: { ...order.job, client: name }, customer: { name, address, ico, email, phone } };
}
