/** The workshop's card, standing rates and stock limits. Quotes keep rates of their own in the same record. */
import { type Fields, isRecord } from "../core/model/checks.ts";
import type { Currency } from "../core/model/money.ts";
import { PROFILE } from "../core/model/record-joins.ts";
import type { WorkshopProfile } from "../core/model/workshop-profile.ts";
import { readFields, readSetting } from "../core/platform/key-value.ts";
import { PROFILE_ENTRY, STUDIO_ENTRY } from "../core/store/shared-settings.ts";
import { loadWorkshopSetting, saveWorkshopSetting } from "../core/store/workshop-settings.ts";

/** What an older version kept; read while there is no profile. */
const FIRST_RATES_KEY = "trelmo-print-defaults";

export const DEFAULT_PROFILE: WorkshopProfile = {
  shopName: "",
  contact: "",
  logo: "",
  currency: "CZK",
  kwh: 0,
  labor: 0,
  markup: 0,
  discount: 0,
  emptyQty: 0,
  minQty: 1,
  note: "",
};

const SUPPLIER = ["shopAddress", "shopId"] as const;
const RATES = ["laborHour", "shipping", "minPrice", "vatRate", "validDays"] as const;

/** What of a stored or restored profile has the right form. What a later version of the app has added comes along. */
export function soundProfile(fields: Fields): Partial<WorkshopProfile> {
  const isSound = ([key, value]: [string, unknown]) => {
    if (key === "currency" || key === "firstCurrency") return value === "CZK" || value === "EUR";
    if (key === "genericPrices") return isRecord(value) && Object.values(value).every(Number.isFinite);
    if (SUPPLIER.some((name) => name === key)) return typeof value === "string";
    const usual = RATES.some((rate) => rate === key) ? 0 : DEFAULT_PROFILE[key as keyof WorkshopProfile];
    if (usual === undefined) return true;
    return typeof value === typeof usual && (typeof value !== "number" || Number.isFinite(value));
  };
  return Object.fromEntries(Object.entries(fields).filter(isSound));
}

export function loadProfile(): WorkshopProfile {
  const stored = loadWorkshopSetting(PROFILE);
  if (isRecord(stored)) return { ...DEFAULT_PROFILE, ...soundProfile(stored) };
  const { kwh, labor, markup } = readSetting(PROFILE_ENTRY) === null ? readFields(FIRST_RATES_KEY) : {};
  return { ...DEFAULT_PROFILE, kwh: finite(kwh), labor: finite(labor), markup: finite(markup) };
}

/** Stores what was changed since the profile was `shown`. False when the device refuses to keep it. */
export const saveProfileStorage = (profile: WorkshopProfile, shown?: WorkshopProfile): boolean =>
  saveWorkshopSetting(PROFILE, profile, shown);

/** Earlier versions kept the supplier with the drafts of this device, where no other one finds it: what the card lacks goes there. */
export function adoptSupplier(): void {
  const profile = loadProfile();
  const { supplier } = readFields(STUDIO_ENTRY);
  const known = isRecord(supplier) ? supplier : {};
  const missing = SUPPLIER.filter(
    (name) => profile[name] === undefined && typeof known[name] === "string" && known[name],
  );
  if (!missing.length) return;
  saveProfileStorage({ ...profile, ...Object.fromEntries(missing.map((name) => [name, known[name]])) }, profile);
}

/** Anything that isn't on offer counts as crowns. */
export const activeCurrency = ({ currency }: WorkshopProfile): Currency => (currency === "EUR" ? "EUR" : "CZK");

/** Quotes that were made before they kept their currency stay in the one that they were made in. */
export function withPatch(profile: WorkshopProfile, patch: Partial<WorkshopProfile>): WorkshopProfile {
  const changed = { ...profile, ...patch };
  const [before, after] = [activeCurrency(profile), activeCurrency(changed)];
  return before === after ? changed : { ...changed, firstCurrency: profile.firstCurrency ?? before };
}

function finite(value: unknown): number {
  const number = Number(value);
  return Number.isFinite(number) ? number : 0;
}
