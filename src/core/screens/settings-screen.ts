/** The settings: tabs, the modelling preferences, and the switches that act at once. */
import { defaults } from "../model/preferences.ts";
import { recordForm } from "../platform/controls.ts";
import { openDialog } from "../platform/dialogs.ts";
import { byId, dialog, input } from "../platform/elements.ts";
import { DEVICE_SETTINGS } from "../platform/kept-by-device.ts";
import { readSetting, writeSetting } from "../platform/key-value.ts";
import { on, raise } from "../platform/page-events.ts";
import { APP_VERSION } from "../platform/release.ts";
import { defineTabs, markTabs } from "../platform/tabs.ts";
import type { Session } from "../session/session.ts";

interface SettingsScreenHost {
  session: Session;
  /** The preferences were saved: whoever shows them applies them. */
  applySettings(): void;
}

export function setupSettingsScreen({ session, applySettings }: SettingsScreenHost): void {
  async function save(): Promise<boolean> {
    const isSaved = await session.run(async () => {
      await session.saveSettings(enteredPreferences());
      applySettings();
      const status = byId("cad-settings-status");
      status.textContent = "✓ Nastavení modelování uloženo";
      status.classList.add("is-ok");
      session.toast("Nastavení uloženo");
      return true;
    });
    return isSaved === true;
  }

  for (const tab of tabs()) tab.onclick = () => showSettingsTab(tab.dataset.settingsTab);
  showSettingsTab("printers");
  // An account is what an unknown name most often meant.
  defineTabs("settings", (wanted) =>
    showSettingsTab([...tabs()].some(({ dataset }) => dataset.settingsTab === wanted) ? wanted : "sync"),
  );
  byId("open-privacy-dialog").onclick = () => openDialog(dialog("privacy-dialog"));
  byId("open-terms-dialog").onclick = () => openDialog(dialog("terms-dialog"));
  byId("app-version").textContent = APP_VERSION;
  setupReducedMotion();
  setupLowPower();
  const { follow } = recordForm("settings-form", () => shownPreferences(session.getSettings()), save);
  session.onShow("settings", follow);
}

const tabs = () => document.querySelectorAll<HTMLElement>("[data-settings-tab]");

function showSettingsTab(name: string | undefined): void {
  markTabs(tabs(), ({ dataset }) => dataset.settingsTab === name);
  for (const panel of document.querySelectorAll<HTMLElement>("[data-settings-panel]")) {
    panel.hidden = panel.dataset.settingsPanel !== name;
  }
}

type Control = HTMLInputElement | HTMLSelectElement;
const isTickBox = (control: Control): control is HTMLInputElement => control.type === "checkbox";

/** Each preference with its control; the default tells of which kind the value is. */
const controls = () =>
  Object.entries(defaults).map(([key, value]) => ({ key, value, control: byId(`setting-${key}`) as Control }));

const shownPreferences = (preferences: Readonly<Record<string, unknown>>) =>
  Object.fromEntries(
    controls().map(({ key, control }) => [
      control.id,
      isTickBox(control) ? preferences[key] === true : String(preferences[key]),
    ]),
  );

function enteredPreferences(): Record<string, unknown> {
  const read = (control: Control, kind: unknown) => {
    if (isTickBox(control)) return control.checked;
    if (typeof kind === "boolean") return control.value === "true";
    return typeof kind === "number" ? Number(control.value) : control.value;
  };
  return Object.fromEntries(controls().map(({ key, value, control }) => [key, read(control, value)]));
}

function setupReducedMotion(): void {
  const box = input("setting-reduced-motion");
  box.checked = readSetting(DEVICE_SETTINGS.reducedMotion) === "1";
  const apply = () => document.body.classList.toggle("reduced-motion", box.checked);
  box.addEventListener("change", () => {
    apply();
    writeSetting(DEVICE_SETTINGS.reducedMotion, box.checked ? "1" : "0");
  });
  apply();
}

/** The editor keeps this switch itself; its view menu has another one. */
function setupLowPower(): void {
  const box = input("setting-low-power");
  box.addEventListener("change", () => raise("trelmo:view-set", { lowPower: box.checked }));
  on("trelmo:view-state", ({ lowPower }) => {
    box.checked = lowPower;
  });
  raise("trelmo:view-request");
}
