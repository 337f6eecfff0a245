/** Small settings and flags of this device. A browser that refuses the store leaves the defaults in force. */
import { type Fields, isRecord } from "../model/checks.ts";

export function readSetting(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** What was stored as JSON; undefined when there is nothing, or nothing that can be read. */
export function readStored(key: string): unknown {
  try {
    return JSON.parse(readSetting(key) ?? "null") ?? undefined;
  } catch {
    return undefined;
  }
}

/** The same where fields are wanted; anything else is none. */
export function readFields(key: string): Fields {
  const stored = readStored(key);
  return isRecord(stored) ? stored : {};
}

/** False in private windows and on full disks: then the setting lasts as long as the page. */
export function writeSetting(key: string, value: string): boolean {
  try {
    localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** Calls `act` when another window has changed the setting: whoever holds a copy would otherwise write the old one back. */
export function onSettingElsewhere(setting: string, act: () => void): void {
  window.addEventListener("storage", ({ key }) => void (key === setting && act()));
}

/** Everything that is stored here. */
export function settingNames(): string[] {
  try {
    return Array.from({ length: localStorage.length }, (_, place) => localStorage.key(place) ?? "");
  } catch {
    return [];
  }
}

/** False where a browser keeps no data of this page at all; a full disk is something else. */
export function mayStore(): boolean {
  try {
    return Boolean(localStorage);
  } catch {
    return false;
  }
}

/** What helps then, and where the page gets no databases. */
export const MAY_NOT_STORE =
  "Prohlížeč téhle stránce nedovoluje ukládat data. Povol jí cookies a data stránek a načti ji znovu.";

/** Whether settings outlive the page. */
export function keepsSettings(): boolean {
  const name = "trelmo-probe";
  const kept = writeSetting(name, "1");
  removeSetting(name);
  return kept;
}

export function removeSetting(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // As above.
  }
}
