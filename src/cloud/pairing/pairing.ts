/**
 * Logging in a device by a QR code that it shows to one that is already logged in. The code holds a fresh public key;
 * the account comes back sealed for it, and the server in between can read nothing.
 */
import { Refusal } from "../../core/model/refusal.ts";
import { SITE_URL } from "../../core/platform/site.ts";
import { proofOf } from "../account/account-requests.ts";
import { deviceSecret } from "../account/account-store.ts";
import { decodeBase64Url, encodeBase64Url } from "../base64url.ts";
import { seal, unseal } from "../sealing.ts";
import { api, refusal } from "../server-request.ts";

/** What the new device receives: the name given at login, possibly empty, and the sync key. */
export interface PairAccount {
  u: string;
  k: string;
}

/** The account, sealed for one QR code. */
interface PairAnswer {
  pk: string;
  blob: string;
}

interface PairCode {
  id: string;
  publicKey: Uint8Array<ArrayBuffer>;
}

const CURVE = { name: "ECDH", namedCurve: "P-256" };
const KEY_BYTES = 65;
const SALT = "morvidal-tesk-w3";
const LIFETIME_S = 300;
const FIRST_POLL_MS = 1500;
const NEXT_POLL_MS = 2000;
/** Somebody who scans the code with the phone's camera gets to a page that says where to scan it instead. */
const PAIR_PREFIX = `${SITE_URL}/prihlasit#ZW1.`;
const UNREACHABLE = "Nejde se připojit k serveru. Zkontroluj internet.";

const utf8 = new TextEncoder();

export async function makePairOffer(id: string): Promise<{ privateKey: CryptoKey; link: string }> {
  const { privateKey, publicKey } = await freshKeys();
  return { privateKey, link: `${PAIR_PREFIX}${id}.${encodeBase64Url(publicKey)}` };
}

/** The pairing code inside a scanned text, or undefined. */
export function parsePairText(text: string): PairCode | undefined {
  const [, id, key] = /ZW1\.([\w-]{22})\.([\w-]{86,88})/.exec(text) ?? [];
  const publicKey = decodeBase64Url(key ?? "");
  return id && publicKey?.length === KEY_BYTES && publicKey[0] === 4 ? { id, publicKey } : undefined;
}

export async function sealForPeer({ id, publicKey }: PairCode, payload: unknown): Promise<PairAnswer> {
  const own = await freshKeys();
  const key = await sharedKey(own.privateKey, publicKey, id);
  const blob = await seal(key, utf8.encode(JSON.stringify(payload)), id);
  return { pk: encodeBase64Url(own.publicKey), blob: encodeBase64Url(blob) };
}

export async function openFromPeer(privateKey: CryptoKey, id: string, { pk, blob }: PairAnswer): Promise<unknown> {
  const key = await sharedKey(privateKey, decodeBase64Url(pk) ?? new Uint8Array(), id);
  const opened = await unseal(key, decodeBase64Url(blob) ?? new Uint8Array(), id);
  return JSON.parse(new TextDecoder().decode(opened));
}

async function freshKeys(): Promise<{ privateKey: CryptoKey; publicKey: Uint8Array<ArrayBuffer> }> {
  const { privateKey, publicKey } = await crypto.subtle.generateKey(CURVE, false, ["deriveBits"]);
  return { privateKey, publicKey: new Uint8Array(await crypto.subtle.exportKey("raw", publicKey)) };
}

/** The same on both devices: each has one private key and the other's public one. */
async function sharedKey(own: CryptoKey, peer: Uint8Array<ArrayBuffer>, id: string): Promise<CryptoKey> {
  const peerKey = await crypto.subtle.importKey("raw", peer, CURVE, false, []);
  const secret = await crypto.subtle.deriveBits({ name: "ECDH", public: peerKey }, own, 256);
  const material = await crypto.subtle.importKey("raw", secret, "HKDF", false, ["deriveKey"]);
  const derivation = { name: "HKDF", hash: "SHA-256", salt: utf8.encode(SALT), info: utf8.encode(id) };
  return crypto.subtle.deriveKey(derivation, material, { name: "AES-GCM", length: 256 }, false, ["encrypt", "decrypt"]);
}

export class PairingExpired extends Refusal {}
const expired = (message = "QR kód vypršel. Vytvoř nový.") => new PairingExpired(message);

export interface PairingAttempt {
  /** The text of the QR code. */
  qrText: string;
  /** Settles once, and not at all after `cancel`. */
  done: Promise<PairAccount>;
  cancel(): void;
}

/** The new device's side: offers itself and waits for an account. */
export async function startPairing(): Promise<PairingAttempt> {
  const started = await api("/pair", { method: "POST", device: deviceSecret(), json: {} }, UNREACHABLE);
  const { status, data } = started;
  if (status !== 201) throw refusal(started, `Párování se nepodařilo spustit (HTTP ${status}).`);
  const id = String(data.id);
  const { privateKey, link } = await makePairOffer(id);
  // Counted from the page's start, so that a corrected clock neither ends the wait nor prolongs it.
  const deadline = performance.now() + (Number(data.expiresIn) || LIFETIME_S) * 1000;

  const waiting = new AbortController();
  const done = new Promise<PairAccount>((resolve, reject) => {
    const pollIn = (delay: number) => setTimeout(() => void poll().catch(reject), delay);
    async function poll() {
      if (waiting.signal.aborted) return;
      if (performance.now() >= deadline) throw expired();
      const account = await lookForAnswer(id, privateKey);
      if (waiting.signal.aborted) return;
      if (account) resolve(account);
      else pollIn(NEXT_POLL_MS);
    }
    pollIn(FIRST_POLL_MS);
  });
  return { qrText: link, done, cancel: () => waiting.abort() };
}

/** The account, or undefined while no readable answer has come. */
async function lookForAnswer(id: string, privateKey: CryptoKey): Promise<PairAccount | undefined> {
  const answer = await api(`/pair/${id}`, { device: deviceSecret() }).catch(() => undefined);
  if (answer?.status === 404) throw expired(refusal(answer, "QR kód vypršel. Vytvoř nový.").message);
  const { pk, blob } = answer?.data ?? {};
  const isAnswer = answer?.status === 200 && typeof pk === "string" && typeof blob === "string";
  if (!isAnswer || decodeBase64Url(pk)?.length !== KEY_BYTES || !decodeBase64Url(blob)) return undefined;
  try {
    return (await openFromPeer(privateKey, id, { pk, blob })) as PairAccount;
  } catch {
    throw new Refusal("Údaje z telefonu nešly rozšifrovat. Zkus to znovu.");
  }
}

/** The logged-in device's side: hands its account to the device that shows the code. */
export async function answerPairing(code: PairCode, account: PairAccount): Promise<void> {
  const json = await sealForPeer(code, account);
  const answer = await api(`/pair/${code.id}`, { method: "POST", ...(await proofOf(account.k)), json }, UNREACHABLE);
  if (answer.status !== 200) throw refusal(answer, `Přihlášení se nepodařilo (HTTP ${answer.status}).`);
}
