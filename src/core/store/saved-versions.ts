/**
 * The saved versions of a project: every document that another one took the place of, the newest first. They lie beside
 * the project, and a large text, such as that of a mesh, is stored once however many of them share it.
 */
import { MOST_VERSIONS } from "../model/limits.ts";
import { hashRecord, hashString } from "../model/record-hash.ts";
import { sameDocument } from "../model/same-document.ts";
import type { ListedVersion, ProjectDocument, RecoverySnapshot, StoredProject } from "../model/types.ts";
import { isCommon } from "./common-records.ts";
import { type Reading, rangeUnder, type Writing } from "./projects-db.ts";

const LARGE = 10_000;

/** As stored: large texts are replaced by the numbers under which they lie. JSON has no such numbers, so nothing else can be one. */
type Packed = Omit<RecoverySnapshot, "document"> & { readonly document: unknown };

const versionsKey = (project: string) => ["versions", project];
const textKey = (project: string, name: bigint) => ["versions", project, String(name)];

/** Puts versions before those that the project has. One that lost a merge is kept once, as the same merge may come again. */
export async function addVersions(tx: Writing, project: string, newer: readonly RecoverySnapshot[]): Promise<void> {
  if (!newer.length) return;
  const settings = tx.objectStore("settings");
  const older = await readPacked(tx, project);
  const texts: Texts = new Map();
  const packed = newer.map((version) => ({ ...version, document: withoutTexts(version.document, texts) }));
  const fresh = packed.filter(
    ({ source, document }) => !source || !older.some((kept) => kept.source && sameDocument(kept.document, document)),
  );
  const all = [...fresh, ...older];
  const common: Packed[] = [];
  for (const version of all.filter(({ isAgreed }) => isAgreed))
    if (!version.hash || (await isCommon(tx, `p:${project}`, version.hash))) common.push(version);
  const versions = withinLimit(all, common.slice(0, 2));
  await settings.put(versions, versionsKey(project));

  const used = new Set<string>();
  for (const { document } of versions) withTexts(document, (name) => void used.add(String(name)));
  const stored = new Set((await settings.getAllKeys(textsOf(project))).map((key) => String(key[2])));
  const added = [...texts].filter(([name]) => used.has(String(name)) && !stored.has(String(name)));
  for (const [name, text] of added) await settings.put(text, textKey(project, name));
  for (const name of stored) if (!used.has(name)) await settings.delete(["versions", project, name]);
}

/**
 * Besides the newest one those stay longest that gave way in a merge, as nobody else may have them, and the last two that
 * were in common, as the next merge begins from one of them: the server may not have taken the last.
 */
function withinLimit(versions: readonly Packed[], common: readonly Packed[]): readonly Packed[] {
  const left = [...versions];
  while (left.length > MOST_VERSIONS) {
    const oldest = left.findLastIndex(
      (version) => !common.includes(version) && version.source === undefined && version.unsent === undefined,
    );
    left.splice(oldest > 0 ? oldest : -1, 1);
  }
  return left;
}

/** What a list shows of them. */
export const listVersions = async (tx: Reading, stored: StoredProject): Promise<ListedVersion[]> =>
  (await readAll(tx, stored)).map(({ savedAt, source, document }, place) => ({
    place,
    savedAt,
    ...(source && { source }),
    bodyCount: (document as Partial<ProjectDocument> | null)?.bodies?.length ?? 0,
  }));

/** Its document, also when others have come before it since it was listed. */
export async function readVersion(
  tx: Reading,
  stored: StoredProject,
  { place, savedAt, source }: ListedVersion,
): Promise<unknown> {
  const versions = await readAll(tx, stored);
  const isWanted = (version: Packed | undefined) => version?.savedAt === savedAt && version.source === source;
  const document = (isWanted(versions[place]) ? versions[place] : versions.find(isWanted))?.document;
  const texts = new Map<bigint, unknown>();
  withTexts(document, (name) => void texts.set(name, undefined));
  for (const name of texts.keys()) {
    texts.set(name, await tx.objectStore("settings").get(textKey(stored.id, name)));
  }
  return withTexts(document, (name) => texts.get(name));
}

/** The saved document with this hash. */
export async function findVersion(tx: Reading, stored: StoredProject, hash: string): Promise<unknown> {
  for (const version of await listVersions(tx, stored)) {
    const document = await readVersion(tx, stored, version);
    if (hashRecord(document) === hash) return document;
  }
  return undefined;
}

/** Versions that an earlier version of the app has left in the record are the newest. */
const readAll = async (tx: Reading, stored: StoredProject): Promise<Packed[]> => [
  ...(stored.recovery ?? []),
  ...(await readPacked(tx, stored.id)),
];

/** Whether a version holds an edit that no other device has seen. It can save the project from a deletion once. */
export async function takeUnsent(tx: Writing, project: string): Promise<boolean> {
  const versions = await readPacked(tx, project);
  if (!versions.some(({ unsent }) => unsent)) return false;
  const known = versions.map((version) => (version.unsent ? { ...version, unsent: false } : version));
  await tx.objectStore("settings").put(known, versionsKey(project));
  return true;
}

export const removeVersions = (tx: Writing, project: string): Promise<void> =>
  tx.objectStore("settings").delete(rangeUnder("versions", project));

const readPacked = async (tx: Reading, project: string) =>
  ((await tx.objectStore("settings").get(versionsKey(project))) ?? []) as readonly Packed[];

/** The range without the list of the versions itself. */
const textsOf = (project: string) => IDBKeyRange.bound(["versions", project, ""], ["versions", project, []]);

type Texts = Map<bigint, string>;

/** The document with numbers for its large texts, which are added to `texts`. */
function withoutTexts(value: unknown, texts: Texts): unknown {
  return typeof value === "string" && value.length >= LARGE
    ? nameOf(value, texts)
    : mapped(value, (part) => withoutTexts(part, texts));
}

function nameOf(text: string, texts: Texts): bigint {
  // Comparing takes a tenth of the time of naming, and most versions have the same texts.
  for (const [name, known] of texts) if (known === text) return name;
  const name = BigInt(Number.parseInt(hashString(text), 36)) * 1_000_000_000n + BigInt(text.length);
  texts.set(name, text);
  return name;
}

const withTexts = (value: unknown, textOf: (name: bigint) => unknown): unknown =>
  typeof value === "bigint" ? textOf(value) : mapped(value, (part) => withTexts(part, textOf));

/** A copy of a list or a record with what `change` makes of each part. */
function mapped(value: unknown, change: (part: unknown) => unknown): unknown {
  if (Array.isArray(value)) return value.map(change);
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, change(part)]));
}
