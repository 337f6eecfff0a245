/** The model of a project as one record, and the backup file in which it leaves the device and comes back. */
import {
  isAbsentOr,
  isOneOf,
  isRecord,
  isRecordOf,
  isText,
  isVector,
  isWholeWithin,
  isWithin,
  type RulesFor,
} from "./checks.ts";
import { cloneDocument } from "./clone-document.ts";
import { unsigned } from "./for-others.ts";
import { FARTHEST, MAX_PROJECT_BYTES } from "./limits.ts";
import { valid } from "./parts.ts";
import { Refusal } from "./refusal.ts";
import type { Hole, ModelComment, PhotoDraft, ProjectDocument, ProjectParameter, Underlay } from "./types.ts";

const isMissing = (value: unknown): value is null | undefined => value === null || value === undefined;

const missingOr = (accepts: (value: unknown) => boolean) => (value: unknown) => isMissing(value) || accepts(value);
const absentOr = (accepts: (value: unknown) => boolean) => (value: unknown) => isAbsentOr(value, accepts);
const within = (min: number, max: number) => (value: unknown) => isWithin(value, min, max);
const isFlag = (value: unknown) => typeof value === "boolean";

const listOf = (longest: number, accepts: (entry: unknown) => boolean) => (value: unknown) =>
  Array.isArray(value) && value.length <= longest && value.every((entry) => accepts(entry));

/** Only pixels: an address in its place would let a shared project call home. */
const isPhoto = (image: unknown) => isText(image, 2_000_000) && /^data:image\/jpeg;base64,[A-Za-z0-9+/=]+$/.test(image);

const isPhotoPoint = (point: unknown) => isVector(point, 2, 0, 1);

function isRegion(region: unknown): boolean {
  if (!isRecord(region)) return false;
  const sides = [region.x, region.y, region.w, region.h];
  if (!isVector(sides, 4, 0, 1)) return false;
  const [x, y, w, h] = sides as [number, number, number, number];
  return w > 0 && h > 0 && x + w <= 1.000001 && y + h <= 1.000001;
}

const isHole = isRecordOf<Hole>({ x: within(-1000, 1000), z: within(-1000, 1000), diameter: within(-1000, 1000) });

const isDraft = isRecordOf<PhotoDraft>({
  intent: (intent) => isOneOf(intent, ["copy", "mate", "holder"]),
  notes: (notes) => isText(notes, 2000),
  width: within(0, 1000),
  depth: within(0, 1000),
  height: within(0, 1000),
  clearance: within(0, 5),
  image: missingOr((image) => image === "" || isPhoto(image)),
  region: missingOr((region) => region === "" || isRegion(region)),
  outline: missingOr(listOf(64, isPhotoPoint)),
  shape: absentOr((shape) => isOneOf(shape, ["rectangle", "rounded", "circle", "custom"])),
  holes: absentOr(listOf(12, isHole)),
  wall: absentOr(within(0, 20)),
  floor: absentOr(within(0, 20)),
  step: absentOr((step) => isWholeWithin(step, 1, 4)),
  calibration: missingOr(
    isRecordOf<NonNullable<PhotoDraft["calibration"]>>({
      points: listOf(2, isPhotoPoint),
      known: within(0, 1000),
      applied: isFlag,
    }),
  ),
  generatedBodyId: missingOr((id) => isText(id, 100)),
});

const isUnderlay = isRecordOf<Underlay>({
  image: isPhoto,
  visible: isFlag,
  width: within(1, FARTHEST),
  depth: within(1, FARTHEST),
  x: within(-FARTHEST, FARTHEST),
  z: within(-FARTHEST, FARTHEST),
  angle: within(-360, 360),
  opacity: within(0, 100),
});

/** Whether a parameter may have this name. */
export const validName = (name: string): boolean => /^[\p{L}_][\p{L}\p{N}_]{0,31}$/u.test(name);

const isParameter = isRecordOf<ProjectParameter>({
  name: (name) => typeof name === "string" && validName(name),
  value: within(-100_000, 100_000),
});

const isComment = isRecordOf<ModelComment>({
  id: (id) => isText(id, 64),
  text: (text) => isText(text, 1000),
  pos: (pos) => isVector(pos, 3, -10_000, 10_000),
  done: absentOr(isFlag),
  author: absentOr((author) => isText(author, 60)),
  at: absentOr(Number.isFinite),
  by: absentOr((by) => isText(by, 60)),
});

export const validPhoto = (draft: unknown): draft is PhotoDraft | null | undefined =>
  isMissing(draft) || isDraft(draft);

export const validUnderlay = (underlay: unknown): underlay is Underlay | null | undefined =>
  isMissing(underlay) || isUnderlay(underlay);

export function validParameters(parameters: unknown): parameters is readonly ProjectParameter[] | undefined {
  if (parameters === undefined) return true;
  if (!listOf(60, isParameter)(parameters)) return false;
  const names = (parameters as readonly ProjectParameter[]).map(({ name }) => name);
  return new Set(names).size === names.length;
}

export const validComments = (comments: unknown): comments is readonly ModelComment[] | undefined =>
  isAbsentOr(comments, listOf(300, isComment));

/** The sections of a document, in the order in which a file holds them. */
const SECTIONS: RulesFor<ProjectDocument> = {
  bodies: valid,
  photoDraft: validPhoto,
  underlay: validUnderlay,
  parameters: validParameters,
  comments: validComments,
};

export const validDocument = isRecordOf<ProjectDocument>(SECTIONS);

/** Earlier names of the app stand in the files of its first users. */
const FORMATS = ["nubrix", "trelmo", "zelvorn"];

/** The text of a project's backup file. */
export function serializeProject({ name, document }: { name: string; document: ProjectDocument }): string {
  const version = document.underlay ? 8 : 7;
  const file = { format: FORMATS[0], version, units: "mm", name, ...savedSections(document) };
  const text = JSON.stringify(file, null, 2);
  // Indentation can triple the size of long outlines; a file too large to be read back would be no backup.
  return new TextEncoder().encode(text).length <= MAX_PROJECT_BYTES ? text : JSON.stringify(file);
}

/** What a file holds: earlier versions of the app miss the first two sections where they are empty, and no others. */
function savedSections(document: ProjectDocument): ProjectDocument {
  const sections = new Map<string, unknown>(
    Object.entries({ ...document, comments: document.comments?.map(unsigned) }),
  );
  const filled = Object.keys(SECTIONS).filter((name) => {
    const section = sections.get(name);
    return Array.isArray(section) ? section.length : section;
  });
  return { bodies: [], photoDraft: null, ...Object.fromEntries(filled.map((name) => [name, sections.get(name)])) };
}

/** The project in a backup file, ready to be stored. Whatever is wrong with it, the user reads the same message. */
export function parseProject(text: string): { name: string; document: ProjectDocument } {
  const file = contentOf(text);
  if (!isRecord(file) || !isReadable(file) || !validDocument(file)) {
    throw new Refusal("Soubor není platný projekt Zelvorn.");
  }
  const name = typeof file.name === "string" ? file.name.trim().slice(0, 100) : "";
  return { name: name || "Importovaný projekt", document: cloneDocument(savedSections(file)) };
}

function contentOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

function isReadable({ format, version, units }: { format?: unknown; version?: unknown; units?: unknown }): boolean {
  return isOneOf(format, FORMATS) && isWholeWithin(version, 1, 8) && (version < 3 || units === "mm");
}
