/**
 * Whose records lie on this device. They stay when somebody logs out, and the next person who logs in here must not carry
 * them into an account of their own without knowing it.
 */

import { Refusal, refusalOf } from "../../core/model/refusal.ts";
import type { RecordKey, Records } from "../../core/model/shared-records.ts";
import { trelmoChoose } from "../../core/platform/dialogs.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readFields, writeSetting } from "../../core/platform/key-value.ts";
import { readStamps } from "../../core/store/account-records.ts";
import {
  bringAlong,
  clearAccount,
  copyAside,
  copyBack,
  forgetAside,
  isAside,
  readAccountSettings,
  replaceAccountSettings,
} from "../../core/store/set-aside.ts";
import { readSettingTexts, settingRecords } from "../../core/store/shared-settings.ts";
import { adoptBase } from "../sync/sync-base.ts";
import { normalizeUser } from "./account-key.ts";
import {
  forgetAccount,
  getSyncKey,
  hasLegacyKey,
  isLoggedIn,
  storeAccount,
  storeUser,
  syncUser,
} from "./account-store.ts";
import { leaveWords } from "./first-words.ts";
import { type Holder, NOBODY, type Owner, readHolder, writeHolder } from "./holder.ts";
import { joinAside } from "./join-aside.ts";
import { keyMaterial, ownerId } from "./key-material.ts";

const ENTRY = DEVICE_SETTINGS.owner;
const FULL = "Na přihlášení není v zařízení dost místa. Nic se neztratilo: uvolni místo a přihlas se znovu.";
const CUT_OFF =
  "Zařízení nebo prohlížeč skončily dřív, než se přihlášení stihlo uložit. Přihlas se znovu, tvoje data tu čekají.";
const LEGACY = "Synchronizace je nově šifrovaná. Vytvoř propojení znovu na zařízení s daty a klíč zadej na ostatních.";

export const ownerOf = async (key: string, user: string): Promise<Owner> => ({
  account: await ownerId(await keyMaterial(key)),
  user,
});

/** What a full disk could not take: whether the holder that was noted `at` that time has left since. */
interface Unnoted {
  readonly at: number | undefined;
  readonly hasLeft: boolean;
}

/** A login by key doesn't say the name that is known already. */
export function rememberOwner({ account, user }: Owner, unnoted?: Unnoted): void {
  const before = lastOwner();
  const known = before?.account === account ? before.user : "";
  writeSetting(ENTRY, JSON.stringify({ account, user: user || known, unnoted }));
}

function hasLeft(holder: Holder): boolean {
  const unnoted = readFields(ENTRY).unnoted as Unnoted | undefined;
  return (unnoted && unnoted.at === holder.at ? unnoted : holder).hasLeft === true;
}

export function lastOwner(): Owner | undefined {
  const { account, user } = readFields(ENTRY);
  return typeof account === "string" && account ? { account, user: String(user ?? "") } : undefined;
}

/**
 * Before anything is read at the start: after a power cut the settings may be those of a minute ago, or of the person before. Then
 * the rows' owner gets back their own ones, and nobody is logged in who has left or only just come.
 */
export const recoverOwner = (): Promise<void> =>
  // While somebody logs in in another window nobody is logged in, and nothing is read.
  navigator.locks.request("trelmo-login", { ifAvailable: !isLoggedIn() }, async (lock) => {
    if (!lock) return;
    if (hasLegacyKey()) {
      forgetAccount();
      leaveWords({ status: LEGACY });
    }
    // Logged in with an earlier version of the app.
    if (isLoggedIn() && !lastOwner()) rememberOwner(await ownerOf(getSyncKey(), syncUser()));
    const holder = await readHolder();
    const isOther = holder && holder.owner.account !== lastOwner()?.account;
    if (isLoggedIn() && (isOther || (holder && hasLeft(holder)))) forgetAccount();
    if (holder && !hasLeft(holder) && !isLoggedIn()) leaveWords({ status: CUT_OFF });
    if (isOther) {
      replaceAccountSettings(holder.settings ?? new Map());
      rememberOwner(holder.owner);
    }
    const owner = lastOwner();
    // Without room for it there is no sync, either.
    if (owner) await adoptBase(owner.account).catch(() => {});
  });

/** Two people at once, each in a window, would get a mixture of both. */
export const aloneAtLogin = <Result>(act: () => Promise<Result>): Promise<Result> =>
  navigator.locks.request("trelmo-login", { ifAvailable: true }, (lock) => {
    if (!lock) throw new Refusal("V jiném okně se právě někdo přihlašuje.");
    return act();
  });

/**
 * Makes the device that of an account. Everybody finds again what they have left here, together with what was in common with
 * their account. The records of the person before come along only when the next one says so; returns what of them could not be joined.
 */
export const handOver = (key: string, user: string, untouched?: Records) =>
  moveIn(key, user, untouched).catch((cause) => {
    // The database says of a full disk what whoever saves a project has to know.
    if (cause instanceof Refusal && (cause.cause as Error | undefined)?.name === "QuotaExceededError")
      throw new Refusal(FULL, { cause });
    // Nothing else is left to fail but the databases.
    throw refusalOf(cause, FULL);
  });

async function moveIn(key: string, user: string, untouched: Records = new Map()) {
  const next = await ownerOf(key, user);
  const holder = await readHolder();
  const { coming, refused } = await askWhose(holder, next);
  const isHere = holder?.owner.account === next.account && !coming;
  const disputes = isHere ? [] : await exchange(holder, next, { coming, refused }, untouched);
  if (coming) refused.delete(next.account);
  // Whose rows lie here already gets in on a full device, too. Those that have come along are nobody's until this is noted.
  const isOwner = !coming && (holder?.owner ?? lastOwner())?.account === next.account;
  const unnoted = await writeHolder({ owner: next, settings: readAccountSettings(), refused }).then(
    () => undefined,
    (error) => {
      if (!isOwner) throw error;
      return { at: holder?.at, hasLeft: false };
    },
  );
  if (!isHere) await forgetAside(next.account);
  rememberOwner(next, unnoted);
  storeUser(user);
  storeAccount(key);
  return disputes;
}

/** It belongs to whoever comes. */
const waitingRecord = (): RecordKey => `p:${readFields(DEVICE_SETTINGS.waitingProject).id}`;

interface Answer extends Pick<Holder, "coming"> {
  readonly refused: Map<string, Owner>;
}

/**
 * Whose records come along: those of the person before, or those that this account has put aside earlier. Whoever did that to
 * their own ones finds nothing here, and is asked at each login until they make something, or the records' owner comes back.
 */
async function askWhose(holder: Holder | undefined, next: Owner): Promise<Answer> {
  const refused = new Map([...(holder?.refused ?? [])].filter(([, { account }]) => account !== next.account));
  // That login broke off.
  if (holder?.coming?.to === next.account) return { coming: holder.coming, refused };
  const last = holder?.owner ?? lastOwner();
  const before = last && last.account !== NOBODY.account && (await isInUse(waitingRecord())) ? last : undefined;
  if (before) refused.delete(before.account);
  for (const from of [refused.get(next.account), before]) {
    if (!from || from.account === next.account) continue;
    // The question that an account got when it was new is the one that a forgotten password leads to.
    if (!refused.has(next.account)) refused.set(next.account, from);
    if (await isJoined(from, next))
      return { coming: { from: from.account, to: next.account, isWhole: isNamesake(from, next) }, refused };
  }
  return { refused };
}

/** Whoever comes finds what they have left here; it lies aside, too, until they are noted as the owner. Wherever it breaks off, the next login begins anew from what lies aside. */
async function exchange(holder: Holder | undefined, next: Owner, { coming, refused }: Answer, untouched: Records) {
  const waiting = waitingRecord();
  // The rows of an earlier version of the app don't say whose they are.
  const before = holder?.owner ?? lastOwner();
  if (before && (before.account !== next.account || coming)) {
    if (before.account !== NOBODY.account) {
      // Left over from when it came back: what was deleted since would come back, too.
      if (holder) await forgetAside(before.account);
      await copyAside(before.account, waiting);
      await writeHolder({ owner: NOBODY, coming, refused });
    }
    await clearAccount(waiting);
  }
  await copyBack(next.account);
  if (!coming) return [];
  const disputes = await joinAside(coming.from, untouched);
  await bringAlong(coming.from, coming.isWhole);
  return disputes;
}

/** Whether somebody has used this account here: its key isn't mistyped then, even if the server has lost the account. */
export async function wasHere(key: string): Promise<boolean> {
  const { account } = await ownerOf(key, "");
  return account === lastOwner()?.account || (await isAside(account));
}

/** Whether the person here has left aside what they were asked about, and will be asked again: it may be theirs all the same. */
export async function hasPutAside(): Promise<boolean> {
  const holder = await readHolder();
  return holder?.refused?.has(holder.owner.account) === true && !(await isInUse(waitingRecord()));
}

/** To be called before the login is forgotten: a power cut may bring it back. */
export async function noteLeaving(): Promise<void> {
  const owner = lastOwner();
  if (!owner) return;
  const holder = await readHolder();
  await writeHolder({ owner, ...holder, hasLeft: true }).catch(() =>
    rememberOwner(owner, { at: holder?.at, hasLeft: true }),
  );
}

/** Two accounts under one name may be those of two people, but whoever joins them means one. */
function isNamesake(before: Owner, next: Owner): boolean {
  const [name, other] = [before, next].map(({ user }) => normalizeUser(user));
  return name === other && Boolean(name);
}

/** Whether somebody has records on this device, besides the one that waits for its next owner. */
async function isInUse(waiting: RecordKey): Promise<boolean> {
  const records = [...(await readStamps()).keys()].filter((key) => key !== waiting);
  return records.length > 0 || settingRecords(readSettingTexts()).length > 0;
}

async function isJoined(before: Owner, next: Owner): Promise<boolean> {
  const user = isNamesake(before, next) ? "" : before.user;
  const text = user
    ? `V tomhle zařízení jsou projekty a dílna z účtu „${user}“. Když je spojíš, budou na všech zařízeních, kde se přihlásíš. Jinak se tu odloží a vrátí se, až se sem „${user}“ zase přihlásí heslem nebo záchranným klíčem.`
    : "V tomhle zařízení jsou projekty a dílna z jiného účtu. Je-li tvůj a neznáš k němu heslo, zvol Spojit. Patří-li někomu jinému, zvol Odložit: vrátí se, až se sem přihlásí heslem nebo záchranným klíčem.";
  // It is mostly another person, who may even have the same name: the bright button leaves everybody their own.
  const join = "Spojit, jsou moje";
  return (await trelmoChoose("Spojit data s tvým účtem?", text, "Odložit, jsou cizí", join)) === join;
}
