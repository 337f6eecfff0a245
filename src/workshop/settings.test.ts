import { readFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import { loadExtras, saveExtras, withExtra } from "../core/store/extras.ts";
import { addCapturedPrint, getAllCapturedPrints } from "./captured/captured-prints.ts";
import { inQuietHours, loadNotifPrefs } from "./notifications/notifications.ts";
import { dryingReminder } from "./notifications/reminders.ts";
import { adoptSupplier, DEFAULT_PROFILE, loadProfile, saveProfileStorage, soundProfile, withPatch } from "./profile.ts";

const stored = new Map<string, string>();
vi.stubGlobal("localStorage", {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => stored.set(key, value),
});
beforeEach(() => {
  stored.clear();
  vi.stubGlobal("window", new EventTarget());
});

test("the profile keeps fields that it doesn't know, and takes over the first version's rates", () => {
  stored.set("trelmo-print-defaults", '{"kwh": "6.5", "labor": "hodně"}');
  expect(loadProfile()).toMatchObject({ kwh: 6.5, labor: 0, minQty: 1, currency: "CZK" });
  stored.set("trelmo-print-profile", '{"vatRate": 21, "shopName": "Dílna"}');
  expect(loadProfile()).toMatchObject({ vatRate: 21, shopName: "Dílna", kwh: 0, minQty: 1 });
  stored.set("trelmo-print-profile", JSON.stringify({ ...DEFAULT_PROFILE, later: [1] }));
  saveProfileStorage({ ...loadProfile(), note: "Děkujeme" }, loadProfile());
  saveProfileStorage({ ...DEFAULT_PROFILE, ...soundProfile({ note: "Ze zálohy", later: [2] }) });
  expect(JSON.parse(stored.get("trelmo-print-profile") ?? "")).toMatchObject({ later: [2], note: "Ze zálohy" });
  stored.set("trelmo-print-profile", "{");
  expect(loadProfile()).toMatchObject({ kwh: 0, shopName: "" });
});

test("the supplier that an earlier version kept on one device goes to the card, once", () => {
  stored.set(
    "trelmo-quote-studio-v1",
    '{"supplier": {"shopAddress": "Dlouhá 1", "shopId": "IČO 1", "shopName": "U Anny"}}',
  );
  stored.set("trelmo-print-profile", '{"shopName": "Dílna", "shopId": ""}');
  adoptSupplier();
  expect(loadProfile()).toMatchObject({ shopName: "Dílna", shopAddress: "Dlouhá 1", shopId: "" });
});

test.each([
  ["22:00", "07:00", "23:30", true],
  ["22:00", "07:00", "06:59", true],
  ["22:00", "07:00", "07:00", false],
  ["večer", "07:00", "21:59", false],
  ["08:00", "12:00", "08:00", true],
  ["08:00", "12:00", "12:00", false],
  ["08:00", "08:00", "08:00", false],
])("quiet from %s to %s: at %s %s", (quietStart, quietEnd, time, expected) => {
  const prefs = { quietEnabled: true, quietStart, quietEnd };
  expect(inQuietHours(prefs, new Date(`2026-01-01T${time}`))).toBe(expected);
});

test("missing notification preferences are the usual ones", () => {
  stored.set("trelmo-notif-prefs-v1", '{"notifyLowSpool": false, "brands": {"prusa": false}}');
  expect(loadNotifPrefs()).toMatchObject({ notifyLowSpool: false, notifyEmptySpool: true });
  expect(loadNotifPrefs().brands).toMatchObject({ prusa: false, klipper: true });
});

test("every notification has its tick in the settings", () => {
  const form = readFileSync(join(import.meta.dirname, "notifications/notifications.html"), "utf8");
  const switches = Object.entries(loadNotifPrefs()).filter(([, value]) => typeof value === "boolean");
  expect(switches.filter(([name]) => !form.includes(`name="${name}"`))).toEqual([]);
});

test("an extra item takes the place of its namesake, and orders go on finding it", () => {
  saveExtras(withExtra([], { name: "Magnet", priceCents: 500, stock: null }));
  saveExtras(withExtra(loadExtras(), { name: "Šroub", priceCents: 100, stock: 20 }));
  const [, magnet] = loadExtras();
  const items = withExtra(loadExtras(), { name: "MAGNET", priceCents: 600, stock: 3 });
  expect(items.map(({ name }) => name)).toEqual(["MAGNET", "Šroub"]);
  expect(items[0]?.id).toBe(magnet?.id);
});

test.each([
  ["PLA", 1, undefined, false],
  ["PETG", 0, undefined, false],
  ["PETG", 1, undefined, true],
  ["PETG", 1, "2026-01-02T12:00:00Z", false],
  ["PETG", 1, "2026-01-01T11:00:00Z", true],
])("%s, %d pieces, dried %s: a reminder to dry it: %s", (material, qty, driedAt, expected) => {
  const spool = { id: 1, label: "Cívka", material, qty, net: 1000, left: 500, priceCents: 0 };
  const reminder = dryingReminder([driedAt ? { ...spool, driedAt } : spool], new Date("2026-01-15T12:00:00Z"));
  expect(Boolean(reminder)).toBe(expected);
});

test("a captured print shows once, as the phone tells it, and the newest thirty samples are kept", () => {
  const host = {
    getCapturedPrints: () => '[{"id": "sim-31", "job": "Z telefonu", "createdAt": 99}, {"job": "Bez id"}]',
  };
  vi.stubGlobal("window", { TrelmoNative: host });
  for (let i = 1; i <= 31; i++) addCapturedPrint({ id: `sim-${i}`, createdAt: i });
  const prints = getAllCapturedPrints();
  expect(prints.map(({ id }) => id)).toEqual(Array.from({ length: 30 }, (_, i) => `sim-${31 - i}`));
  expect(prints[0]?.job).toBe("Z telefonu");
  host.getCapturedPrints = () => "{";
  expect(getAllCapturedPrints()).toHaveLength(30);
});

test("quotes that name no currency stay in the first one, however often the workshop changes it", () => {
  const euros = withPatch(DEFAULT_PROFILE, { currency: "EUR", shopName: "Dílna" });
  expect(euros).toEqual({ ...DEFAULT_PROFILE, currency: "EUR", shopName: "Dílna", firstCurrency: "CZK" });
  expect(withPatch(withPatch(euros, { currency: "CZK" }), { currency: "EUR" }).firstCurrency).toBe("CZK");
  expect(withPatch(DEFAULT_PROFILE, { currency: "CZK" })).toEqual(DEFAULT_PROFILE);
});
