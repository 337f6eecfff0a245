import { describe, expect, test } from "vitest";
import { decryptRecord, encryptRecord } from "../sync/record-blob.ts";
import { generateKey, keyFromLogin, normalizeKey } from "./account-key.ts";
import { authToken, keyMaterial, recordId } from "./key-material.ts";

const KEY = "KX-B1FBZ5-7VFT37-MM6S9Q-PW26KF";

/** Worked out by an independent program. If one of these fails, the code is wrong: every account depends on them. */
describe("what every device of an account must agree on, today and in ten years", () => {
  test("the key of a name and a password, however the name is written", async () => {
    expect(await keyFromLogin("Žaneta", "tři dlouhá slova")).toBe(KEY);
    expect(await keyFromLogin("  z\u030Caneta ", "tři dlouhá slova")).toBe(KEY);
    expect(await keyFromLogin("Žaneta", "Tři dlouhá slova")).not.toBe(KEY);
  });

  test("the token, the record id and an encrypted record", async () => {
    const material = await keyMaterial(KEY);
    const id = "SC2eICNTVDZPS4V-XmKkRMWtkIrjTqOl";
    const blob =
      "AAECAwQFBgcICQoL5FV/bkNPS86CvGtKfFL/55FmygjdPA7hmP+LL9/oKCE0PfaakDJFqpaH8RsEFW09Kkh9VL9P/s0JtMiYqX6LhFyuj0kU3Q7A8E8pjhq2ltXQO2FZEw==";
    expect(await authToken(KEY)).toBe("KX-K6J1VN-KHRA2X-75NBXQ-TPD3AZ");
    expect(await recordId(material, "s:spools:42")).toBe(id);
    expect(await decryptRecord(material, id, blob)).toEqual({ k: "s:spools:42", v: { id: 42, label: "Černá" } });
  });
});

test.each([
  [KEY, KEY],
  ["kx b1fbz5 7vft37 mm6s9q pw26kf", KEY],
  ["  B1FBZ57VFT37MM6S9QPW26KF\n", KEY],
  ["KX-BIFBZ5-7VFT37-MM6S9Q-PW26KF", KEY],
  ["KX-B1FBZ5-7VFT37-MM6S9Q-PW26K", ""],
  ["KX-B1FBZ5-7VFT37-MM6S9Q-PW26KU", ""],
  ["tři dlouhá slova", ""],
])("%j typed as a key means %j", (typed, key) => expect(normalizeKey(typed)).toBe(key));

test("a new key is one that can be typed back", () => {
  const key = generateKey();
  expect(normalizeKey(key)).toBe(key);
  expect(generateKey()).not.toBe(key);
});

describe("an encrypted record", () => {
  const value = { id: 7, note: "příliš žluťoučký".repeat(5000) };

  test("looks different every time and reads back the same", async () => {
    const material = await keyMaterial(KEY);
    const id = await recordId(material, "p:7");
    const blobs = await Promise.all([1, 2].map(() => encryptRecord(material, id, "p:7", value)));
    expect(blobs[0]).not.toBe(blobs[1]);
    for (const blob of blobs) expect(await decryptRecord(material, id, blob)).toEqual({ k: "p:7", v: value });
  });

  test("is refused under another name, another key, or altered", async () => {
    const material = await keyMaterial(KEY);
    const stranger = await keyMaterial(generateKey());
    const id = await recordId(material, "p:7");
    const other = await recordId(material, "p:8");
    const blob = await encryptRecord(material, id, "p:7", value);
    const unreadable = /nejdou rozšifrovat/;
    await expect(decryptRecord(material, other, blob)).rejects.toThrow(unreadable);
    await expect(decryptRecord(stranger, id, blob)).rejects.toThrow(unreadable);
    await expect(decryptRecord(material, id, (blob[0] === "A" ? "B" : "A") + blob.slice(1))).rejects.toThrow(
      unreadable,
    );
    await expect(decryptRecord(material, id, "to není blob")).rejects.toThrow(unreadable);
    const misnamed = await encryptRecord(material, other, "p:7", value);
    await expect(decryptRecord(material, other, misnamed)).rejects.toThrow("Poškozený záznam synchronizace.");
  });
});
