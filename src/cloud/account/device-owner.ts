/**
 * Whose records lie on this device. They stay when somebody logs out, and the next person who logs in here must not carry
 * them into an account of their own without knowing it.
 */

import { Refusal } from "../../core/model/refusal.ts";
import type { RecordKey, Records } from "../../core/model/shared-records.ts";
import { trelmoChoose } from "../../core/platform/dialogs.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readFields, writeSetting } from "../../core/platform/key-value.ts";
import { bringAlong, setAside, takeBack } from "../../core/store/set-aside.ts";
import { readStamps } from "../../core/store/shared-records.ts";
import { readSettingTexts, settingRecords } from "../../core/store/shared-settings.ts";
import { normalizeUser } from "./account-key.ts";
import { readBase, storeAccount, storeUser } from "./account-store.ts";
import { joinAside } from "./join-aside.ts";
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
  const { account, user } = readFields(ENTRY);
  return typeof account === "string" && account ? { account, user: String(user ?? "") } : undefined;
}

/** One person may have several accounts, but hardly under two names. */
export function isSomebodyElse(before: Owner, next: Owner): boolean {
  const [name, other] = [before, next].map(({ user }) => normalizeUser(user));
  return before.account !== next.account && (name !== other || !name);
}

/**
 * Makes the device that of an account. Everybody finds again what they have left here, together with what was in common with
 * their account. The records of the person before come along only when the next one says so; returns what of them could not be joined.
 */
export async function handOver(key: string, user: string, untouched: Records = new Map()) {
  const [before, next] = [lastOwner(), await ownerOf(key, user)];
  const isNew = before !== undefined && before.account !== next.account;
  const isOther = isNew && isSomebodyElse(before, next);
  const waiting = `p:${readFields(DEVICE_SETTINGS.waitingProject).id}`;
  const comesAlong = isNew && (!isOther || ((await isInUse(waiting)) && (await isJoined(before))));
  if (isNew) {
    await setAside(before.account, waiting).catch((cause) => {
      throw new Refusal("Data posledního účtu se nepodařilo odložit. Zkontroluj volné místo v zařízení.", { cause });
    });
  }
  await takeBack(next.account);
  rememberOwner(next);
  const isBack = readBase() !== null;
  const disputes = comesAlong ? await joinAside(before.account, untouched) : [];
  if (comesAlong) await bringAlong(before.account, !isOther);
  storeUser(user);
  storeAccount(key, isBack);
  return disputes;
}

/** Whether somebody has records on this device, besides the one that waits for its next owner. */
async function isInUse(waiting: RecordKey): Promise<boolean> {
  const records = [...(await readStamps()).keys()].filter((key) => key !== waiting);
  return records.length > 0 || settingRecords(readSettingTexts()).length > 0;
}

async function isJoined({ user }: Owner): Promise<boolean> {
  const text = user
    ? `V tomhle zařízení jsou projekty a dílna z účtu „${user}“. Když je spojíš, budou na všech zařízeních, kde se přihlásíš. Jinak se tu odloží a vrátí se, až se sem „${user}“ zase přihlásí.`
    : "V tomhle zařízení jsou projekty a dílna z jiného účtu. Když je spojíš, budou na všech zařízeních, kde se přihlásíš. Jinak se tu odloží a vrátí se, až se sem ten účet zase přihlásí.";
  return (await trelmoChoose("Spojit data s tvým účtem?", text, "Spojit", "Odložit")) === "Spojit";
}
