/** What the workshop tells the user about, and when it had better keep quiet. */
import { isRecord } from "../../core/model/checks.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import { readFields, writeSetting } from "../../core/platform/key-value.ts";
import { askHost, nativeHost } from "../../core/platform/native-host.ts";

const PREFS_KEY = "trelmo-notif-prefs-v1";

/** The Android app reads the first four: which notifications of printer apps it is to watch. */
const DEFAULTS = {
  captureEnabled: false,
  captureDone: true,
  captureFail: true,
  brands: { anycubic: true, bambu: true, prusa: true, creality: true, elegoo: true, klipper: true },
  notifyCapturedPrint: true,
  notifyEmptySpool: true,
  notifyLowSpool: true,
  notifyMaintenance: true,
  notifyDrying: false,
  notifyPendingQuotes: false,
  quietEnabled: false,
  quietStart: "22:00",
  quietEnd: "07:00",
};

export type NotificationPrefs = typeof DEFAULTS;

export interface WorkshopAlert {
  /** The preference that allows it. */
  readonly pref: keyof NotificationPrefs & `notify${string}`;
  readonly title: string;
  readonly body: string;
  /** The subject, such as "low-" and a spool's id. */
  readonly kind: string;
}

export function loadNotifPrefs(): NotificationPrefs {
  const stored = readFields(PREFS_KEY);
  const brands = isRecord(stored.brands) ? stored.brands : {};
  return { ...DEFAULTS, ...stored, brands: { ...DEFAULTS.brands, ...brands } };
}

/** Keeps the preferences, also in the Android app, which watches other apps by them. False when this device refuses. */
export function saveNotifPrefs(prefs: NotificationPrefs): boolean {
  const text = JSON.stringify(prefs);
  askHost((host) => host.saveNotificationPrefs?.(text));
  return writeSetting(PREFS_KEY, text);
}

/**
 * Tells the user through the Android app or the browser. False when neither can show it now; what the person wants to hear
 * nothing of needs no second try. Never fails.
 */
export function maybeSendWorkshopAlert(alert: WorkshopAlert): boolean {
  const prefs = loadNotifPrefs();
  if (!prefs[alert.pref] || inQuietHours(prefs, new Date())) return true;
  const [title, body] = [inLanguage(alert.title), inLanguage(alert.body)];
  try {
    const host = nativeHost();
    if (host?.sendLocalNotification) host.sendLocalNotification(title, body, alert.kind);
    else if (globalThis.Notification?.permission === "granted") new Notification(title, { body });
    else return false;
    return true;
  } catch {
    // The notice on the page says the same.
    return false;
  }
}

/**
 * Browsers on Android have notifications, but not for pages. They refuse them before they look at what is to be shown; others
 * refuse a function as data, with an error of its own kind. So nothing is shown in either case.
 */
export function canBrowserNotify(): boolean {
  try {
    return Boolean(new Notification("", { data: canBrowserNotify }));
  } catch (error) {
    return error instanceof DOMException;
  }
}

type QuietHours = Pick<NotificationPrefs, "quietEnabled" | "quietStart" | "quietEnd">;

export function inQuietHours({ quietEnabled, quietStart, quietEnd }: QuietHours, time: Date): boolean {
  const start = minutes(quietStart) ?? 22 * 60;
  const end = minutes(quietEnd) ?? 7 * 60;
  const now = time.getHours() * 60 + time.getMinutes();
  if (!quietEnabled || start === end) return false;
  // A night goes past midnight.
  return start < end ? start <= now && now < end : start <= now || now < end;
}

/** Minutes after midnight of "22:00". */
function minutes(text: string): number | undefined {
  const [, hours, rest] = /^\s*(\d+):(\d+)\s*$/.exec(text) ?? [];
  return hours === undefined ? undefined : Number(hours) * 60 + Number(rest);
}
