/** What stands on each document before anybody has written on it. */

import { type DocumentCounters, nextDocNumber } from "../../../core/model/document-number.ts";
import { czechDate, daysLater } from "../../../core/model/phrases.ts";
import type { WorkshopProfile } from "../../../core/model/workshop-profile.ts";
import type { QuoteDesign } from "../../documents/quote-design.ts";
import { templateOf } from "../templates.ts";
import { DEPOSIT_INTRO, INVOICE_INTRO, INVOICE_NOTE, invoiceTitle } from "./balance.ts";
import { type ChecklistLine, NEW_ITEM, type StudioDocument, type TemplateId } from "./studio-document.ts";

export interface DocumentSources {
  readonly profile?: Partial<WorkshopProfile>;
  readonly design?: Partial<QuoteDesign>;
  readonly printerName?: string;
  /** The numbers that documents have already. */
  readonly counters?: DocumentCounters;
}

interface Surroundings {
  readonly validDays: number;
  readonly paysVat: boolean;
  readonly printerName: string;
}

/** Where a template differs from the others. */
type Template = Partial<StudioDocument> & {
  readonly docTitle: string;
  /** Where it isn't the template's. */
  readonly numberPrefix?: string;
  /** Days until the due date; a quote is due when it loses its validity. */
  readonly dueIn?: number;
};

const TEMPLATES: Readonly<Record<TemplateId, (around: Surroundings) => Template>> = {
  quote: ({ validDays }) => ({
    docTitle: "Cenová nabídka 3D tisku",
    numberPrefix: "CN",
    dueLabel: "Platnost nabídky do",
    subject: "Zakázkový 3D tisk",
    intro:
      "Na základě vaší poptávky předkládáme nezávaznou cenovou nabídku na zhotovení 3D výtisků včetně přípravy a kontroly.",
    note: `Platnost cenové nabídky je ${validDays} dní. Dodací lhůta 3–5 pracovních dnů od schválení. Cena je konečná.`,
  }),
  quick: () => ({
    docTitle: "Cenová nabídka",
    subject: "3D tisk na zakázku",
    intro:
      "Dobrý den, zasílám rychlou cenovou nabídku na výrobu vašeho dílu. Dodací lhůta 2–4 pracovní dny od potvrzení.",
    note: "Cena je konečná. V případě zájmu stačí potvrdit e-mailem nebo zprávou.",
  }),
  invoice: ({ paysVat }) => ({
    docTitle: invoiceTitle(paysVat),
    dueLabel: "Datum splatnosti",
    dueIn: 14,
    showQr: true,
    subject: "Vyúčtování zakázky 3D tisku",
    intro: INVOICE_INTRO.due,
    note: INVOICE_NOTE.due,
  }),
  deposit: () => ({
    docTitle: "Zálohová výzva k platbě",
    dueLabel: "Splatnost zálohy",
    dueIn: 7,
    showQr: true,
    subject: "Záloha na zakázkovou výrobu 3D tisku",
    intro: DEPOSIT_INTRO.due,
    note: "Zálohová výzva není daňovým dokladem. Po dokončení zakázky vystavíme konečné vyúčtování.",
  }),
  handover: () => ({
    docTitle: "Předávací protokol zakázky",
    dueLabel: "Datum předání",
    dueIn: 0,
    showPrices: false,
    showQr: false,
    showChecklist: true,
    showSignatures: true,
    subject: "Předání hotových 3D výtisků",
    intro: "Tímto potvrzujeme předání a převzetí níže uvedených zhotovených dílů v požadovaném množství a kvalitě.",
    checklistTitle: "Kontrola při předání",
    checklist: [
      ticked("Počet kusů a rozměry odpovídají zadání"),
      ticked("Povrch bez vad, podložky a podpory očištěny"),
      ticked("Zákazník seznámen s péčí o materiál (teplotní limit)"),
      open("Předán zdrojový 3D model (.STL / .3MF)"),
    ],
    note: "Péče o výtisk: PLA nevystavujte teplotám nad 55 °C (přímé slunce / auto), PETG do 75 °C. Čistěte vlažnou vodou.",
  }),
  jobsheet: ({ printerName }) => ({
    docTitle: "Zakázkový list dílny",
    dueLabel: "Termín dokončení",
    dueIn: 3,
    showQr: false,
    showChecklist: true,
    subject: printerName ? `Výrobní zadání · Tiskárna: ${printerName}` : "Výrobní zadání",
    checklistTitle: "Výrobní kontrolní seznam",
    checklist: [
      ticked("Model zkontrolován a naslicován (orientace, podpory)"),
      open("Filament vysušen a zkontrolována zásoba na cívce"),
      open("První vrstva a rozměrová kontrola OK"),
      open("Očištěno, zabaleno a připraveno k odeslání"),
    ],
  }),
};

export function buildDefaultDoc(templateId: TemplateId, sources: DocumentSources = {}): StudioDocument {
  const { profile = {}, design = {}, printerName = "", counters } = sources;
  const validDays = design.validDays || 14;
  const vatRate = profile.vatRate ?? 0;
  const {
    numberPrefix = templateOf(templateId).numberPrefix,
    dueIn = validDays,
    ...own
  } = TEMPLATES[templateId]({
    validDays,
    paysVat: vatRate > 0,
    printerName,
  });
  const docNumber = nextDocNumber(counters, numberPrefix).number;
  // The workshop's own conditions are for customers; the job sheet stays in the workshop.
  const footer = templateId === "jobsheet" ? "" : design.footerNote || profile.note;
  return {
    templateId,
    shopName: profile.shopName ?? "",
    shopAddress: profile.shopAddress ?? "",
    shopId: profile.shopId ?? "",
    shopContact: profile.contact ?? "",
    customerName: "",
    customerAddress: "",
    customerContact: "",
    issueDate: todayCz(0),
    dueDate: todayCz(dueIn),
    dueLabel: "Platnost do",
    vs: symbolOf(docNumber),
    iban: design.iban ?? "",
    showQr: design.showQrPayment ?? false,
    vatRate,
    discountPct: 0,
    depositPct: 50,
    showPrices: true,
    showChecklist: false,
    showSignatures: false,
    checklistTitle: "Kontrola zakázky",
    checklist: [],
    signLeft: "Za dílnu / Předal",
    signRight: "Zákazník / Převzal",
    docNumber,
    subject: "",
    intro: "",
    items: [NEW_ITEM],
    ...own,
    note: footer || own.note || "",
  };
}

/** What changes with a typed number: a payment is paired by it, unless somebody has written another symbol. */
export const renumbered = ({ vs, docNumber: before }: StudioDocument, docNumber: string): Partial<StudioDocument> =>
  vs === symbolOf(before) ? { docNumber, vs: symbolOf(docNumber) } : { docNumber };

/** A payment is paired by the document's number. */
export const symbolOf = (docNumber: string): string => docNumber.replace(/\D/g, "").slice(-10);

/** The date so many days from now, as a document shows it. */
const todayCz = (offsetDays: number): string => czechDate(daysLater(Date.now(), offsetDays).toISOString());

function ticked(label: string): ChecklistLine {
  return { label, checked: true };
}

function open(label: string): ChecklistLine {
  return { label, checked: false };
}
