import { expect, test } from "vitest";
import { trialDevice } from "../../../tests/trial-devices.ts";
import { applyLocal, collectLocal } from "../../core/store/local-record-set.ts";
import { isInUse, setAside, takeBack } from "../../core/store/set-aside.ts";
import { isSomebodyElse, type Owner } from "./device-owner.ts";

test.each<[string, Owner, Owner, boolean]>([
  ["the same account again", { account: "a", user: "Anna" }, { account: "a", user: "" }, false],
  ["a second account of one person", { account: "a", user: "Anna" }, { account: "b", user: " anna" }, false],
  ["another person", { account: "a", user: "Anna" }, { account: "b", user: "Boris" }, true],
  ["another account without a name", { account: "a", user: "" }, { account: "b", user: "" }, true],
])("whose data lie on the device: %s", (_, before, next, isOther) => {
  expect(isSomebodyElse(before, next)).toBe(isOther);
});

test("what one person has on the device makes way for another one, and comes back whole", () =>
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
    expect(await isInUse()).toBe(false);
    await write(records);
    const before = await collectLocal();
    expect(Object.keys(before)).toEqual(Object.keys(records));

    expect(await setAside("anna")).toEqual(expect.arrayContaining(Object.keys(records)));
    expect([await isInUse(), await collectLocal()]).toEqual([false, {}]);
    expect(await takeBack("boris")).toEqual([]);
    await write({ "s:spools:7": { id: 7, label: "Borisova", _mod: 5 } });
    await setAside("boris");
    expect(await takeBack("anna")).toEqual(expect.arrayContaining(Object.keys(records)));
    expect(await collectLocal()).toEqual(before);
    expect(await takeBack("anna")).toEqual([]);
  }));
