/** The settings tab of the notifications: which ones, when not, and whether the device allows them. */
import "./notifications.css";
import { recordForm } from "../../core/platform/controls.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { askHost, nativeHost } from "../../core/platform/native-host.ts";
import { on } from "../../core/platform/page-events.ts";
import { setNotice } from "../notices.ts";
import { canBrowserNotify, loadNotifPrefs, type NotificationPrefs, saveNotifPrefs } from "./notifications.ts";

const BRAND = "brand_";

/** Returns what brings the form up to date. */
export function setupNotificationSettings(): () => void {
  const boxes = [...byId("notif-form").querySelectorAll<HTMLInputElement>("[type=checkbox]")];
  const fields = recordForm("notif-form", record, save);

  function record() {
    const prefs = loadNotifPrefs();
    const brands = Object.entries(prefs.brands).map(([brand, isWatched]) => [BRAND + brand, isWatched]);
    const ticks: Readonly<Record<string, unknown>> = { ...prefs, ...Object.fromEntries(brands) };
    const { quietStart, quietEnd } = prefs;
    return {
      ...Object.fromEntries(boxes.map(({ name }) => [name, ticks[name] === true])),
      quietStart: quietStart || "22:00",
      quietEnd: quietEnd || "07:00",
    };
  }

  function enteredPrefs(): NotificationPrefs {
    const ticks = boxes.map(({ name, checked }): [string, boolean] => [name, checked]);
    const brands = ticks.filter(([name]) => name.startsWith(BRAND));
    return {
      ...loadNotifPrefs(),
      ...Object.fromEntries(ticks.filter((tick) => !brands.includes(tick))),
      brands: {
        ...loadNotifPrefs().brands,
        ...Object.fromEntries(brands.map(([name, isWatched]) => [name.slice(BRAND.length), isWatched])),
      },
      quietStart: fields.text("quietStart") || "22:00",
      quietEnd: fields.text("quietEnd") || "07:00",
    };
  }

  function save() {
    const isKept = saveNotifPrefs(enteredPrefs());
    refreshNotifStatusUI();
    const refused = "Zařízení odmítlo nastavení uložit. Zkontroluj volné místo.";
    setNotice(isKept ? "✓ Nastavení notifikací uloženo." : refused, "notifications");
    return isKept;
  }

  button("notif-access").onclick = () => {
    if (nativeHost()?.openNotificationAccess) askHost((host) => host.openNotificationAccess?.());
    else {
      const elsewhere = "Číst oznámení umí jen aplikace pro Android. Povolíš to tam tímhle tlačítkem.";
      setNotice(elsewhere, "notifications");
    }
  };
  button("notif-allow").onclick = () => void askPermission();
  on("trelmo-resume", refreshNotifStatusUI);
  // An Android app that was installed anew hasn't heard of them.
  saveNotifPrefs(loadNotifPrefs());
  return () => {
    fields.follow();
    refreshNotifStatusUI();
  };
}

/** The Android app answers by coming back to the foreground. */
async function askPermission() {
  if (nativeHost()?.requestPostNotificationsPermission) {
    askHost((host) => host.requestPostNotificationsPermission?.());
    return;
  }
  await globalThis.Notification?.requestPermission().catch(() => {});
  refreshNotifStatusUI();
}

function refreshNotifStatusUI(): void {
  const capture = captureState();
  showState("notif-capture-state", capture);
  button("notif-access").textContent = capture.isOn ? "Spravovat oprávnění v Androidu" : "Povolit přístup k oznámením";
  const posting = postingState();
  showState("notif-post-state", posting);
  button("notif-allow").hidden = posting.isOn || !posting.canAsk;
}

interface State {
  readonly text: string;
  readonly isOn: boolean;
}

function showState(id: string, { text, isOn }: State): void {
  byId(id).textContent = text;
  byId(id).classList.toggle("is-ok", isOn);
}

function captureState(): State {
  if (!nativeHost()?.isNotificationAccessEnabled) {
    return { text: "○ Sledování oznámení funguje v Android aplikaci (tady můžeš vše vyzkoušet)", isOn: false };
  }
  return askHost((host) => host.isNotificationAccessEnabled?.())
    ? { text: "● Aktivní — Android oprávnění pro čtení oznámení uděleno", isOn: true }
    : { text: "○ Neaktivní — povol přístup k oznámením v Androidu", isOn: false };
}

function postingState(): State & { readonly canAsk: boolean } {
  if (nativeHost()?.hasPostNotificationsPermission) {
    return askHost((host) => host.hasPostNotificationsPermission?.())
      ? { text: "● Oznámení Zelvornu povolena", isOn: true, canAsk: true }
      : { text: "○ Oznámení Zelvornu zatím nejsou povolena", isOn: false, canAsk: true };
  }
  if (!canBrowserNotify()) return { text: "○ Tenhle prohlížeč oznámení ukázat neumí", isOn: false, canAsk: false };
  return Notification.permission === "granted"
    ? { text: "● Oznámení prohlížeče povolena", isOn: true, canAsk: true }
    : { text: "○ Oznámení prohlížeče nejsou povolena", isOn: false, canAsk: true };
}
