/**
 * Secrets of this device, such as a printer's key: encrypted with a key that the browser uses but never gives away. They are
 * in no backup and go to no other device.
 */
import type { DBSchema } from "idb";
import { openDatabase } from "./lost-databases.ts";

interface SecretsSchema extends DBSchema {
  keys: { key: string; value: CryptoKey };
  secrets: { key: string; value: { iv: Uint8Array<ArrayBuffer>; data: ArrayBuffer } };
}

const DEVICE_KEY = "device";

async function withStore<Result>(act: (db: Awaited<ReturnType<typeof open>>) => Promise<Result>): Promise<Result> {
  const db = await open();
  try {
    return await act(db);
  } finally {
    db.close();
  }
}

const open = () =>
  openDatabase<SecretsSchema>("trelmo-secrets", 1, {
    upgrade(db) {
      db.createObjectStore("keys");
      db.createObjectStore("secrets");
    },
  });

/** An empty text when there is none. */
export const readSecret = (name: string): Promise<string> =>
  withStore(async (db) => {
    const [key, stored] = await Promise.all([db.get("keys", DEVICE_KEY), db.get("secrets", name)]);
    if (!key || !stored) return "";
    return new TextDecoder().decode(await crypto.subtle.decrypt({ name: "AES-GCM", iv: stored.iv }, key, stored.data));
  });

/** An empty text removes the secret. */
export const writeSecret = (name: string, secret: string): Promise<void> =>
  withStore(async (db) => {
    if (!secret) return db.delete("secrets", name);
    const fresh = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
    // Another window may have been first.
    await db.add("keys", fresh, DEVICE_KEY).catch(() => {});
    const iv = crypto.getRandomValues(new Uint8Array(12));
    const key = (await db.get("keys", DEVICE_KEY)) ?? fresh;
    const data = await crypto.subtle.encrypt({ name: "AES-GCM", iv }, key, new TextEncoder().encode(secret));
    await db.put("secrets", { iv, data }, name);
  });
