import { openDB } from "idb";
import { expect, test } from "vitest";
import { collectLocal } from "../../../tests/local-records.ts";
import { trialDevice } from "../../../tests/trial-devices.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { applyLocal } from "../../core/store/account-records.ts";
import { readSecret, writeSecret } from "../../core/store/secrets.ts";
import { clearAccount, copyAside, copyBack, forgetAside } from "../../core/store/set-aside.ts";
import { keepWork, keptWork } from "../../core/store/unfinished-work.ts";

const setAside = (owner: string) => copyAside(owner).then(() => clearAccount());
const takeBack = (owner: string) => copyBack(owner).then(() => forgetAside(owner));

/** Everything that lies on the device, but for what waits for its owner. */
async function stored(): Promise<string[]> {
  const found = Array.from({ length: localStorage.length }, (_, place) => String(localStorage.key(place)));
  for (const { name = "" } of await indexedDB.databases()) {
    if (/^zelvorn-(put|set)-aside$/.test(name)) continue;
    const db = await openDB(name);
    for (const store of db.objectStoreNames)
      for (const key of await db.getAllKeys(store)) found.push(`${name}/${store}/${key}`);
    db.close();
  }
  return found.sort();
}

test("what an earlier version of the app has put aside comes back, too, and that version can still be used", () =>
  trialDevice().on(async () => {
    const spool = { id: 42, label: "Černá", _mod: 5 };
    const aside = await openDB("zelvorn-set-aside", 1, { upgrade: (db) => void db.createObjectStore("rows") });
    await aside.put("rows", spool, ["anna", 1, "spools", 42]);
    await aside.put("rows", "Držák", ["anna", 0, "settings", ["versions", "a"]]);
    await aside.put("rows", '{"shopName":"U Anny"}', ["anna", "setting", "trelmo-print-profile"]);
    await aside.put("rows", null, ["anna", "setting", "trelmo-extras"]);
    aside.close();
    await takeBack("anna");
    expect(await collectLocal()).toEqual({ "s:spools:42": spool, "x:profile": { shopName: "U Anny" } });
    expect(await stored()).toContain("nubrix/settings/versions,a");
    await setAside("anna");
    const again = await openDB("zelvorn-set-aside", 1);
    expect(await again.count("rows")).toBe(0);
    again.close();
  }));

test("whatever one person has on the device makes way for another one, and comes back whole", () =>
  trialDevice().on(async () => {
    const times = { createdAt: "2030-01-01T12:00:00.000Z", updatedAt: "2030-01-01T12:00:00.000Z" };
    const document = { bodies: [], photoDraft: null };
    const records = {
      "p:a": { id: "a", name: "Krabička", parentId: null, ...times, document },
      "l:i": { id: "i", name: "Šroub", tags: [], savedAt: times.createdAt, document },
      "s:spools:42": { id: 42, label: "Černá", _mod: 5 },
      "x:profile": { shopName: "U Anny" },
    };
    const write = (set: object) => applyLocal(Object.entries(set).map(([key, value]) => ({ key, value })));
    for (const name of Object.values(DEVICE_SETTINGS)) localStorage.setItem(name, "1");
    const ofDevice = ["nubrix/settings/madeAt", "trelmo-secrets/keys/device", ...Object.values(DEVICE_SETTINGS)].sort();
    await write(records);
    await keepWork(["comment", "a"], "Novákovi dát slevu");
    await writeSecret("printer-key", "tajný");
    // Of a version of the app that nobody has written yet.
    localStorage.setItem("trelmo-something-new", "Anna");
    const database = await openDB("zelvorn-new", 1, { upgrade: (db) => void db.createObjectStore("rows") });
    await database.put("rows", "Anna", "name");
    database.close();
    const before = [await stored(), await collectLocal()];

    await setAside("anna");
    expect([await stored(), await collectLocal()]).toEqual([ofDevice, {}]);
    await takeBack("boris");
    expect(await stored()).toEqual(ofDevice);
    await write({ "s:spools:7": { id: 7, label: "Borisova", _mod: 5 } });
    await setAside("boris");
    await takeBack("anna");
    expect([await stored(), await collectLocal()]).toEqual(before);
    expect([await keptWork(["comment", "a"]), await readSecret("printer-key")]).toEqual([
      "Novákovi dát slevu",
      "tajný",
    ]);
    await setAside("boris");
    await takeBack("anna");
    expect(await stored()).toEqual(ofDevice);
  }));
