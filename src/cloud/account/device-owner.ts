/**
 * Whose records lie on this device. They stay when somebody logs out, and the next person who logs in here must not carry
 * them into an account of their own without knowing it.
 */
import { isRecord } from "../../core/model/checks.ts";
import type { RecordKey } from "../../core/model/shared-records.ts";
import { trelmoChoose } from "../../core/platform/dialogs.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { isInUse, setAside, takeBack } from "../../core/store/set-aside.ts";
import { normalizeUser } from "./account-key.ts";
import { keyMaterial, recordId } from "./key-material.ts";

export interface Owner {
  /** Tells accounts apart; the key doesn't follow from it. */
  readonly account: string;
  /** As it was typed at login; empty after a login by key. */
  readonly user: string;
}

const ENTRY = "trelmo-device-owner";

export const ownerOf = async (key: string, user: string): Promise<Owner> => ({
  account: await recordId(await keyMaterial(key), "owner"),
  user,
});

/** A login by key doesn't say the name that is known already. */
export function rememberOwner({ account, user }: Owner): void {
  const before = lastOwner();
  const known = before?.account === account ? before.user : "";
  writeSetting(ENTRY, JSON.stringify({ account, user: user || known }));
}

export function lastOwner(): Owner | undefined {
  try {
    const { account, user }: Partial<Owner> = JSON.parse(readSetting(ENTRY) ?? "{}");
    return isRecord({ account }) && account ? { account, user: user ?? "" } : undefined;
  } catch {
    return undefined;
  }
}

/** One person may have several accounts, but hardly under two names. */
export function isSomebodyElse(before: Owner, next: Owner): boolean {
  const [name, other] = [before, next].map(({ user }) => normalizeUser(user));
  return before.account !== next.account && (name !== other || !name);
}

/**
 * Makes the device ready for its next owner, and names the records that have changed by that. What somebody else has here
 * comes along only when the person says so; otherwise it waits until its owner comes back.
 */
export async function handOver(next: Owner): Promise<RecordKey[]> {
  const before = lastOwner();
  const isApart = before && isSomebodyElse(before, next) && (await isInUse()) && !(await isJoined(before));
  return [...(isApart ? await setAside(before.account) : []), ...(await takeBack(next.account))];
}

async function isJoined({ user }: Owner): Promise<boolean> {
  const text = user
    ? `V tomhle zařízení jsou projekty a dílna z účtu „${user}“. Když je spojíš, budou na všech zařízeních, kde se přihlásíš. Jinak se tu odloží a vrátí se, až se sem „${user}“ zase přihlásí.`
    : "V tomhle zařízení jsou projekty a dílna z jiného účtu. Když je spojíš, budou na všech zařízeních, kde se přihlásíš. Jinak se tu odloží a vrátí se, až se sem ten účet zase přihlásí.";
  return (await trelmoChoose("Spojit data s tvým účtem?", text, "Spojit", "Odložit")) === "Spojit";
}
