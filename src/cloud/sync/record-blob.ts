/** One synced record as the server stores it: packed, encrypted, and bound to the name it is stored under. */
import { decodeBase64, encodeBase64 } from "../../core/model/base64.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { type KeyMaterial, recordId } from "../account/key-material.ts";
import { gunzip, gzip } from "../gzip.ts";
import { seal, unseal } from "../sealing.ts";

interface NamedRecord {
  readonly k: string;
  readonly v: unknown;
  /** When it was last changed, for records that don't say it themselves. Earlier versions of the app send none. */
  readonly t?: number;
}

export async function encryptRecord(
  material: KeyMaterial,
  id: string,
  key: string,
  value: unknown,
  time?: number,
): Promise<string> {
  const record: NamedRecord = { k: key, v: value, ...(time && { t: time }) };
  const packed = await gzip(JSON.stringify(record));
  return encodeBase64(await seal(material.aes, packed, id));
}

/** Fails on whatever this account did not write under this very id: an unreadable record is never a deleted one. */
export async function decryptRecord(material: KeyMaterial, id: string, blob: string): Promise<NamedRecord> {
  const packed = await unseal(material.aes, decodeBase64(blob) ?? new Uint8Array(), id).catch(() => {
    throw new Refusal("Data na serveru nejdou rozšifrovat tímto klíčem. Zkontroluj klíč na obou zařízeních.", {
      reason: "stands-still",
    });
  });
  const record: NamedRecord = JSON.parse(await gunzip(packed));
  if ((await recordId(material, record.k)) !== id)
    throw new Refusal("Poškozený záznam synchronizace.", { reason: "stands-still" });
  return record;
}
