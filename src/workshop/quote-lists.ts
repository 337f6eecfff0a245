/** The saved quotes: the newest on the overview, and all of them in a list that can be searched. */
import { currency } from "../core/model/money.ts";
import { czechNumber } from "../core/model/numbers.ts";
import { newestFirst, piecesOf, totalOf } from "../core/model/orders.ts";
import { czechDate } from "../core/model/phrases.ts";
import { matchesQuery } from "../core/model/text-search.ts";
import type { QuoteRecord } from "../core/model/workshop-records.ts";
import { byId, input, make, own, ownFilament } from "../core/platform/elements.ts";
import { filamentInLanguage } from "../core/platform/i18n.ts";
import { addNearWindow, recordElement, redraw } from "./record-cards.ts";
import type { Workshop } from "./workshop.ts";

const MOST_ON_OVERVIEW = 4;

/** What can be done with a quote, as an element of its card. */
type QuoteActions = (quote: QuoteRecord) => HTMLElement;

/** Returns the function by which the quotes put their actions onto every card. */
export function setupQuoteLists(workshop: Workshop): (actions: QuoteActions) => void {
  const query = input("quote-find");
  let actions: QuoteActions | undefined;
  query.addEventListener("input", show);
  workshop.onRender(show, "stock-screen");

  function show() {
    const quotes = newestFirst(workshop.quotes);
    const found = quotes.filter((quote) => isAbout(quote, query.value));
    redraw("dash-quotes", quotes.slice(0, MOST_ON_OVERVIEW), quoteCard, workshop.profile);
    redraw("quotes-list", found, quoteCard, workshop.profile);
    byId("quotes-list").classList.toggle("long", found.length > 12);
    byId("dash-quotes-empty").hidden = byId("quotes-empty").hidden = quotes.length > 0;
    byId("quotes-no-match").hidden = quotes.length === 0 || found.length > 0;
    byId("quote-find-wrap").hidden = quotes.length < 2 && !query.value.trim();
  }

  function quoteCard(quote: QuoteRecord): HTMLElement {
    const { job, cost, createdAt, spool, meta } = quote;
    const card = recordElement("article", "quote-card", quote);
    const title = own(make("b", "", job?.job));
    const about = make("small");
    // A spool or a printer without an id is the app's own, a usual one.
    const spoolName = spool?.id ? ownFilament(make("span", "", spool.label)) : spool?.label;
    const printerName = meta?.printerId ? named(meta.printerName) : meta?.printerName;
    const used = cost?.used > 0 && `${czechNumber(cost.used)} g`;
    const facts = [czechDate(createdAt), named(job?.client), `${piecesOf(quote)} ks`, spoolName, printerName, used];
    about.append(...facts.filter((fact) => fact).flatMap((fact, i) => [i ? " · " : "", fact || ""]));
    card.append(title, make("span", "price", currency(totalOf(quote), workshop.currencyOf(quote))), about);
    const build = actions;
    if (build) addNearWindow(card, () => build(quote));
    return card;
  }

  return (added) => {
    actions = added;
    workshop.render();
  };
}

/** What somebody has called a thing is not translated. */
const named = (name: string | undefined) => (name ? own(make("span", "", name)) : undefined);

const isAbout = ({ job, spool, meta }: QuoteRecord, query: string): boolean =>
  matchesQuery(query, job?.job, job?.client, spool?.label, filamentInLanguage(spool?.label ?? ""), meta?.printerName);
