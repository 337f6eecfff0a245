/**
 * Whose records lie on this device. They stay when somebody logs out, and the next person who logs in here must not carry
 * them into an account of their own without knowing it.
 */

import { Refusal, refusalOf } from "../../core/model/refusal.ts";
import type { RecordKey, Records } from "../../core/model/shared-records.ts";
import { trelmoChoose } from "../../core/platform/dialogs.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readFields, removeSetting, writeSetting } from "../../core/platform/key-value.ts";
import { readStamps } from "../../core/store/account-records.ts";
import { bringAlong, setAside, takeBack } from "../../core/store/set-aside.ts";
import { readSettingTexts, settingRecords } from "../../core/store/shared-settings.ts";
import { normalizeUser } from "./account-key.ts";
import { readBase, storeAccount, storeUser, writeBase } from "./account-store.ts";
import { joinAside } from "./join-aside.ts";
import { keyMaterial, recordId } from "./key-material.ts";

export interface Owner {
  /** Tells accounts apart; the key doesn't follow from it. */
  readonly account: string;
  /** As it was typed at login; empty after a login by key. */
  readonly user: string;
}

const ENTRY = "trelmo-device-owner";
const COMING = DEVICE_SETTINGS.comingAlong;
const FULL = "Na přihlášení není v zařízení dost místa. Nic se neztratilo: uvolni místo a přihlas se znovu.";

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
export const handOver = (key: string, user: string, untouched?: Records) =>
  moveIn(key, user, untouched).catch((cause) => {
    // Nothing else is left to fail but the databases.
    throw refusalOf(cause, FULL);
  });

async function moveIn(key: string, user: string, untouched: Records = new Map()) {
  const [before, next] = [lastOwner(), await ownerOf(key, user)];
  if (before && before.account !== next.account) await makeWay(before, next);
  await takeBack(next.account);
  rememberOwner(next);
  const isBack = Boolean(readBase());
  // Nor may that of another account take its place.
  if (!isBack) writeBase("");

  const { from, to, isWhole } = readFields(COMING);
  const comes = to === next.account && typeof from === "string";
  const disputes = comes ? await joinAside(from, untouched) : [];
  if (comes) await bringAlong(from, isWhole === true);
  removeSetting(COMING);
  storeUser(user);
  storeAccount(key, isBack);
  return disputes;
}

/** Puts away what the person before has here, and notes whether it comes along: the page may be closed in the middle. */
async function makeWay(before: Owner, next: Owner): Promise<void> {
  const isOther = isSomebodyElse(before, next);
  const waiting = `p:${readFields(DEVICE_SETTINGS.waitingProject).id}`;
  const comes = !isOther || ((await isInUse(waiting)) && (await isJoined(before)));
  removeSetting(COMING);
  const note = JSON.stringify({ from: before.account, to: next.account, isWhole: !isOther });
  if (comes && !writeSetting(COMING, note)) throw new Refusal(FULL);
  await setAside(before.account, waiting);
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
