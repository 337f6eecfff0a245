import { expect, test } from "vitest";
import { checkedBackup } from "./full-backup.ts";
import { backupText, readWorkshopBackup } from "./workshop-backup.ts";

const spool = { id: 5, _mod: 1, label: "PLA", material: "PLA", net: 1000, left: 500, priceCents: 100, later: "kept" };
const document = { bodies: [], photoDraft: null };
const time = "2026-01-01T10:00:00.000Z";
const project = { id: "a", name: "Box", parentId: null, createdAt: time, updatedAt: time, document };

test("a workshop comes back from its backup as it was", () => {
  const lists = { spools: [spool], printers: [], quotes: [], prints: [] };
  const settings = { ...lists, profile: { shopName: "Dílna" }, quoteDesign: { accent: "#123456" } };
  const customers = [{ name: "Jana Malá", email: "", phone: "777 123 456", address: "", ico: "", later: "kept" }];
  const extras = [
    { id: "m", name: "Magnet", priceCents: 350, stock: 4, uses: [{ by: 7, at: time, count: 2 }], later: "kept" },
  ];
  const numbers = { counters: { "FA-2026": 7 }, papers: { a: { number: "FA-2026-007", at: time } } };
  for (const backup of [settings, { ...settings, customers, extras, numbers }]) {
    expect(readWorkshopBackup(JSON.parse(backupText(backup)))).toEqual(backup);
  }
  const damaged = {
    ...settings,
    customers: [{ name: "Jana" }, { phone: "777" }],
    extras: [{ name: "Šroub", stock: "2", uses: [7] }],
  };
  expect(readWorkshopBackup(JSON.parse(backupText(damaged as never)))).toMatchObject({
    customers: [{ name: "Jana", phone: "" }],
    extras: [{ name: "Šroub", priceCents: 0, stock: null }],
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

test("a full backup gives back what is sound, and counts what is damaged", () => {
  const { records, damaged } = checkedBackup({
    "p:a": project,
    "p:b": { ...project, id: "b", document: {} },
    "p:c": project,
    "l:a": { id: "a", name: "Box", tags: ["krabička"], savedAt: time, document },
    "l:b": { id: "b", name: "Box", savedAt: time, document },
    "s:spools:5": { ...spool, dryLog: "včera", hex: 7, calibration: { nozzle: 210, bed: [] } },
    "s:spools:6": spool,
    "s:rolls:5": spool,
    "x:profile": { shopName: "Dílna" },
    "x:quoteDesign": "modrá",
    "x:customers": [{ name: "Jana" }],
    "y:new": 1,
  });
  expect(records.map(({ key }) => key)).toEqual(["p:a", "l:a", "s:spools:5", "x:profile", "x:customers"]);
  expect(records[2]?.value).toEqual({ ...spool, calibration: { nozzle: 210 } });
  expect(damaged).toBe(5);
});
