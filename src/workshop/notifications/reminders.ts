/** What the workshop reminds of once a day: spools that were not dried for long, and quotes that wait for an end. */

import { MATERIALS } from "../../core/model/materials.ts";
import { spoolQty } from "../../core/model/stock-rules.ts";
import type { QuoteRecord, SpoolRecord } from "../../core/model/workshop-records.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { loadNotifPrefs, maybeSendWorkshopAlert, type WorkshopAlert } from "./notifications.ts";

const DRY_FOR_MS = 14 * 24 * 60 * 60 * 1000;

interface Records {
  readonly spools: readonly SpoolRecord[];
  readonly quotes: readonly QuoteRecord[];
}

export function checkPeriodicReminders({ spools, quotes }: Records): void {
  const now = new Date();
  remind("trelmo-dry-rem", dryingReminder(spools, now), now);
  remind("trelmo-quote-rem", quotesReminder(quotes), now);
}

/** The day counts as used even when the alert falls into the quiet hours, but not when nothing could show it. */
function remind(key: string, alert: WorkshopAlert | undefined, now: Date): void {
  const today = now.toISOString().slice(0, 10);
  if (!alert || !loadNotifPrefs()[alert.pref] || readSetting(key) === today) return;
  if (maybeSendWorkshopAlert(alert)) writeSetting(key, today);
}

export function dryingReminder(spools: readonly SpoolRecord[], now: Date): WorkshopAlert | undefined {
  const isDry = ({ driedAt }: SpoolRecord) => now.getTime() - Date.parse(driedAt ?? "") <= DRY_FOR_MS;
  const wet = spools.find((spool) => MATERIALS.get(spool.material)?.isThirsty && spoolQty(spool) > 0 && !isDry(spool));
  return (
    wet && {
      pref: "notifyDrying",
      title: "☀ Připomínka sušení filamentu",
      body: `${wet.label} (${wet.material}) nebyl přes 14 dní sušen.`,
      kind: "dry-reminder",
    }
  );
}

function quotesReminder(quotes: readonly QuoteRecord[]): WorkshopAlert | undefined {
  const open = quotes.filter(({ status }) => status === "sent" || status === "approved").length;
  if (!open) return undefined;
  return {
    pref: "notifyPendingQuotes",
    title: "📋 Otevřené cenové nabídky",
    body: `Neuzavřené nabídky (odeslané nebo schválené): ${open}.`,
    kind: "quote-reminder",
  };
}
