/**
 * Tells the service which features are used and which errors happen: only after the person has agreed, and without
 * anything that says who they are.
 */
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { type AppHost, appHost } from "../../core/platform/native-host.ts";
import { APP_VERSION } from "../../core/platform/release.ts";
import { api } from "../server-request.ts";
import { withoutTexts } from "./without-texts.ts";

interface TelemetryEvent {
  kind: "event" | "error";
  event: string;
  meta: Readonly<Record<string, unknown>>;
  at: number;
}

export const OPT_KEY = "trelmo-telemetry-enabled-v1";
const ANON_KEY = "trelmo-anon-client-v1";

/** Events may travel together; errors matter sooner. */
const EVENT_DELAY_MS = 4000;
const ERROR_DELAY_MS = 1500;
const BATCH = 25;
const REPORTED_ERRORS = 40;

let queue: TelemetryEvent[] = [];
let flushing: ReturnType<typeof setTimeout> | undefined;
const reported = new Set<string>();

export const isTelemetryEnabled = (): boolean => readSetting(OPT_KEY) === "1";
export const setTelemetryEnabled = (enabled: boolean): boolean => writeSetting(OPT_KEY, enabled ? "1" : "0");

/** Counts one use of a feature. `meta` is a small record of plain values: never a name or a text of the person's own. */
export function trackEvent(event: string, meta: Readonly<Record<string, unknown>> = {}): void {
  if (isTracking()) track({ kind: "event", event: event.slice(0, 64), meta }, EVENT_DELAY_MS);
}

/** Each error is reported once; after many others it may come again. */
export function trackError(kind: string, message: string, stack = ""): void {
  const text = withoutTexts(message).slice(0, 400);
  const key = `${kind}:${text}`;
  if (!isTracking() || !text || reported.has(key)) return;
  reported.add(key);
  if (reported.size > REPORTED_ERRORS) reported.clear();
  const meta = { message: text, stack: withoutTexts(stack).slice(0, 900) };
  track({ kind: "error", event: kind.slice(0, 32), meta }, ERROR_DELAY_MS);
}

/** Nobody uses an app under automated control. */
const isTracking = (): boolean => isTelemetryEnabled() && !navigator.webdriver;

function track(event: Omit<TelemetryEvent, "at">, delay: number): void {
  queue.push({ ...event, at: Date.now() });
  // A flush that is already due takes this one along.
  if (flushing) return;
  flushing = setTimeout(() => {
    flushing = undefined;
    flushTelemetry();
  }, delay);
}

/** Sends what has waited longest. A batch that fails is lost, and nobody is bothered. */
export function flushTelemetry(): void {
  if (!queue.length || !isTelemetryEnabled() || !navigator.onLine) return;
  const events = queue.slice(0, BATCH);
  queue = queue.slice(BATCH);
  const json = { clientId: clientId(), version: APP_VERSION, platform: platform(), events };
  api("/telemetry", { method: "POST", json, keepalive: true }).catch(() => {});
}

/** A random name for this device, which leads to nobody. */
function clientId(): string {
  const known = readSetting(ANON_KEY);
  if (known) return known;
  const bytes = crypto.getRandomValues(new Uint8Array(8));
  const made = [...bytes].map((byte) => byte.toString(16).padStart(2, "0")).join("");
  return writeSetting(ANON_KEY, made) ? made : "ephemeral";
}

const PLATFORMS: Record<AppHost, string> = {
  android: "android",
  windows: "windows-pc",
  linux: "linux-pc",
  browser: "desktop-web",
};

function platform(): string {
  const host = appHost();
  return host === "browser" && /android|iphone|ipad/i.test(navigator.userAgent) ? "mobile-web" : PLATFORMS[host];
}
