import { Refusal } from "../../core/model/refusal.ts";
import { proofOf } from "../account/account-requests.ts";
import { getSyncKey } from "../account/account-store.ts";
import { ask, type ServerAnswer, type ServerRequest, SYNC_URL } from "../server-request.ts";

/** A published model as the server lists it. */
export interface GalleryItem {
  id: string;
  title: string;
  author: string;
  description: string;
  tags: readonly string[];
  license: string;
  /** How many bodies it has. */
  parts: number;
  status: string;
  likes: number;
  downloads: number;
  created_at: number;
  thumb: string;
}

/** What became of a model after it was sent. */
export const STATUS: ReadonlyMap<string, string> = new Map([
  ["pending", "⏳ čeká na schválení"],
  ["public", "✅ zveřejněno"],
  ["hidden", "🚫 skryto"],
]);

export interface GalleryPage {
  items: readonly GalleryItem[];
  more: boolean;
}

interface GalleryRequest extends Omit<ServerRequest, "token"> {
  /** Says whose account asks. */
  signed?: boolean;
}

export async function askGallery(
  path: string,
  { signed = false, ...request }: GalleryRequest = {},
): Promise<ServerAnswer["data"]> {
  const key = signed ? getSyncKey() : "";
  if (signed && !key) throw new Refusal("Nejdřív se přihlas.");
  return ask(
    `/gallery${path}`,
    { ...request, ...(key && (await proofOf(key))) },
    (status) => `Galerie neodpovídá (HTTP ${status}). Zkontroluj připojení k internetu.`,
  );
}

/** The server names its pictures from its own root. */
export const pictureAddress = ({ thumb }: GalleryItem): string => new URL(thumb, new URL(SYNC_URL).origin).href;
