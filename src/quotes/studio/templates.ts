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
  /** Documents made from a saved quote are numbered in a series of their own under this prefix. */
  readonly numberPrefix: string;
}

export const DOC_TEMPLATES: readonly DocumentTemplate[] = [
  {
    id: "quote",
    icon: "💰",
    badge: "Nabídka",
    title: "Cenová nabídka",
    description: "Podrobná nabídka 3D tisku nebo zakázky s položkami, slevou a platností.",
    filePrefix: "Cenova-nabidka",
    numberPrefix: "NA",
  },
  {
    id: "quick",
    icon: "📋",
    badge: "Rychlá",
    title: "Rychlý ceník / nabídka",
    description: "Čistá krátká nabídka jen s jasnou cenou, termínem a kontaktem.",
    filePrefix: "Rychla-nabidka",
    numberPrefix: "RN",
  },
  {
    id: "invoice",
    icon: "🧾",
    badge: "Doklad",
    title: "Faktura / Vyúčtování",
    description: "Úplné vyúčtování zakázky s IČO, splatností, VS, DPH a QR Platbou.",
    filePrefix: "Faktura",
    numberPrefix: "FA",
  },
  {
    id: "deposit",
    icon: "⚡",
    badge: "Záloha",
    title: "Zálohová výzva",
    description: "Výzva k úhradě zálohy před tiskem s automatickým QR kódem.",
    filePrefix: "Zalohova-vyzva",
    numberPrefix: "ZF",
  },
  {
    id: "handover",
    icon: "📦",
    badge: "Protokol",
    title: "Předávací protokol",
    description: "Předání hotových výtisků s kontrolou kvality, péčí a podpisy.",
    filePrefix: "Predavaci-protokol",
    numberPrefix: "PP",
  },
  {
    id: "jobsheet",
    icon: "🛠️",
    badge: "Dílna",
    title: "Zakázkový list",
    description: "Výrobní karta zakázky pro dílnu (tiskárna, filament, parametry, checklist).",
    filePrefix: "Zakazkovy-list",
    numberPrefix: "ZL",
  },
];

/** What was stored may name a template that doesn't exist: the first one takes its place. */
export const templateOf = (id: unknown): DocumentTemplate =>
  DOC_TEMPLATES.find((template) => template.id === id) ?? (DOC_TEMPLATES[0] as DocumentTemplate);
