/** The model of a project as one record, and the backup file in which it leaves the device and comes back. */
import { isAbsentOr, isOneOf, isRecord, isText, isVector, isWholeWithin, isWithin } from "./checks.ts";
import { cloneDocument } from "./clone-document.ts";
import { FARTHEST, MAX_PROJECT_BYTES } from "./limits.ts";
import { valid } from "./parts.ts";
import { Refusal } from "./refusal.ts";
import type { ModelComment, PhotoDraft, ProjectDocument, ProjectParameter, Underlay } from "./types.ts";

/** The sections of a document, in the order in which a file holds them, and what each of them may be. */
const SECTIONS: { readonly [Section in keyof Required<ProjectDocument>]: (value: unknown) => boolean } = {
  bodies: valid,
  photoDraft: validPhoto,
  underlay: validUnderlay,
  parameters: validParameters,
  comments: validComments,
};

export const validDocument = (document: unknown): document is ProjectDocument =>
  isRecord(document) && Object.entries(SECTIONS).every(([name, accepts]) => accepts(document[name]));

export function validPhoto(draft: unknown): draft is PhotoDraft | null | undefined {
  if (isMissing(draft)) return true;
  return (
    isRecord(draft) &&
    isOneOf(draft.intent, ["copy", "mate", "holder"]) &&
    isText(draft.notes, 2000) &&
    isVector([draft.width, draft.depth, draft.height], 3, 0, 1000) &&
    isWithin(draft.clearance, 0, 5) &&
    (isMissing(draft.image) || draft.image === "" || isPhoto(draft.image)) &&
    (isMissing(draft.region) || draft.region === "" || isRegion(draft.region)) &&
    (isMissing(draft.outline) || isListOf(draft.outline, 64, isPhotoPoint)) &&
    isAbsentOr(draft.shape, (shape) => isOneOf(shape, ["rectangle", "rounded", "circle", "custom"])) &&
    isAbsentOr(draft.holes, (holes) => isListOf(holes, 12, isHole)) &&
    [draft.wall, draft.floor].every((thickness) => isAbsentOr(thickness, (value) => isWithin(value, 0, 20))) &&
    isAbsentOr(draft.step, (step) => isWholeWithin(step, 1, 4)) &&
    (isMissing(draft.calibration) || isCalibration(draft.calibration)) &&
    (isMissing(draft.generatedBodyId) || isText(draft.generatedBodyId, 100))
  );
}

function isMissing(value: unknown): value is null | undefined {
  return value === null || value === undefined;
}

function isListOf(value: unknown, longest: number, accepts: (entry: unknown) => boolean): boolean {
  return Array.isArray(value) && value.length <= longest && value.every((entry) => accepts(entry));
}

/** Only pixels: an address in its place would let a shared project call home. */
function isPhoto(image: unknown): boolean {
  return isText(image, 2_000_000) && /^data:image\/jpeg;base64,[A-Za-z0-9+/=]+$/.test(image);
}

function isPhotoPoint(point: unknown): boolean {
  return isVector(point, 2, 0, 1);
}

function isRegion(region: unknown): boolean {
  if (!isRecord(region)) return false;
  const sides = [region.x, region.y, region.w, region.h];
  if (!isVector(sides, 4, 0, 1)) return false;
  const [x, y, w, h] = sides as [number, number, number, number];
  return w > 0 && h > 0 && x + w <= 1.000001 && y + h <= 1.000001;
}

function isHole(hole: unknown): boolean {
  return isRecord(hole) && isVector([hole.x, hole.z, hole.diameter], 3, -1000, 1000);
}

function isCalibration(calibration: unknown): boolean {
  return (
    isRecord(calibration) &&
    isListOf(calibration.points, 2, isPhotoPoint) &&
    isWithin(calibration.known, 0, 1000) &&
    typeof calibration.applied === "boolean"
  );
}

export function validUnderlay(underlay: unknown): underlay is Underlay | null | undefined {
  if (isMissing(underlay)) return true;
  return (
    isRecord(underlay) &&
    isPhoto(underlay.image) &&
    typeof underlay.visible === "boolean" &&
    isVector([underlay.width, underlay.depth], 2, 1, FARTHEST) &&
    isVector([underlay.x, underlay.z], 2, -FARTHEST, FARTHEST) &&
    isWithin(underlay.angle, -360, 360) &&
    isWithin(underlay.opacity, 0, 100)
  );
}

/** Whether a parameter may have this name. */
export const validName = (name: string): boolean => /^[\p{L}_][\p{L}\p{N}_]{0,31}$/u.test(name);

export function validParameters(parameters: unknown): parameters is readonly ProjectParameter[] | undefined {
  if (parameters === undefined) return true;
  const isParameter = (parameter: unknown) =>
    isRecord(parameter) &&
    typeof parameter.name === "string" &&
    validName(parameter.name) &&
    isWithin(parameter.value, -100_000, 100_000);
  if (!isListOf(parameters, 60, isParameter)) return false;
  const names = (parameters as readonly ProjectParameter[]).map(({ name }) => name);
  return new Set(names).size === names.length;
}

export function validComments(comments: unknown): comments is readonly ModelComment[] | undefined {
  return isAbsentOr(comments, (list) => isListOf(list, 300, isComment));
}

function isComment(comment: unknown): boolean {
  return (
    isRecord(comment) &&
    isText(comment.id, 64) &&
    isText(comment.text, 1000) &&
    isVector(comment.pos, 3, -10_000, 10_000) &&
    isOneOf(comment.done, [undefined, true, false]) &&
    isAbsentOr(comment.author, (author) => isText(author, 60)) &&
    isAbsentOr(comment.at, (time) => Number.isFinite(time))
  );
}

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
  const sections = new Map<string, unknown>(Object.entries(document));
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
