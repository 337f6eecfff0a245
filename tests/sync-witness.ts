/** Remembers everything that the devices of a trial account did, and so can tell what a sync pass may change and what not. */
import { expect } from "vitest";
import type { KeyMaterial } from "../src/cloud/account/key-material.ts";
import { decryptRecord } from "../src/cloud/sync/record-blob.ts";
import { hashRecord } from "../src/core/model/record-hash.ts";
import type { ProjectDocument, RecoverySnapshot } from "../src/core/model/types.ts";
import { openProjectsDb } from "../src/core/store/projects-db.ts";
import { collectLocal, type LocalRecordSet } from "./local-records.ts";
import { versionsOf } from "./trial-devices.ts";

/** All that a device holds; states of records and documents go by their hashes. */
interface Holding {
  readonly records: LocalRecordSet;
  readonly versions: ReadonlyMap<string, readonly RecoverySnapshot[]>;
}

export async function readHolding(): Promise<Holding> {
  const db = await openProjectsDb();
  const ids = await db.getAllKeys("projects");
  const versions = await Promise.all(ids.map(async (id) => [`p:${id}`, await versionsOf(db, id)] as const));
  db.close();
  return {
    records: await collectLocal(),
    versions: new Map(versions),
  };
}

const stateOf = (record: unknown): string => hashRecord(record) ?? "";

export function createWitness(material: KeyMaterial) {
  /** Every state that a record ever had, with those that it was made from and itself. */
  const lineage = new Map<string, ReadonlySet<string>>();
  const documentOf = new Map<string, string>();
  const deletions: { key: string; known: ReadonlySet<string> }[] = [];
  /** States and documents that the server has had, if only as a step on the way to what it got. */
  const reached = new Set<string>();
  /** Documents that somebody has written over where they stood: they were given up, though they are among the saved versions. */
  const writtenOver = new Set<string>();

  const lineageOf = (state: string): ReadonlySet<string> => lineage.get(state) ?? new Set();

  function note(record: unknown, madeFrom: Iterable<string>) {
    const state = stateOf(record);
    lineage.set(state, new Set([...lineageOf(state), ...madeFrom, state]));
    documentOf.set(state, stateOf((record as { document?: ProjectDocument }).document));
    // What a pass has joined is sent before it is seen here.
    if (reached.has(state)) reach(state);
  }

  function reach(state: string) {
    reached.add(state);
    for (const each of lineageOf(state)) reached.add(each).add(documentOf.get(each) ?? "");
  }

  /** Somebody has changed a record by hand, or deleted it. */
  function changed(key: string, before: unknown, after: unknown) {
    const known = lineageOf(stateOf(before));
    if (after === undefined) deletions.push({ key, known });
    else note(after, known);
    const [old = "", now = ""] = [before, after].map((record) => documentOf.get(stateOf(record)));
    if (now && now !== old) writtenOver.add(old).delete(now);
  }

  async function accepted(body: string) {
    for (const [id, blob] of Object.entries<string>(JSON.parse(body).put ?? {})) {
      const { v } = await decryptRecord(material, id, blob);
      reach(stateOf(v));
    }
  }

  /** Whether somebody deleted the project who knew of this state, and of the edits that stood in its versions only. */
  const wasMeant = (key: string, state: string, edits: readonly string[]) =>
    deletions.some((deletion) => {
      const documents = new Set(Array.from(deletion.known, (known) => documentOf.get(known)));
      const knewState = deletion.known.has(state) || reached.has(state);
      return deletion.key === key && knewState && edits.every((edit) => documents.has(edit));
    });

  /** What a pass has made of the projects of one device. */
  function check(before: Holding, after: Holding, wasRestored: boolean) {
    for (const [key, record] of Object.entries(before.records)) {
      if (!key.startsWith("p:")) continue;
      const state = stateOf(record);
      const versions = before.versions.get(key) ?? [];
      const edits = versions.filter(({ source }) => !source).map(({ document }) => stateOf(document));
      const unsent = edits.filter((edit) => !reached.has(edit) && !writtenOver.has(edit));
      if (after.records[key] === undefined) {
        expect(wasMeant(key, state, unsent), `${key} is gone with an edit that nobody knew`).toBe(true);
        continue;
      }
      const now = stateOf(after.records[key]);
      // The pass itself has touched the project: whoever gets it from now on knows of its versions.
      if (!lineage.has(now)) {
        const ofVersions = [...documentOf].filter(([, document]) => unsent.includes(document)).map(([from]) => from);
        note(after.records[key], [...lineageOf(state), ...ofVersions]);
      }
      const kept = [...(after.versions.get(key) ?? []).map(({ document }) => stateOf(document)), documentOf.get(now)];
      const isKept = lineageOf(now).has(state) || kept.includes(documentOf.get(state)) || wasMeant(key, state, []);
      expect(isKept, `${key} has lost an edit`).toBe(true);
      if (!wasRestored) checkForeign(key, state, before, after);
    }
  }

  function checkForeign(key: string, state: string, before: Holding, after: Holding) {
    const known = new Set((before.versions.get(key) ?? []).map(({ document }) => stateOf(document)));
    for (const { source, document } of after.versions.get(key) ?? []) {
      if (!source || known.has(stateOf(document))) continue;
      const states = [...documentOf].filter(([, of]) => of === stateOf(document)).map(([from]) => from);
      const isOwn = states.every((from) => lineageOf(state).has(from));
      expect(isOwn, `${key} takes its own older state for another device's`).toBe(false);
    }
  }

  /** After the last pass of all: what was deleted for good is gone. */
  function checkDeletions(records: LocalRecordSet) {
    for (const { key, known } of deletions) {
      const isBack = records[key] !== undefined && known.has(stateOf(records[key]));
      expect(isBack, `${key} came back after it was deleted`).toBe(false);
    }
  }

  return { changed, accepted, check, checkDeletions };
}
