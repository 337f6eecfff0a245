/** One synced record as the server stores it: packed, encrypted, and bound to the name it is stored under. */
import { decodeBase64, encodeBase64 } from "../core/model/base64.ts";
import { type KeyMaterial, recordId } from "./key-material.ts";

export interface NamedRecord {
  readonly k: string;
  readonly v: unknown;
}

const IV_BYTES = 12;
const utf8 = new TextEncoder();

export async function encryptRecord(material: KeyMaterial, id: string, key: string, value: unknown): Promise<string> {
  const packed = await through(utf8.encode(JSON.stringify({ k: key, v: value })), new CompressionStream("gzip"));
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
  const sealed = await crypto.subtle.encrypt(cipher(iv, id), material.aes, packed);
  const blob = new Uint8Array(IV_BYTES + sealed.byteLength);
  blob.set(iv);
  blob.set(new Uint8Array(sealed), IV_BYTES);
  return encodeBase64(blob);
}

/** Fails on whatever this account did not write under this very id: an unreadable record is never a deleted one. */
export async function decryptRecord(material: KeyMaterial, id: string, blob: string): Promise<NamedRecord> {
  const packed = await opened(material, id, blob).catch(() => {
    throw new Error("Data na serveru nejdou rozšifrovat tímto klíčem. Zkontroluj klíč na obou zařízeních.");
  });
  const text = await new Response(stream(packed, new DecompressionStream("gzip"))).text();
  const record: NamedRecord = JSON.parse(text);
  if ((await recordId(material, record.k)) !== id) throw new Error("Poškozený záznam synchronizace.");
  return record;
}

async function opened(material: KeyMaterial, id: string, blob: string): Promise<ArrayBuffer> {
  const bytes = decodeBase64(blob) ?? new Uint8Array();
  return crypto.subtle.decrypt(cipher(bytes.subarray(0, IV_BYTES), id), material.aes, bytes.subarray(IV_BYTES));
}

const cipher = (iv: Uint8Array<ArrayBuffer>, id: string): AesGcmParams => ({
  name: "AES-GCM",
  iv,
  additionalData: utf8.encode(id),
});

const stream = (bytes: BufferSource, change: CompressionStream | DecompressionStream) =>
  new Blob([bytes]).stream().pipeThrough(change);

const through = (bytes: BufferSource, change: CompressionStream) => new Response(stream(bytes, change)).arrayBuffer();
