/** Bytes that only the holder of a key can read or change: the initialisation vector, then the AES-GCM ciphertext. */

const IV_BYTES = 12;

/** `place` is where they belong; under another one they don't open. */
export async function seal(key: CryptoKey, content: BufferSource, place = ""): Promise<Uint8Array<ArrayBuffer>> {
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
  const sealed = await crypto.subtle.encrypt(cipher(iv, place), key, content);
  const bytes = new Uint8Array(IV_BYTES + sealed.byteLength);
  bytes.set(iv);
  bytes.set(new Uint8Array(sealed), IV_BYTES);
  return bytes;
}

export const unseal = (key: CryptoKey, bytes: Uint8Array<ArrayBuffer>, place = ""): Promise<ArrayBuffer> =>
  crypto.subtle.decrypt(cipher(bytes.subarray(0, IV_BYTES), place), key, bytes.subarray(IV_BYTES));

const cipher = (iv: Uint8Array<ArrayBuffer>, place: string): AesGcmParams => ({
  name: "AES-GCM",
  iv,
  additionalData: new TextEncoder().encode(place),
});
