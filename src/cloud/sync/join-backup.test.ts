import { afterEach, expect, test, vi } from "vitest";
import { collectLocal } from "../../../tests/local-records.ts";
import { trialDevice } from "../../../tests/trial-devices.ts";
import { on } from "../../core/platform/page-events.ts";
import { applyLocal } from "../../core/store/account-records.ts";
import { joinBackup } from "./join-backup.ts";

afterEach(() => {
  vi.unstubAllGlobals();
});

test("a backup gives back what is missing, takes nothing away, and what gives way to it is named", () =>
  trialDevice().on(async () => {
    const write = (set: object) => applyLocal(Object.entries(set).map(([key, value]) => ({ key, value })));
    for (const name of ["document", "window"]) vi.stubGlobal(name, new EventTarget());
    const notes: string[] = [];
    on("zelvorn:merge-notes", (found) => notes.push(...found.map(({ text }) => text)));
    const spool = { id: 5, label: "Černá", material: "PLA", net: 1000, left: 500, qty: 2, priceCents: 49_900, _mod: 5 };
    const [jana, petr] = [{ name: "Jana", phone: "777" }, { name: "Petr" }];
    const [magnet, screw] = [
      { id: "m", name: "Magnet", stock: 4 },
      { id: "s", name: "Šroub", stock: 9 },
    ];
    const order = { id: 7, job: { job: "Hák" }, _mod: 5 };
    const backup = {
      "s:spools:5": spool,
      "s:spools:6": { ...spool, id: 6 },
      "s:quotes:7": { ...order, documents: [{ number: "NA-2030-001" }] },
      "x:customers": [jana],
      "x:extras": [magnet],
      "x:quoteDesign": { accent: "#123456", iban: "" },
      "x:profile": { shopName: "U Jany" },
    };
    const uses = [{ by: 9, at: "2030-01-02T00:00:00.000Z", grams: 100 }];
    const documents = [{ number: "NA-2030-001" }, { number: "FA-2030-001" }];
    await write({
      "s:spools:5": { ...spool, label: "Černá matná", left: 400, uses, _mod: 9 },
      "s:quotes:7": { ...order, documents, _mod: 9 },
      "x:customers": [petr, { ...jana, phone: "778" }],
      "x:extras": [screw, magnet],
      "x:quoteDesign": { accent: "#123456", iban: "CZ65" },
    });

    await joinBackup(new Map([...Object.entries(backup), ["s:spools:8", undefined]]), {});
    expect(await collectLocal()).toEqual({
      "s:spools:5": { ...spool, left: 400, uses, _mod: 9 },
      "s:spools:6": backup["s:spools:6"],
      "s:quotes:7": { ...order, documents, _mod: 9 },
      "x:customers": [petr, jana],
      "x:extras": [screw, magnet],
      "x:quoteDesign": { accent: "#123456", iban: "CZ65" },
      "x:profile": backup["x:profile"],
    });
    expect(notes).toEqual([
      "Cívka „Černá“, název: platí „Černá“, na druhém místě bylo „Černá matná“.",
      "Zákazník „Jana“, telefon: platí „777“, na druhém místě bylo „778“.",
    ]);
  }));

test("a backup's wages, markups and currency stand, also where they are the usual ones; what it leaves empty takes nothing away", () =>
  trialDevice().on(async () => {
    for (const name of ["document", "window"]) vi.stubGlobal(name, new EventTarget());
    const notes: string[] = [];
    on("zelvorn:merge-notes", (found) => notes.push(...found.map(({ text }) => text)));
    const card = { shopName: "", currency: "CZK", kwh: 0, labor: 0, markup: 0 };
    const look = { accent: "#0f766e", iban: "", showQrPayment: false };
    const untouched = new Map<string, object>([
      ["x:profile", card],
      ["x:quoteDesign", look],
    ]);
    const spool = { id: 5, label: "Černá", priceCents: 2000, _mod: 5 };
    const write = (set: object) => applyLocal(Object.entries(set).map(([key, value]) => ({ key, value })));
    const entered = { ...look, accent: "#ff0000", iban: "CZ65", showQrPayment: true };
    for (const [currency, other] of [
      ["CZK", "CZK"],
      ["EUR", "CZK"],
      ["CZK", "EUR"],
    ]) {
      const backup = { "s:spools:5": spool, "x:profile": { ...card, currency, kwh: 7 }, "x:quoteDesign": look };
      await write({
        "s:spools:5": { ...spool, priceCents: 50_000 },
        "s:spools:6": { ...spool, id: 6, priceCents: 60_000 },
        "x:profile": { ...card, shopName: "U Jany", currency: other, labor: 77, markup: 300 },
        "x:quoteDesign": entered,
      });
      for (let time = 0; time < 2; time++) await joinBackup(new Map(Object.entries(backup)), { untouched });
      expect(await collectLocal()).toEqual({
        "s:spools:5": spool,
        "s:spools:6": { ...spool, id: 6, priceCents: currency === other ? 60_000 : 0 },
        "x:profile": { ...backup["x:profile"], shopName: "U Jany" },
        "x:quoteDesign": { ...entered, accent: look.accent },
      });
    }
    expect(notes).toEqual(
      expect.arrayContaining([
        "Karta dílny, přirážka: platí 0, na druhém místě bylo 300.",
        "Vzhled nabídek, barva akcentu: platí „#0f766e“, na druhém místě bylo „#ff0000“.",
        "Cívka „Černá“, cena: platí 20,00\u00a0€, na druhém místě bylo 500 v jiné měně. Zkontroluj to.",
        "Cívka „Černá“, cena: 600 bylo zadáno v jiné měně, než má teď dílna. Zadej to znovu.",
      ]),
    );
  }));
