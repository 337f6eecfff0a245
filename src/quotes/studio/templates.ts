/** The documents on offer, in the order of the gallery. */
import type { TemplateId } from "./pages/studio-document.ts";

export interface DocumentTemplate {
  readonly id: TemplateId;
  readonly icon: string;
  readonly badge: string;
  readonly title: string;
  readonly description: string;
  /** With this the name of a saved document begins. */
  readonly filePrefix: string;
  /** Each is numbered in a series of its own; a quote that is written from nothing has another one. */
  readonly numberPrefix: string;
}

const TEMPLATES: Readonly<Record<TemplateId, Omit<DocumentTemplate, "id">>> = {
  quote: {
    icon: "💰",
    badge: "Nabídka",
    title: "Cenová nabídka",
    description: "Podrobná nabídka 3D tisku nebo zakázky s položkami, slevou a platností.",
    filePrefix: "Cenova-nabidka",
    numberPrefix: "NA",
  },
  quick: {
    icon: "📋",
    badge: "Rychlá",
    title: "Rychlý ceník / nabídka",
    description: "Čistá krátká nabídka jen s jasnou cenou, termínem a kontaktem.",
    filePrefix: "Rychla-nabidka",
    numberPrefix: "RN",
  },
  invoice: {
    icon: "🧾",
    badge: "Doklad",
    title: "Faktura / Vyúčtování",
    description: "Úplné vyúčtování zakázky s IČO, splatností, VS, DPH a QR Platbou.",
    filePrefix: "Faktura",
    numberPrefix: "FA",
  },
  deposit: {
    icon: "⚡",
    badge: "Záloha",
    title: "Zálohová výzva",
    description: "Výzva k úhradě zálohy před tiskem s automatickým QR kódem.",
    filePrefix: "Zalohova-vyzva",
    numberPrefix: "ZF",
  },
  handover: {
    icon: "📦",
    badge: "Protokol",
    title: "Předávací protokol",
    description: "Předání hotových výtisků s kontrolou kvality, péčí a podpisy.",
    filePrefix: "Predavaci-protokol",
    numberPrefix: "PP",
  },
  jobsheet: {
    icon: "🛠️",
    badge: "Dílna",
    title: "Zakázkový list",
    description: "Výrobní karta zakázky pro dílnu (tiskárna, filament, parametry, checklist).",
    filePrefix: "Zakazkovy-list",
    numberPrefix: "ZL",
  },
};

export const DOC_TEMPLATES: readonly DocumentTemplate[] = Object.entries(TEMPLATES).map(([id, template]) => ({
  id: id as TemplateId,
  ...template,
}));

/** What was stored may name a template that doesn't exist: the first one takes its place. */
export const templateOf = (id: unknown): DocumentTemplate =>
  DOC_TEMPLATES.find((template) => template.id === id) ?? (DOC_TEMPLATES[0] as DocumentTemplate);
