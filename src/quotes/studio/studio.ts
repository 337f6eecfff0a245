/** The document studio: six business documents that are written on directly, printed, or saved as a page. */
import "./studio.css";
import { PAPERS } from "../../core/model/papers.ts";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { choice, option, takeByEnter } from "../../core/platform/controls.ts";
import { button, byId, input, make, select } from "../../core/platform/elements.ts";
import { download, filename } from "../../core/platform/files.ts";
import { onSettingElsewhere } from "../../core/platform/key-value.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import { hasMouse } from "../../core/platform/pc-layout.ts";
import { holdsUnfinished } from "../../core/platform/unfinished.ts";
import { run } from "../../core/platform/work-queue.ts";
import { openSection } from "../../core/screens/navigation.ts";
import type { Session } from "../../core/session/session.ts";
import { learnCustomer } from "../../core/store/customers.ts";
import { STUDIO_ENTRY } from "../../core/store/shared-settings.ts";
import type { PrintStock } from "../../workshop/workshop-interface.ts";
import { accentOf } from "../documents/pages/paper.ts";
import { currentOrder, orderQuestions, settled } from "../documents/paper-questions.ts";
import { printWindow } from "../documents/print-document.ts";
import type { QuoteDesign, QuoteTemplate } from "../documents/quote-design.ts";
import type { QuoteLook } from "../documents/quote-look.ts";
import { createDocumentQuestions } from "./document-questions.ts";
import { createDrafts } from "./drafts.ts";
import { asksForPayment, mayAsk } from "./pages/balance.ts";
import { buildStudioDocumentHtml } from "./pages/document-page.ts";
import { quoteName, quotesToPick, withDocument, withTaxRate } from "./pages/from-quote.ts";
import { learnedCard, patternOf } from "./pages/pattern.ts";
import type { StudioDocument, TemplateId } from "./pages/studio-document.ts";
import { computeDocTotals } from "./pages/totals.ts";
import { setupPreview } from "./preview.ts";
import { setupSheet } from "./sheet.ts";
import { isStudioLost, studioOnDisk } from "./studio-store.ts";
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
  const openPoints = createDocumentQuestions({ workshop, drafts, renumber });
  let isPreview = true;

  const showSheet = setupSheet(drafts, currencyCode, () => {
    preview.grow();
    openPoints.showNotes();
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
    button("studio-qr").hidden = !document.showPrices || !mayAsk(document);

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
    openPoints.showNotes();
    preview.show(isPreview);
  }

  function renumber() {
    drafts.renumber();
    show();
    void meetDevices();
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

  /** While something is asked or waited for, no other document may take the place of the one that was meant. */
  async function once(act: () => Promise<void>) {
    const pressed = document.activeElement;
    root.inert = true;
    await act().finally(() => {
      root.inert = false;
      followWindows();
      const { activeElement: now, body } = document;
      // The question's own button has it until the next frame.
      const isFree = !now || now === body || !now.checkVisibility();
      if (isFree && pressed instanceof HTMLElement) pressed.focus();
    });
  }

  function followWindows() {
    if (root.inert) return;
    drafts.follow();
    show();
  }

  /** The finished page with the name of its file. From now on its number is given out, if it has one. */
  async function issuedPage() {
    const { isForm } = drafts;
    // It says today's date, also when the page has stood open since yesterday.
    if (isForm) drafts.refresh();
    else {
      const issued = drafts.issue();
      raise("trelmo-local-change");
      rememberDocument(issued);
      void meetDevices();
      show();
    }
    const document = isForm ? { ...drafts.document, docNumber: "", vs: "" } : drafts.document;
    const { filePrefix } = templateOf(document.templateId);
    const name = `${filePrefix}-${filename(document.docNumber || document.subject || "Zelvorn")}`;
    const options = { design: look.design, logo: workshop.profile.logo, currencyCode: currencyCode() };
    const html = buildStudioDocumentHtml(document, options);
    await studioOnDisk();
    return { name, html };
  }

  /** A new document of an order. Nothing of what stood on the desk before belongs to it. False when somebody calls it off. */
  async function fill(templateId: TemplateId, chosen: QuoteRecord): Promise<boolean> {
    const questions = () => [
      openPoints.replacing(templateId),
      ...(templateId === "invoice" ? orderQuestions(workshop, chosen, { isFinal: true }) : []),
    ];
    if (!(await settled({ questions }))) return false;
    // The sheet leaves a field alone in which somebody is writing.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    drafts.fill(templateId, inItsCurrency(currentOrder(workshop, chosen)));
    show();
    void meetDevices();
    const { title } = templateOf(templateId);
    say(`✓ ${title} ${drafts.document.docNumber} vyplněna z nabídky „${quoteName(chosen)}“.`);
    return true;
  }

  /**
   * The workshop's other devices learn from the quote that the number is taken, and its later papers what was asked for, and of
   * whom. The next quote finds the customer so, too.
   */
  function rememberDocument(issued: StudioDocument) {
    const quote = workshop.quotes.find(({ id }) => id === issued.quoteId);
    const told = quote && withDocument(quote, issued);
    if (!told || told === quote) return;
    const { customer } = told;
    if (customer && customer !== quote.customer) learnCustomer(customer, quote.customer);
    void run(() => workshop.update("quotes", quote.id, (stored) => withDocument(stored, issued)));
  }

  /** Others may have written meanwhile, and what was typed as paid may have waited for an answer. */
  async function meetAll() {
    await openPoints.settleDeposit();
    await meetDevices();
  }

  async function print() {
    const printing = printWindow();
    if (!(await settled({ questions: openPoints.questions, printing, meetDevices: meetAll }))) return;
    const { html, name } = await issuedPage();
    const isOpen = printing.print(html, name);
    trackEvent("quote_export", { tpl: drafts.document.templateId, format: "pdf" });
    say(isOpen ? "Otevřen náhled pro tisk / uložení do PDF." : "");
  }

  async function saveHtml() {
    if (!(await settled({ questions: openPoints.questions, meetDevices: meetAll }))) return;
    const { html, name } = await issuedPage();
    const isSaved = download(html, `${name}.html`, "text/html");
    trackEvent("quote_export", { tpl: drafts.document.templateId, format: "html" });
    if (isSaved) announce(`Staženo: ${name}.html`);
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
  takeByEnter(quotes);
  quotes.addEventListener("change", () => {
    const quote = workshop.quotes.find(({ id }) => String(id) === quotes.value);
    quotes.value = "";
    if (quote) void fill(drafts.document.templateId, quote);
  });
  byId("studio-sheet").addEventListener("change", ({ target }) => {
    if ((target as HTMLElement).dataset.field === "paidDeposit") void openPoints.noteTypedDeposit();
  });
  button("studio-mode").onclick = () => setMode(!isPreview);
  button("studio-print").onclick = () => once(print);
  button("studio-save").onclick = savePattern;
  button("studio-html").onclick = () => once(saveHtml);
  button("studio-reset").onclick = async () => {
    const { templateId } = drafts.document;
    if (!(await settled({ questions: () => [openPoints.replacing(templateId)] }))) return;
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
    const { docNumber: before, paperId: own } = drafts.document;
    drafts.refresh();
    show();
    const { docNumber, paperId } = drafts.document;
    // On another one nobody has written yet.
    if (paperId === own && docNumber !== before)
      say(`Číslo ${before} dostal doklad na jiném zařízení. Tenhle má teď ${docNumber}.`);
  });
  onSettingElsewhere(STUDIO_ENTRY, followWindows);
  workshop.onRender(() => {
    drafts.refresh();
    showQuotes();
    show();
  }, "quote-studio-root");
  holdsUnfinished({ isUnfinished: isStudioLost, keep: studioOnDisk });
  show();

  return {
    /** Leads to the studio with a new document from a saved quote. */
    async openStudioWith(templateId: TemplateId, quote: QuoteRecord): Promise<boolean> {
      if (!(await fill(templateId, quote))) return false;
      // On a phone the document lies far below the templates.
      const place = hasMouse() ? root : byId("studio-hint");
      const show = openSection(session, "settings", "quotes");
      void show.then(() => place.scrollIntoView({ behavior: "smooth", block: "start" }));
      return true;
    },
  };
}
