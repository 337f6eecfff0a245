import { nativeHost } from "../core/platform/native-host.ts";
import { getSyncKey } from "./account-store.ts";
import { authToken } from "./key-material.ts";

const DESKTOP_COMPANION = "127.0.0.1:18790";

/**
 * Tells the Android app or the desktop companion which account this device belongs to, so that they can report for it.
 * They get the login fingerprint, with which nothing can be decrypted, and never the key.
 */
export async function tellHosts(): Promise<void> {
  const key = getSyncKey();
  const token = key && (await authToken(key));
  // Somebody logged in or out meanwhile: that call tells the hosts.
  if (getSyncKey() !== key) return;
  try {
    nativeHost()?.setSyncKey?.(token);
  } catch {
    // The host goes without.
  }
  if (location.host !== DESKTOP_COMPANION) return;
  const headers = { "Content-Type": "application/json" };
  const body = JSON.stringify({ key: token });
  await fetch("/__quomar/sync-key", { method: "POST", headers, body }).catch(() => {});
}
