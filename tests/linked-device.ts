import type { BrowserContextOptions } from "@playwright/test";
import { generateKey } from "../src/cloud/account/account-key.ts";
import { KEY_STORAGE } from "../src/cloud/account/account-store.ts";
import { authToken } from "../src/cloud/account/key-material.ts";

/** The storage of a device that is logged in to a new account, which no other test can write to. */
export async function linkedDevice(app: string): Promise<BrowserContextOptions["storageState"] & object> {
  const key = generateKey();
  const answer = await fetch(new URL("/api/link", app), {
    method: "POST",
    headers: { "Content-Type": "application/json" },
    body: JSON.stringify({ token: await authToken(key) }),
  });
  if (answer.status !== 201) throw new Error(`No account for the test: ${answer.status} ${await answer.text()}`);
  const localStorage = [
    { name: KEY_STORAGE, value: key },
    // Its card would lie over what a test presses.
    { name: "trelmo-pc-tour", value: "1" },
  ];
  return { cookies: [], origins: [{ origin: new URL(app).origin, localStorage }] };
}
