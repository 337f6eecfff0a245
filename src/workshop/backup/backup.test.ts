import { expect, test } from "vitest";
import { checkedRecords } from "./sound-records.ts";
import { backupText, readWorkshopBackup } from "./workshop-backup.ts";

const spool = { id: 5, _mod: 1, label: "PLA", material: "PLA", net: 1000, left: 500, priceCents: 100, later: "kept" };
const document = { bodies: [], photoDraft: null };
const time = "2026-01-01T10:00:00.000Z";
const project = { id: "a", name: "Box", parentId: null, createdAt: time, updatedAt: time, document };

test("a workshop comes back from its backup as it was", () => {
  const settings = { spools: [spool], profile: { shopName: "Dílna" }, quoteDesign: { accent: "#123456" } };
  const backup = { ...settings, printers: [], quotes: [], prints: [] };
  const customers = [{ name: "Jana Malá", email: "", phone: "777 123 456", address: "", ico: "", later: "kept" }];
  const extras = [
    { id: "m", name: "Magnet", priceCents: 350, stock: 4, uses: [{ by: 7, at: time, count: 2 }], later: "kept" },
  ];
  const numbers = { counters: { "FA-2026": 7 }, papers: { a: { number: "FA-2026-007", at: time } } };
  const read = (file: typeof backup) => Object.fromEntries(readWorkshopBackup(JSON.parse(backupText(file))));
  const records = { "s:spools:5": spool, "x:profile": settings.profile, "x:quoteDesign": settings.quoteDesign };
  expect(read(backup)).toEqual(records);
  expect(read({ ...backup, ...{ customers, extras, numbers } })).toEqual({
    ...records,
    "x:customers": customers,
    "x:extras": extras,
    "x:documentNumbers": numbers.counters,
    "x:papers": numbers.papers,
  });
  const damaged = {
    customers: [{ name: "Jana" }, { phone: "777" }],
    extras: [{ name: "Šroub", stock: "2", uses: [7] }],
  };
  expect(read({ ...backup, ...damaged })).toMatchObject({
    "x:customers": [{ name: "Jana", phone: "" }],
    "x:extras": [{ name: "Šroub", priceCents: 0, stock: null }],
  });
});

test.each([
  [{ format: "trelmo-print-workshop" }],
  [{ format: "trelmo-print-workshop", spools: [], quotes: {} }],
  [{ format: "trelmo-print-workshop", spools: [spool, "PLA"] }],
  [{ format: "trelmo-print-workshop", spools: [{ ...spool, id: "5" }] }],
  [{ format: "trelmo-full-backup", spools: [] }],
])("a damaged file is refused before anything is replaced: %j", (file) => {
  expect(() => readWorkshopBackup(file)).toThrow("Soubor není platná záloha dílny Zelvorn.");
});

test("a full backup gives back what is sound, and tells what is damaged", async () => {
  const records = {
    "p:a": project,
    "p:b": { ...project, id: "b", document: {} },
    "p:c": project,
    "l:a": { id: "a", name: 'Box {1}, "velký" \\', tags: ["krabička", "}"], savedAt: time, document },
    "l:b": { id: "b", name: "Box", savedAt: time, document },
    "s:spools:5": { ...spool, dryLog: "včera", hex: 7, calibration: { nozzle: 210, bed: [] } },
    "s:spools:6": spool,
    "s:rolls:5": spool,
    "x:profile": { shopName: "Dílna" },
    "x:quoteDesign": "modrá",
    "x:customers": [{ name: "Jana" }],
    "y:new": 1,
  };
  for (const indent of [0, 2]) {
    const text = JSON.stringify({ format: "trelmo-full-backup", version: 1, savedAt: time, records }, null, indent);
    const found = new Map<string, unknown>();
    for await (const [key, record] of checkedRecords(new Blob([text]))) found.set(key, record);
    const sound = [...found].filter(([, record]) => record !== undefined).map(([key]) => key);
    expect(sound).toEqual(["p:a", "l:a", "s:spools:5", "x:profile", "x:customers"]);
    expect(found.get("l:a")).toEqual(records["l:a"]);
    expect(found.get("s:spools:5")).toEqual({ ...spool, calibration: { nozzle: 210 } });
    expect(found.size - sound.length).toBe(5);
  }
  const broken = new Blob([JSON.stringify({ format: "trelmo-full-backup", records }).slice(0, -2)]);
  const readAll = async () => {
    for await (const _ of checkedRecords(broken));
  };
  await expect(readAll()).rejects.toThrow();
});
