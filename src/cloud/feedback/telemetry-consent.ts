/** Asks once whether usage and errors may be reported, and keeps the switch for it in the settings. */
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { input } from "../../core/platform/elements.ts";
import { keepsSettings, readSetting } from "../../core/platform/key-value.ts";
import type { Session } from "../../core/session/session.ts";
import {
  flushTelemetry,
  isTelemetryEnabled,
  OPT_KEY,
  setTelemetryEnabled,
  trackError,
  trackEvent,
} from "./telemetry.ts";
import { onUncaught } from "./uncaught.ts";

/** By then the person knows what the app is. */
const ASK_AFTER_MS = 45_000;
const ASK_AGAIN_MS = 20_000;

export function setupTelemetry({ onShow, toast }: Pick<Session, "onShow" | "toast">): void {
  // Can be registered before there is any consent, because `trackError` itself drops everything
  // until the switch is on.
  onUncaught(({ kind, message, stack }) => trackError(kind, message, stack));
  // Waiting events live only in memory and would be lost with the page, so they are sent as soon
  // as it is hidden, without waiting for their timer.
  document.addEventListener("visibilitychange", () => {
    if (document.hidden) flushTelemetry();
  });
  window.addEventListener("pagehide", flushTelemetry);
  // Counts only if consent was given in an earlier run. For somebody who agrees to the question
  // below, the same event is tracked there instead.
  trackEvent("app_open");

  const box = input("telemetry-toggle");
  const showConsent = () => {
    box.checked = isTelemetryEnabled();
  };
  box.onchange = () => {
    setTelemetryEnabled(box.checked);
    toast(box.checked ? "Anonymní hlášení pádů zapnuto." : "Anonymní hlášení pádů vypnuto.");
  };
  showConsent();
  // The setting may have changed since the box was drawn, so it is read again whenever the
  // settings are shown.
  onShow("settings", showConsent);

  // Null means that no answer is stored. A refusal is stored as "0", so it counts as an answer and
  // ends the asking.
  async function askForConsent() {
    // The switch in the settings may have answered meanwhile.
    if (readSetting(OPT_KEY) !== null) return;
    // Another dialog is not interrupted: the question tries again every 20 seconds until none is
    // open.
    if (document.querySelector("dialog[open]")) return askLater(ASK_AGAIN_MS);
    const agreed = await trelmoAsk(
      "Pomoct vylepšovat Zelvorn?",
      "Aplikace může anonymně posílat, které funkce používáš a jaké chyby nastaly. Bez jména, hesla, projektů a IP adresy. Změnit to můžeš kdykoli v Nastavení → Účet.",
      "Povolit",
    );
    setTelemetryEnabled(agreed);
    showConsent();
    if (agreed) trackEvent("app_open");
  }
  const askLater = (delay: number) => {
    setTimeout(() => void askForConsent(), delay);
  };
  if (readSetting(OPT_KEY) === null && !navigator.webdriver && keepsSettings()) askLater(ASK_AFTER_MS);
}
