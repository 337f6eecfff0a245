/** What may be published in the gallery. The app and the server hold to the same rules. */
import { publicModel } from "../../core/model/for-others.ts";
import { serializeProject } from "../../core/model/project-document.ts";
import type { ProjectDocument } from "../../core/model/types.ts";

export interface GalleryPublication {
  title: string;
  description: string;
  tags: readonly string[];
  license: string;
  author: string;
  /** The text of a project file. */
  project: string;
  /** The picture as a JPEG data address. */
  thumb: string;
}

/** The licences to choose from, the first one preselected, with the names that they go by. */
export const LICENSES: ReadonlyMap<string, { label: string; short: string }> = new Map([
  ["CC-BY-4.0", { label: "CC BY – kdokoli může použít i upravit, uvede autora", short: "CC BY" }],
  ["CC-BY-SA-4.0", { label: "CC BY-SA – jako BY, úpravy pod stejnou licencí", short: "CC BY-SA" }],
  ["CC-BY-NC-4.0", { label: "CC BY-NC – jen pro nekomerční použití", short: "CC BY-NC" }],
  ["CC0-1.0", { label: "CC0 – volné dílo, bez podmínek", short: "CC0" }],
]);

export const SHORTEST_TITLE = 3;
export const LONGEST_TITLE = 80;
export const LONGEST_DESCRIPTION = 2000;
const LONGEST_TAG = 24;
const MOST_TAGS = 8;

export function parseTags(text: string): string[] {
  const tags = text.split(",").map((piece) =>
    piece
      .trim()
      .toLowerCase()
      .replace(/[^\p{L}\p{N} -]/gu, "")
      .slice(0, LONGEST_TAG),
  );
  return [...new Set(tags.filter((tag) => tag.trim()))].slice(0, MOST_TAGS);
}

/** An author as everybody sees them: never by an e-mail address, which people log in with. */
export const publicName = (user: string): string => user.replace(/^([^@\s]+)@[^@\s]+$/, "$1");

/** A model as it lies in the gallery. The project's own name may be a customer's. */
export const galleryPayload = (title: string, document: ProjectDocument): string =>
  serializeProject({ name: title, document: publicModel(document) });
