/** The document studio: six business documents that are written on directly, printed, or saved as a page. */
import "./studio.css";
import { currency } from "../../core/model/money.ts";
import { PAPERS, type Paper } from "../../core/model/papers.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { choice, option } from "../../core/platform/controls.ts";
import { trelmoChoose } from "../../core/platform/dialogs.ts";
import { button, byId, input, make, select } from "../../core/platform/elements.ts";
import { download, filename } from "../../core/platform/files.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import { hasMouse } from "../../core/platform/pc-layout.ts";
import { run } from "../../core/platform/work-queue.ts";
import { openSection } from "../../core/screens/navigation.ts";
import type { Session } from "../../core/session/session.ts";
import type { PrintStock } from "../../workshop/workshop-interface.ts";
import { accentOf } from "../documents/pages/paper.ts";
import { printQuotePdf } from "../documents/print-document.ts";
import type { QuoteDesign, QuoteTemplate } from "../documents/quote-design.ts";
import type { QuoteLook } from "../documents/quote-look.ts";
import { createDrafts } from "./drafts.ts";
import { buildStudioDocumentHtml } from "./pages/document-page.ts";
import { isNextJob, quoteName, quotesToPick, withDocument, withTaxRate } from "./pages/from-quote.ts";
import { learnedCard, patternOf } from "./pages/pattern.ts";
import { asksForPayment, type TemplateId } from "./pages/studio-document.ts";
import { computeDocTotals } from "./pages/totals.ts";
import { setupPreview } from "./preview.ts";
import { setupSheet } from "./sheet.ts";
import { DOC_TEMPLATES, type DocumentTemplate, templateOf } from "./templates.ts";

/** What the studio needs of the workshop. */
export interface QuoteStudioHost {
  readonly session: Session;
  readonly stock: PrintStock;
  readonly look: QuoteLook;
  trackEvent(event: string, meta: Readonly<Record<string, unknown>>): void;
  /** Learns what the other devices know by now, as far as that takes no more than a moment. */
  meetDevices(): Promise<unknown>;
}

const WRITING = "Režim úprav — klikni do libovolného pole nebo ceny a piš.";

export function initQuoteStudio({ session, stock, look, trackEvent, meetDevices }: QuoteStudioHost) {
  const { workshop, setNotice } = stock;
  const root = byId("quote-studio-root");
  const drafts = createDrafts(() => ({
    profile: workshop.profile,
    design: look.design,
    printerName: workshop.selectedPrinter()?.name ?? "",
    quotes: workshop.quotes,
  }));
  /** A document from a quote keeps the currency of that quote. */
  const currencyCode = () => drafts.document.currency ?? workshop.currencyCode;
  let isPreview = true;

  const showSheet = setupSheet(drafts, currencyCode, () => {
    preview.grow();
    showIssued();
  });
  const preview = setupPreview(() => setMode(false));
  const template = choice("studio-look", (value) => changeLook({ template: value as QuoteTemplate }));
  const accent = choice("studio-accent", (value) => changeLook({ accent: value }));
  const ownAccent = input("studio-accent-own");
  const vat = select("studio-vat");
  const quotes = select("studio-quotes");
  const cards = DOC_TEMPLATES.map(galleryCard);
  byId("studio-gallery").append(...cards);
  for (const swatch of root.querySelectorAll<HTMLButtonElement>("#studio-accent button"))
    swatch.style.setProperty("--swatch", swatch.value);

  function show() {
    const { document } = drafts;
    const { design } = look;
    for (const card of cards) card.ariaPressed = String(card.value === document.templateId);
    template.value = design.template;
    accent.value = ownAccent.value = design.accent.toLowerCase();
    // Another rate than those on offer shows none of them.
    vat.value = String(document.vatRate);
    const hasQr = asksForPayment(document);
    button("studio-qr").ariaPressed = String(hasQr);
    button("studio-qr").textContent = hasQr ? "✓ QR Platba" : "+ QR Platba";
    // A paper without prices asks for those of a quote, so that nobody prints an invoice over nothing.
    quotes.classList.toggle("wanted", document.showPrices && computeDocTotals(document).grandTotal === 0);
    vat.hidden = !document.showPrices;
    button("studio-qr").hidden = !document.showPrices || Boolean(document.isPaid);

    byId("studio-hint").textContent = isPreview
      ? "📄 Celý list A4 v náhledu — klepni na dokument pro přepsání údajů."
      : "✏️ Klikni přímo do libovolného textu nebo ceny na papíru a piš.";
    button("studio-mode").textContent = isPreview ? "✏️ Upravit texty" : "📄 Náhled A4";
    button("studio-mode").ariaPressed = String(!isPreview);
    button("studio-html").hidden = !isPreview;
    button("studio-reset").hidden = isPreview;

    const sheet = byId("studio-sheet");
    sheet.dataset.look = design.template;
    sheet.dataset.align = design.logoAlign;
    sheet.style.setProperty("--accent", accentOf(design));
    showSheet();
    showIssued();
    preview.show(isPreview);
  }

  /** Says so when somebody writes over a document that has left the house. */
  function showIssued() {
    const issued = drafts.issuedBefore();
    byId("studio-issued").hidden = !issued;
    if (issued) (byId("studio-issued").firstElementChild as HTMLElement).textContent = issuedText(issued);
  }

  const issuedText = ({ number, issued }: Paper) =>
    issued?.to ? `Číslo ${number} už má vydaný doklad pro „${issued.to}“.` : `Číslo ${number} už má vydaný doklad.`;

  function renumber() {
    drafts.renumber();
    show();
    void meetDevices();
  }

  /** Two documents must not leave the house under one number, whichever device or window they come from. */
  async function hasOwnNumber(): Promise<boolean> {
    await meetDevices();
    const issued = drafts.issuedBefore();
    if (!issued) return true;
    const question = `${issuedText(issued)} Je tohle nový doklad, nebo oprava toho prvního?`;
    const answer = await trelmoChoose("Číslo už je vydané", question, "Nový doklad", "Oprava");
    if (answer === "Nový doklad") renumber();
    return answer !== undefined;
  }

  function showQuotes() {
    const offered = quotesToPick(workshop.quotes).map(({ id, text }) => option(text, id));
    quotes.hidden = offered.length === 0;
    quotes.replaceChildren(new Option("📥 Načíst z kalkulačky…", ""), ...offered);
  }

  function say(message: string) {
    byId("studio-status").textContent = message;
  }

  function announce(message: string) {
    say(message);
    setNotice(message, "quotes");
  }

  function galleryCard({ id, icon, badge, title, description }: DocumentTemplate): HTMLButtonElement {
    const card = make("button", "studio-card");
    card.value = id;
    card.append(
      make("span", "studio-icon", icon),
      make("span", "pill", badge),
      make("b", "", title),
      make("small", "", description),
    );
    card.onclick = () => {
      drafts.open(id);
      show();
      say(`Zobrazena šablona: ${title}. Klikni do libovolného pole a doplň své údaje.`);
    };
    return card;
  }

  const inItsCurrency = (quote: QuoteRecord) => ({ ...quote, currency: workshop.currencyOf(quote) });
  const changeLook = (changed: Partial<QuoteDesign>): boolean => look.save({ ...look.design, ...changed });

  function setMode(asPreview: boolean) {
    isPreview = asPreview;
    show();
    say(isPreview ? "Zobrazen kompaktní náhled celého listu A4. Klepnutím na náhled ho kdykoli upravíš." : WRITING);
  }

  /** A second press while the first one is asking would make a second document. */
  async function once(act: () => Promise<void>) {
    const buttons = ["studio-print", "studio-html"].map(button);
    for (const each of buttons) each.disabled = true;
    await act().finally(() => {
      for (const each of buttons) each.disabled = false;
    });
  }

  /** The finished page with the name of its file. From now on its number is given out. */
  function page() {
    drafts.issue();
    raise("trelmo-local-change");
    rememberDocument();
    void meetDevices();
    show();
    const { document } = drafts;
    const { filePrefix } = templateOf(document.templateId);
    return {
      name: `${filePrefix}-${filename(document.docNumber || document.subject || "Zelvorn")}`,
      html: buildStudioDocumentHtml(document, {
        design: look.design,
        logo: workshop.profile.logo,
        currencyCode: currencyCode(),
      }),
    };
  }

  /** A new document of an order. Nothing of what stood on the desk before belongs to it. */
  function fill(templateId: TemplateId, quote: QuoteRecord) {
    // The sheet leaves a field alone in which somebody is writing.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    drafts.fill(templateId, inItsCurrency(quote));
    show();
    rememberDocument();
    void meetDevices();
    const { title } = templateOf(templateId);
    const done = `✓ ${title} ${drafts.document.docNumber} vyplněna z nabídky „${quoteName(quote)}“.`;
    const { paidAmt } = computeDocTotals(drafts.document);
    const deposit = currency(paidAmt, currencyCode());
    say(paidAmt ? `${done} Odečtená je záloha ${deposit}: jestli nepřišla, přepiš ji na dokladu.` : done);
  }

  /** The workshop's other devices learn from the quote that the number is taken, and its later papers what was asked for. */
  function rememberDocument() {
    const { document } = drafts;
    const quote = workshop.quotes.find(({ id }) => id === document.quoteId);
    if (!quote || withDocument(quote, document) === quote) return;
    void run(() => workshop.update("quotes", quote.id, (stored) => withDocument(stored, document)));
  }

  async function print() {
    if (!(await hasOwnNumber())) return;
    const { html, name } = page();
    const isOpen = printQuotePdf(html, name);
    trackEvent("quote_export", { tpl: drafts.document.templateId, format: "pdf" });
    say(isOpen ? "Otevřen náhled pro tisk / uložení do PDF." : "");
  }

  async function saveHtml() {
    if (!(await hasOwnNumber())) return;
    const { html, name } = page();
    download(html, `${name}.html`, "text/html");
    trackEvent("quote_export", { tpl: drafts.document.templateId, format: "html" });
    announce(`Staženo: ${name}.html`);
  }

  /** From now on new documents begin like this one. */
  function savePattern() {
    const { shopName, shopContact } = drafts.document;
    const card = { shopName: shopName.trim().slice(0, 80), contact: shopContact.trim().slice(0, 120) };
    const pattern = patternOf(drafts.document, look.design, { profile: workshop.profile });
    drafts.keepSupplier();
    const isKept = [workshop.saveProfile(card), look.save(pattern)].every(Boolean);
    announce(
      isKept
        ? "✓ Šablona i údaje dílny uloženy jako tvůj výchozí vzor."
        : "Zařízení odmítlo vzhled uložit, platí jen do zavření aplikace.",
    );
  }

  // Other devices write invoices of the same workshop.
  byId("studio-sheet").addEventListener("change", ({ target }) => {
    const { field = "" } = (target as HTMLElement).dataset;
    const learned = learnedCard(drafts.document, field, workshop.profile);
    if (Object.keys(learned).length) workshop.saveProfile(learned);
    const { iban } = drafts.document;
    if (field === "iban" && iban && !look.design.iban) changeLook({ iban });
  });
  ownAccent.addEventListener("input", () => changeLook({ accent: ownAccent.value }));
  vat.addEventListener("change", () => {
    drafts.edit(withTaxRate(drafts.document, Number(vat.value), workshop.profile.vatRate));
    show();
  });
  button("studio-qr").onclick = () => {
    drafts.edit({ showQr: !drafts.document.showQr });
    show();
  };
  quotes.addEventListener("change", () => {
    const quote = workshop.quotes.find(({ id }) => String(id) === quotes.value);
    quotes.value = "";
    if (quote) fill(drafts.document.templateId, quote);
  });
  byId("studio-sheet").addEventListener("change", ({ target }) => {
    // Its order is asked later what was to be paid, whether the request was printed or only read out. What is written over an
    // issued one is the next customer's.
    const isAboutDeposit =
      drafts.document.templateId === "deposit" || (target as HTMLElement).dataset.field === "paidDeposit";
    if (isAboutDeposit && !isNextJob(drafts.document)) rememberDocument();
  });
  button("studio-mode").onclick = () => setMode(!isPreview);
  button("studio-renumber").onclick = renumber;
  button("studio-print").onclick = () => once(print);
  button("studio-save").onclick = savePattern;
  button("studio-html").onclick = () => once(saveHtml);
  button("studio-reset").onclick = () => {
    drafts.reset();
    show();
    say("Šablona obnovena na výchozí čistý vzor.");
  };
  look.onChange(() => {
    drafts.refresh();
    show();
  });
  on("trelmo-sync-applied", ({ keys }) => {
    if (!keys.includes(PAPERS)) return;
    const { docNumber: before } = drafts.document;
    drafts.refresh();
    show();
    const { docNumber } = drafts.document;
    if (docNumber !== before) say(`Číslo ${before} dostal doklad na jiném zařízení. Tenhle má teď ${docNumber}.`);
  });
  workshop.onRender(() => {
    drafts.refresh();
    showQuotes();
    show();
  });
  show();

  return {
    /** Leads to the studio with a new document from a saved quote. */
    openStudioWith(templateId: TemplateId, quote: QuoteRecord) {
      fill(templateId, quote);
      // On a phone the document lies far below the templates.
      const place = hasMouse() ? root : byId("studio-hint");
      const show = openSection(session, "settings", "quotes");
      void show.then(() => place.scrollIntoView({ behavior: "smooth", block: "start" }));
    },
  };
}
