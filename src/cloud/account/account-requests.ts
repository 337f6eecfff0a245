/** Making, finding and deleting an account on the server. Nothing is stored on the device here. */
import { Refusal } from "../../core/model/refusal.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { api, OUTDATED_SERVER, refusal, type ServerAnswer, TRANSFER_MS } from "../server-request.ts";
import { generateKey, keyFromLogin, normalizeUser } from "./account-key.ts";
import { deviceSecret, getSyncKey } from "./account-store.ts";
import { authToken } from "./key-material.ts";
import { passwordProblem } from "./password-rules.ts";

export interface LoginOptions {
  /** Creates a missing account without asking. */
  create?: boolean;
}

/**
 * The key of the account, and whether it is a new one. The server is asked first: an existing account's password is not
 * measured, and a mistyped one must not quietly found an account of its own.
 */
export async function loginKey(user: string, password: string, { create = false }: LoginOptions) {
  if (normalizeUser(user).length < 3) throw new Refusal("Jméno musí mít aspoň 3 znaky.");
  const key = await keyFromLogin(user, password);
  const fresh = await openSpace(key);
  if (fresh) await agreeToCreate(user, password, create);
  return { key, fresh };
}

async function agreeToCreate(user: string, password: string, create: boolean): Promise<void> {
  const problem = passwordProblem(user, password);
  if (problem) throw new Refusal(problem);
  const text = `Účet „${user}“ s tímhle heslem zatím neexistuje. Založit nový? (Když ses jen přepsal v hesle, dej Zrušit a zkus to znovu.)`;
  if (create || (await trelmoAsk("Založit nový účet?", text, "Založit účet"))) return;
  throw new Refusal("Účet s tímhle jménem a heslem neexistuje. Zkontroluj překlepy, nebo si založ nový účet.");
}

/** The key of a new account without a name and a password. */
export async function createLink(): Promise<string> {
  const key = generateKey();
  const token = await authToken(key);
  const answer = await askForSpace(token);
  const { status, data } = answer;
  // A server of the first version makes the keys itself, and could read everything.
  if (status === 201 && data.key !== undefined && data.key !== token) throw new Refusal(OUTDATED_SERVER);
  if (status !== 201) throw refusal(answer, `Propojení se nepodařilo vytvořit (HTTP ${status}).`);
  return key;
}

/** Has the server make an account unless it knows one by this key, and says whether it did. Until somebody uses it, it is as good as none. */
export async function openSpace(key: string): Promise<boolean> {
  const answer = await askForSpace(await authToken(key));
  const { status } = answer;
  if (status !== 201 && status !== 409) throw refusal(answer, `Přihlášení se nepodařilo (HTTP ${status}).`);
  return status === 201;
}

/** What a request shows to speak for an account. */
export const proofOf = async (key: string) => ({ token: await authToken(key), device: deviceSecret() });

/** 201 when there is no such account yet, 409 when there is. */
const askForSpace = (token: string): Promise<ServerAnswer> =>
  api("/link", { method: "POST", device: deviceSecret(), json: { token } });

/** Deletes the account with all that the server holds of it. One that the server doesn't know is as good as deleted. */
export async function deleteAccount(signal: AbortSignal): Promise<void> {
  const key = getSyncKey();
  if (!key) throw new Refusal("Nejsi přihlášený.");
  const answer = await api("/account", { method: "DELETE", ...(await proofOf(key)), timeout: TRANSFER_MS, signal });
  const { status } = answer;
  if (status !== 200 && status !== 401) throw refusal(answer, `Smazání se nepovedlo (HTTP ${status}).`);
}
