/** What this device remembers of its account. */
import { Refusal, type RefusalReason } from "../../core/model/refusal.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readFields, readSetting, removeSetting, writeSetting } from "../../core/platform/key-value.ts";
import { encodeBase64Url } from "../base64url.ts";
import { normalizeKey } from "./account-key.ts";

export const KEY_STORAGE = DEVICE_SETTINGS.syncKey;
const VERSION_STORAGE = DEVICE_SETTINGS.syncVersion;
const USER_STORAGE = DEVICE_SETTINGS.syncUser;
const DEVICE_STORAGE = DEVICE_SETTINGS.syncDevice;
const STATE_STORAGE = "trelmo-sync-state";
/** The first version had its keys made by the server, which could therefore read everything. */
const SYNC_VERSION = "2";

interface SyncState {
  /** Time of the last pass that went well. */
  lastSync?: number;
  /** What stopped the last pass, or null. */
  lastError?: string | null;
  /** Why, where something depends on it. */
  reason?: RefusalReason | undefined;
  /** Whether the person has been told. */
  isTold?: boolean;
  rev?: number;
  /** Nothing was synced since the login. */
  isNew?: boolean | undefined;
  /** The account existed, and its records have not all come to this device. */
  isAwaited?: boolean | undefined;
}

/** The key of the linked account, or an empty text. */
export const getSyncKey = (): string => readSetting(KEY_STORAGE) ?? "";
export const isLoggedIn = (): boolean => getSyncKey() !== "";
/** The name given at login, or an empty text. */
export const syncUser = (): string => readSetting(USER_STORAGE) ?? "";

export function storeUser(name: string): void {
  if (name) writeSetting(USER_STORAGE, name);
  else removeSetting(USER_STORAGE);
}

/** In a store that takes nothing more it lasts as long as the page. */
let unwrittenSecret = "";

/**
 * By this the server knows the device again, whatever others try about its account. It goes with the login: the next person at
 * this device is another one.
 */
export function deviceSecret(): string {
  const stored = readSetting(DEVICE_STORAGE);
  if (stored) return stored;
  unwrittenSecret ||= encodeBase64Url(crypto.getRandomValues(new Uint8Array(16)));
  writeSetting(DEVICE_STORAGE, unwrittenSecret);
  return unwrittenSecret;
}

/** Starts an account on this device, or anew. */
export function storeAccount(key: string): void {
  forgetProgress();
  changeState({ isNew: true });
  writeSetting(VERSION_STORAGE, SYNC_VERSION);
  writeSetting(KEY_STORAGE, key);
  if (getSyncKey() !== key) {
    throw new Refusal("Prohlížeč nedovolil přihlášení uložit. Povol stránce ukládat data, nebo uvolni místo.");
  }
}

/** Its records stay, with what they had in common with the server. */
export function forgetAccount(): void {
  for (const entry of [KEY_STORAGE, VERSION_STORAGE, USER_STORAGE, DEVICE_STORAGE]) removeSetting(entry);
  unwrittenSecret = "";
  forgetProgress();
}

/** What a full store didn't take lasts as long as the page: the person must still learn why the sync stands still. */
let unwritten: SyncState | undefined;

function forgetProgress(): void {
  unwritten = undefined;
  removeSetting(STATE_STORAGE);
}

/** Whether the stored key is one that the first version's server had made. A key of our own form is never that. */
export function hasLegacyKey(): boolean {
  const key = getSyncKey();
  return key !== "" && readSetting(VERSION_STORAGE) !== SYNC_VERSION && normalizeKey(key) !== key;
}

export function syncState(): SyncState & { key: string } {
  return { key: getSyncKey(), ...storedState() };
}

function storedState(): SyncState {
  return unwritten ?? readFields(STATE_STORAGE);
}

export function changeState(change: SyncState): void {
  const state = { ...storedState(), ...change };
  unwritten = writeSetting(STATE_STORAGE, JSON.stringify(state)) ? undefined : state;
}
