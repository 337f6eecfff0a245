import "fake-indexeddb/auto";
import { bench, describe } from "vitest";
import { generateKey } from "../src/cloud/account/account-key.ts";
import { storeAccount } from "../src/cloud/account/account-store.ts";
import { keyMaterial, recordId } from "../src/cloud/account/key-material.ts";
import { encryptRecord } from "../src/cloud/sync/record-blob.ts";
import { syncOnce } from "../src/cloud/sync/sync-pass.ts";
import { createSyncWork, type SyncWork } from "../src/cloud/sync/sync-work.ts";
import { encodeBase64 } from "../src/core/model/base64.ts";

const stored = new Map<string, string>();
const localStorage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => void stored.set(key, value),
  removeItem: (key: string) => void stored.delete(key),
};
Object.assign(globalThis, { localStorage });

const key = generateKey();
const material = await keyMaterial(key);

/** A mesh of random numbers, which packs as badly as a real one. */
function project(megabytes: number) {
  const bytes = new Uint8Array(megabytes * 750_000);
  for (let at = 0; at < bytes.length; at += 65536) crypto.getRandomValues(bytes.subarray(at, at + 65536));
  return { document: { bodies: [{ mesh: { positions: encodeBase64(bytes) } }] } };
}

const changes: Record<string, string> = {};
for (let i = 0; i < 10; i++) {
  const id = await recordId(material, `p:${i}`);
  changes[id] = await encryptRecord(material, id, `p:${i}`, project(2));
}
const listing = JSON.stringify({ rev: 1, full: true, changes });
globalThis.fetch = async () => new Response(listing);

describe("first login", () => {
  bench("20 MB of projects received, decrypted and hashed, in the worker", () =>
    createSyncWork().look({ key, secret: "", settings: new Map(), times: {}, untouched: new Map() }),
  );
});

storeAccount(key);

/** What the worker answers when nothing has changed anywhere. */
const idle: SyncWork = {
  look: async () => {},
  merge: async () => ({ isPart: false, written: [], settings: [], joined: [], disputes: [] }),
  settle: async () => {},
  push: async () => ({ accepted: true, more: false, rev: 1, sent: 0 }),
};

describe("idle pass", () => {
  bench("what the page does itself", async () => {
    await syncOnce(idle, {});
  });
});
