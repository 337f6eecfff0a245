/** How the workshop's documents look, and what a customer is handed with a finished order. */

import { type Fields, isOneOf, isRecord } from "../../core/model/checks.ts";
import { isHexColor } from "../../core/model/filament-catalog.ts";
import { QUOTE_DESIGN } from "../../core/model/record-joins.ts";
import { loadWorkshopSetting, saveWorkshopSetting } from "../../core/store/workshop-settings.ts";

export const QUOTE_TEMPLATES = {
  modern: "Moderní dílna (barevná hlavička)",
  minimal: "Minimalistická (černobílá / úsporný tisk)",
  craft: "Prémiová tmavá hlavička",
  compact: "Kompaktní karta / rychlý souhrn",
} as const;
export type QuoteTemplate = keyof typeof QUOTE_TEMPLATES;

const ALIGNMENTS = ["left", "center", "right"] as const;
type LogoAlign = (typeof ALIGNMENTS)[number];

export interface QuoteDesign {
  readonly template: QuoteTemplate;
  /** As `#rrggbb`. */
  readonly accent: string;
  readonly logoAlign: LogoAlign;
  readonly showBreakdown: boolean;
  readonly showTechInfo: boolean;
  readonly showQrPayment: boolean;
  /** As it was typed; a Czech account number will do. */
  readonly iban: string;
  readonly validDays: number;
  readonly footerNote: string;
  /** The folder's name in the package, with `{nazev}`, `{zakaznik}` and `{datum}`. */
  readonly zipFolder: string;
  readonly zipIncludeQuote: boolean;
  readonly zipIncludeCare: boolean;
  readonly zipIncludeStl: boolean;
  readonly zipInclude3mf: boolean;
  readonly zipIncludePreview: boolean;
  readonly zipThankYou: string;
}

const DEFAULT_DESIGN: QuoteDesign = {
  template: "modern",
  accent: "#0f766e",
  logoAlign: "left",
  showBreakdown: true,
  showTechInfo: true,
  showQrPayment: false,
  iban: "",
  validDays: 14,
  footerNote: "",
  zipFolder: "Zakazka-{nazev}",
  zipIncludeQuote: true,
  zipIncludeCare: true,
  zipIncludeStl: true,
  zipInclude3mf: false,
  zipIncludePreview: true,
  zipThankYou: "Děkujeme za zakázku! V případě potřeby dotisku nebo úprav se kdykoli ozvěte.",
};

/** What each field that is no flag makes of a stored value; undefined means its default. */
const CLEANERS: { readonly [Field in keyof QuoteDesign]?: (value: unknown) => QuoteDesign[Field] | undefined } = {
  template: (value) => (isOneOf(value, Object.keys(QUOTE_TEMPLATES)) ? (value as QuoteTemplate) : undefined),
  accent: (value) => (typeof value === "string" && isHexColor(value) ? value : undefined),
  logoAlign: (value) => ALIGNMENTS.find((align) => align === value),
  iban: text(48),
  validDays: days,
  footerNote: text(500),
  zipFolder: (value) => text(80)(value) || undefined,
  zipThankYou: text(500),
};

/** Settings come from other devices and from files too: every wrong field gets its default, and nothing else stays. */
export function cleanQuoteDesign(raw: unknown): QuoteDesign {
  const fields: Fields = isRecord(raw) ? raw : {};
  const cleaned = Object.entries(DEFAULT_DESIGN).map(([name, usual]) => {
    const clean = CLEANERS[name as keyof QuoteDesign] ?? flag;
    return [name, clean(fields[name]) ?? usual];
  });
  return Object.fromEntries(cleaned) as QuoteDesign;
}

export const loadQuoteDesign = (): QuoteDesign => cleanQuoteDesign(loadWorkshopSetting(QUOTE_DESIGN));

/** Stores what was changed since the look was `shown`. False when the device refuses to keep it. */
export const saveQuoteDesign = (design: QuoteDesign, shown?: QuoteDesign): boolean =>
  saveWorkshopSetting(QUOTE_DESIGN, design, shown);

function flag(value: unknown): boolean | undefined {
  return typeof value === "boolean" ? value : undefined;
}

function text(longest: number) {
  return (value: unknown) => (typeof value === "string" ? value.trim().slice(0, longest) : undefined);
}

function days(value: unknown): number | undefined {
  const isNumeric = typeof value === "number" || (typeof value === "string" && value.trim() !== "");
  const count = isNumeric ? Math.round(Number(value)) : Number.NaN;
  return Number.isFinite(count) ? Math.min(Math.max(count, 1), 365) : undefined;
}
