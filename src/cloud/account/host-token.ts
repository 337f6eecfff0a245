import { askHost, isPcCompanion } from "../../core/platform/native-host.ts";
import { getSyncKey } from "./account-store.ts";
import { authToken } from "./key-material.ts";

/**
 * Tells the Android app or the desktop companion which account this device belongs to, so that they can report for it.
 * They get the login fingerprint, with which nothing can be decrypted, and never the key.
 */
export async function tellHosts(): Promise<void> {
  const key = getSyncKey();
  const token = key && (await authToken(key));
  // Somebody logged in or out meanwhile: that call tells the hosts.
  if (getSyncKey() !== key) return;
  askHost((host) => host.setSyncKey?.(token));
  if (!isPcCompanion()) return;
  const headers = { "Content-Type": "application/json" };
  const body = JSON.stringify({ key: token });
  await fetch("/__quomar/sync-key", { method: "POST", headers, body }).catch(() => {});
}
