/** What a device derives from the sync key: the token that servers know it by, and the keys that hide its records. */

import { encodeBase64Url } from "../base64url.ts";
import { KEY_BYTES, keyText } from "./account-key.ts";

export interface KeyMaterial {
  /** The login fingerprint, the only part that ever leaves the device. It cannot be turned back into the key. */
  readonly token: string;
  /** The secret by which the server knows the device again. */
  readonly device?: string;
  readonly aes: CryptoKey;
  readonly mac: CryptoKey;
  readonly ids: Map<string, string>;
}

/** Like the sync key, fixed for good: another label means another account. */
const SALT = "bekolit-zanuv";
const LABELS = { token: "zelvorn-token", aes: "zelvorn-records", mac: "zelvorn-names" };

const utf8 = new TextEncoder();
const derived = new Map<string, Promise<KeyMaterial>>();

export function keyMaterial(key: string): Promise<KeyMaterial> {
  const known = derived.get(key) ?? derive(key);
  derived.set(key, known);
  return known;
}

export const authToken = async (key: string): Promise<string> => (await keyMaterial(key)).token;

async function derive(key: string): Promise<KeyMaterial> {
  const secret = await crypto.subtle.importKey("raw", utf8.encode(key), "HKDF", false, ["deriveBits", "deriveKey"]);
  const from = (label: string) => ({
    name: "HKDF",
    hash: "SHA-256",
    salt: utf8.encode(SALT),
    info: utf8.encode(label),
  });
  const [token, aes, mac] = await Promise.all([
    crypto.subtle.deriveBits(from(LABELS.token), secret, KEY_BYTES * 8),
    crypto.subtle.deriveKey(from(LABELS.aes), secret, { name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]),
    crypto.subtle.deriveKey(from(LABELS.mac), secret, { name: "HMAC", hash: "SHA-256", length: 256 }, false, ["sign"]),
  ]);
  return { token: keyText(new Uint8Array(token)), aes, mac, ids: new Map() };
}

/** The name under which the server keeps a record: the same on every device, and meaningless without the key. */
export async function recordId(material: KeyMaterial, recordKey: string): Promise<string> {
  const known = material.ids.get(recordKey);
  if (known) return known;
  const mac = await crypto.subtle.sign("HMAC", material.mac, utf8.encode(recordKey));
  const id = encodeBase64Url(new Uint8Array(mac)).slice(0, 32);
  material.ids.set(recordKey, id);
  return id;
}

/** Tells accounts apart on this device; the key doesn't follow from it. */
export const ownerId = (material: KeyMaterial): Promise<string> => recordId(material, "owner");
