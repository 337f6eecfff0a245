/**
 * A random life of one account: three devices whose clocks are an hour apart edit, delete and sync over a bad line, are closed
 * in the middle, and now and then the server is put back to an earlier state. In the end no entry is lost in silence.
 */
import { expect, vi } from "vitest";
import { backUp } from "../server/cloud/trial-backup.ts";
import { keyMaterial } from "../src/cloud/account/key-material.ts";
import type { SyncHooks } from "../src/cloud/sync/sync-pass.ts";
import { hashRecord } from "../src/core/model/record-hash.ts";
import { collectLocal } from "./local-records.ts";
import { editSomething, furnish } from "./sync-edits.ts";
import { createLedger } from "./sync-ledger.ts";
import { createWitness, readHolding } from "./sync-witness.ts";
import { fillDisk, type TrialCloud, type TrialDevice, trialAccount, trialDevice } from "./trial-devices.ts";

const MINUTE = 60_000;
/** A few records each, so that a push takes several requests of which only some may arrive. */
const BATCH_BYTES = 900;

interface Actor extends TrialDevice {
  readonly name: string;
  /** How far the clock is ahead. */
  readonly ahead: number;
}

/**
 * "syncs" stands here twice, so a quarter of the draws are passes without trouble.
 */
const TROUBLES = [
  "syncs",
  "syncs",
  "logs in again",
  "loses a request",
  "loses an answer",
  "is overtaken",
  "is closed",
  "runs out of room",
] as const;
type Trouble = (typeof TROUBLES)[number];

export async function walk(cloud: TrialCloud, seed: number, steps: number, mayRestore: boolean): Promise<void> {
  const random = randomOf(seed);
  // The index sets the clock: the phone is an hour behind (-3,600,000 ms), the pc is on time and
  // the tablet is an hour ahead.
  const actors = ["phone", "pc", "tablet"].map(
    (name, hour): Actor => ({ ...trialDevice(), name, ahead: (hour - 1) * 60 * MINUTE }),
  );
  const key = await trialAccount(actors);
  const material = await keyMaterial(key);
  const witness = createWitness(material);
  const { wire } = cloud;
  wire.accepted = witness.accepted;
  const log: string[] = [];
  let time = Date.UTC(2030, 0, 1);
  /** Long enough not to be found within other values. */
  let count = 10_000;
  let restore: (() => Promise<void>) | undefined;
  // Never goes back to false: once old server states have returned, the checks for deleted records
  // that come back no longer hold.
  let wasRestored = false;

  const on = <T>(actor: Actor, act: () => Promise<T>) =>
    actor.on(async () => {
      const before = Date.now();
      vi.setSystemTime(time + actor.ahead);
      try {
        return await act();
      } finally {
        // Goes back to the clock found on entry, not to `time`, because calls nest: when a device
        // is overtaken, another one acts in the middle of its pass, which must then go on with its
        // own clock.
        vi.setSystemTime(before);
      }
    });

  /** One thing that a person does. */
  const edit = (actor: Actor) =>
    on(actor, async () => {
      const before = await collectLocal();
      const what = await editSomething(random, ++count);
      const after = await collectLocal();
      // `ledger` is declared further down, after the first syncs, so no edit may run before that.
      ledger.edited(before, after);
      // Keys from both sides, so that new records and deleted ones are seen as well as changed
      // ones.
      for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
        if (hashRecord(before[key]) === hashRecord(after[key])) continue;
        witness.changed(key, before[key], after[key]);
        log.push(`${actor.name} ${what} ${count}: ${key}`);
      }
    });

  async function sync(actor: Actor, trouble: Trouble = "syncs") {
    const before = await actor.on(readHolding);
    if (trouble === "logs in again") {
      await actor.leave();
      await on(actor, () => actor.link(key));
    }
    // Which POST fails, the first (0) or the second (1). The counter then goes below zero, so
    // later ones pass; with 1, a pass that sends a single POST is not cut at all.
    let pushes = random.below(2);
    const cut = (_: string, method: string) => {
      if (method === "POST" && pushes-- === 0) throw new TypeError("Failed to fetch");
    };
    if (trouble === "loses a request") wire.out = cut;
    if (trouble === "loses an answer") wire.back = cut;
    if (trouble === "is overtaken") {
      wire.out = async (_, method) => {
        if (method !== "POST") return;
        // Disarmed first, or the other device's own POST would set off the same interruption
        // again.
        wire.out = () => {};
        const other = random.of(actors.filter((one) => one !== actor));
        await edit(other);
        await sync(other);
      };
    }
    const freeDisk = trouble === "runs out of room" ? fillDisk(random.below(4)) : () => {};
    const closing = new AbortController();
    const tellMerge: SyncHooks["tellMerge"] = ({ disputes }) => {
      ledger.named(disputes);
      for (const { key, why, path } of disputes) log.push(`  ${actor.name} is told: ${why} ${key} ${path.join("/")}`);
    };
    const afterMerge = () => trouble === "is closed" && closing.abort();
    // A failed pass is part of the game: its error becomes a line in the log and the walk goes on.
    const outcome = await on(actor, () =>
      actor.sync(
        { tellMerge },
        { signal: closing.signal, batchBytes: BATCH_BYTES, partBytes: BATCH_BYTES, afterMerge },
      ),
    ).then(
      ({ changed, sent, joined }) => `${changed} in, ${sent} out, ${joined} joined`,
      (error: Error) => error.message,
    );
    // Disk and line are put right before anything else is read, so that the trouble stays within
    // this one pass.
    freeDisk();
    wire.out = wire.back = () => {};
    log.push(`${actor.name} ${trouble}: ${outcome}`);
    expect(outcome, "no device has to log in again").not.toMatch("neexistuje");
    // Also runs after a pass that broke off, since a half-finished one may not lose an edit
    // either.
    witness.check(before, await actor.on(readHolding), wasRestored);
  }

  async function backUpOrRestore() {
    // The first call makes a backup, as there is nothing to restore yet. Later ones do either with
    // equal chance, and the same backup may be restored more than once.
    if (restore && random.chance(0.5)) {
      await restore();
      wasRestored = true;
      log.push("The server is restored");
    } else {
      restore = await backUp(cloud.database, material.token);
      log.push("The server is backed up");
    }
  }

  // Only the date is faked; real timers keep running, so code that waits is not left hanging.
  vi.useFakeTimers({ toFake: ["Date"], now: time });
  // Node has no page.
  vi.stubGlobal("window", new EventTarget());
  await on(actors[0] as Actor, furnish);
  // The furnished device goes first, so that the others find its records on the server.
  for (const actor of actors) await on(actor, () => actor.sync());
  const ledger = createLedger(await (actors[0] as Actor).on(collectLocal));
  try {
    for (let step = 0; step < steps; step++) {
      // Between 0 and 29 minutes, less than the hour between clocks, so a later edit can bear an
      // earlier time.
      time += random.below(30) * MINUTE;
      vi.setSystemTime(time);
      const actor = random.of(actors);
      // 55 of 100 steps edit. Where restoring is allowed, a tenth of the other 45 goes to the
      // server's backups, which leaves about 40 for syncing.
      if (random.chance(0.55)) await edit(actor);
      else if (mayRestore && random.chance(0.1)) await backUpOrRestore();
      else await sync(actor, random.of(TROUBLES));
    }
    // One round is not enough: what the tablet sends last reaches the phone only in the next.
    for (let round = 0; round < 3; round++) for (const actor of actors) await sync(actor);
    const sets = [];
    for (const actor of actors) sets.push(await actor.on(collectLocal));
    expect(sets[1], "all devices hold the same").toEqual(sets[0]);
    expect(sets[2], "all devices hold the same").toEqual(sets[0]);
    const newcomer = trialDevice();
    await newcomer.link(key);
    await newcomer.sync({}, { partBytes: BATCH_BYTES });
    expect(await newcomer.on(collectLocal), "a new device, too").toEqual(sets[0]);
    if (!wasRestored) witness.checkDeletions(sets[0] ?? {});
    // Parts that survive only in a saved version on some device; the ledger does not count them as
    // lost.
    const kept = new Set<string>();
    for (const actor of actors) {
      const { versions } = await actor.on(readHolding);
      const parts = [...versions.values()].flat().flatMap(({ document }) => document.bodies);
      for (const part of parts) kept.add(hashRecord(part) ?? "");
    }
    expect(ledger.check(sets[0] ?? {}, kept, wasRestored), "every entry is there, or was named").toEqual([]);
  } catch (error) {
    // Running the same seed with the same arguments repeats the random choices that led here.
    console.error(`Seed ${seed}, the last steps:\n${log.slice(-60).join("\n")}`);
    throw error;
  } finally {
    vi.useRealTimers();
    wire.accepted = () => {};
  }
}

export type Random = ReturnType<typeof randomOf>;

/** mulberry32: the same seed gives the same life. */
function randomOf(seed: number) {
  let state = seed;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // `>>> 0` makes the 32 bits unsigned, and dividing by 2 to the power of 32 gives a number from
    // 0 up to but not including 1.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
  // `below(3)` gives 0, 1 or 2, and `below(0)` gives 0.
  const below = (most: number) => Math.floor(next() * most);
  return {
    below,
    chance: (share: number) => next() < share,
    // An empty list gives undefined in spite of the cast, so callers whose list may be empty have
    // to check.
    of: <T>(list: readonly T[]) => list[below(list.length)] as T,
  };
}
