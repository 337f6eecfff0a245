/** Whoever writes the next job over the last one's document gets nothing of that one along. */
import type { StudioDocument, StudioItem } from "./studio-document.ts";
import { lineTotal } from "./totals.ts";

export function withJob(document: StudioDocument, isIssued: boolean): StudioDocument {
  const { customerName, customerAddress, customerContact, subject, items, paidDeposit } = document;
  return {
    ...document,
    madeFor: { customerName, customerAddress, customerContact, subject, items, paidDeposit, isIssued },
  };
}

/**
 * Whether somebody has written another job over this one: for another customer, or with other lines. Before it has left the
 * house only both tell that, as a name and a text may just have been put right.
 */
export function isNextJob(document: StudioDocument): boolean {
  const { madeFor: last } = document;
  if (!last) return false;
  const signs = [isForOther(document, last), !hasLineOf(document, last)];
  return last.isIssued ? signs.some(Boolean) : signs.every(Boolean);
}

/**
 * Whether something would be lost with it that stands nowhere else. Older versions don't note that somebody has typed, but the next
 * job shows.
 */
export const isHandwritten = (document: StudioDocument): boolean =>
  isNextJob(document) || (document.isHandwritten ?? !document.madeFor?.isIssued);

type Job = Pick<StudioDocument, "customerName" | "items">;

const isForOther = ({ customerName }: Job, last: Job): boolean =>
  last.customerName !== "" && customerName !== last.customerName;

/** The same sum is the same job in other words, and whatever is given back was paid for it. */
const hasLineOf = ({ items }: Job, last: Job): boolean =>
  sumOf(items) === sumOf(last.items) ||
  sumOf(items) < 0 ||
  items.some(({ name }) => last.items.some((item) => item.name === name));

const sumOf = (items: readonly StudioItem[]): number => items.reduce((total, item) => total + lineTotal(item), 0);

/**
 * The document without what nobody has written over and is still the last job's; what was paid for that isn't paid for this.
 * Its prices were typed in the currency that stands on the paper.
 */
export function forNextJob(document: StudioDocument, fresh: StudioDocument): StudioDocument {
  const { madeFor: last, paidDeposit } = document;
  if (!last || !isNextJob(document)) return document;
  const isOther = isForOther(document, last);
  const text = (name: "customerAddress" | "customerContact" | "subject", isGone: boolean) =>
    isGone && document[name] === last[name] ? fresh[name] : document[name];
  return {
    ...document,
    customerAddress: text("customerAddress", isOther),
    customerContact: text("customerContact", isOther),
    subject: text("subject", !hasLineOf(document, last)),
    paidDeposit: paidDeposit === last.paidDeposit ? undefined : paidDeposit,
    madeFor: undefined,
    quoteId: undefined,
    order: undefined,
    agreedTax: undefined,
  };
}
