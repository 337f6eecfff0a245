/** The document studio: six business documents that are written on directly, printed, or saved as a page. */
import "./studio.css";
import type { QuoteRecord } from "../../core/model/workshop-records.ts";
import { choice, option } from "../../core/platform/controls.ts";
import { button, byId, input, make, select } from "../../core/platform/elements.ts";
import { download, filename } from "../../core/platform/files.ts";
import { raise } from "../../core/platform/page-events.ts";
import { hasMouse } from "../../core/platform/pc-layout.ts";
import { run } from "../../core/platform/work-queue.ts";
import type { PrintStock } from "../../workshop/workshop-interface.ts";
import { accentOf } from "../documents/pages/paper.ts";
import { printQuotePdf } from "../documents/print-document.ts";
import type { QuoteDesign, QuoteTemplate } from "../documents/quote-design.ts";
import type { QuoteLook } from "../documents/quote-look.ts";
import { createDrafts } from "./drafts.ts";
import { buildStudioDocumentHtml } from "./pages/document-page.ts";
import { quoteName, quotesToPick, withDocument, withTaxRate } from "./pages/from-quote.ts";
import { patternOf } from "./pages/pattern.ts";
import { asksForPayment, type TemplateId } from "./pages/studio-document.ts";
import { computeDocTotals } from "./pages/totals.ts";
import { setupPreview } from "./preview.ts";
import { setupSheet } from "./sheet.ts";
import { DOC_TEMPLATES, type DocumentTemplate, templateOf } from "./templates.ts";

/** What the studio needs of the workshop. */
export interface QuoteStudioHost {
  readonly stock: PrintStock;
  readonly look: QuoteLook;
  trackEvent(event: string, meta: Readonly<Record<string, unknown>>): void;
}

const WRITING = "Režim úprav — klikni do libovolného pole nebo ceny a piš.";

export function initQuoteStudio({ stock, look, trackEvent }: QuoteStudioHost) {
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

  const showSheet = setupSheet(drafts, currencyCode, () => preview.grow());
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
    preview.show(isPreview);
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

  /** The finished page with the name of its file. From now on its number is given out. */
  function page() {
    drafts.issue();
    raise("trelmo-local-change");
    rememberDocument();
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
    const { title } = templateOf(templateId);
    say(`✓ ${title} ${drafts.document.docNumber} vyplněna z nabídky „${quoteName(quote)}“.`);
  }

  /** The workshop's other devices learn from the quote that the number is taken, and its later papers what was asked for. */
  function rememberDocument() {
    const { document } = drafts;
    const quote = workshop.quotes.find(({ id }) => id === document.quoteId);
    if (!quote || withDocument(quote, document) === quote) return;
    void run(() => workshop.update("quotes", quote.id, (stored) => withDocument(stored, document)));
  }

  function print() {
    const { html, name } = page();
    const isOpen = printQuotePdf(html, name);
    trackEvent("quote_export", { tpl: drafts.document.templateId, format: "pdf" });
    say(isOpen ? "Otevřen náhled pro tisk / uložení do PDF." : "");
  }

  function saveHtml() {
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
  button("studio-mode").onclick = () => setMode(!isPreview);
  button("studio-print").onclick = print;
  button("studio-save").onclick = savePattern;
  button("studio-html").onclick = saveHtml;
  button("studio-reset").onclick = () => {
    drafts.reset();
    show();
    say("Šablona obnovena na výchozí čistý vzor.");
  };
  look.onChange(() => {
    drafts.refresh();
    show();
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
      raise("trelmo:show-settings", "quotes");
      // On a phone the document lies far below the templates.
      const place = hasMouse() ? root : byId("studio-hint");
      // After the settings, which wait in the same queue.
      void run(() => place.scrollIntoView({ behavior: "smooth", block: "start" }));
    },
  };
}
