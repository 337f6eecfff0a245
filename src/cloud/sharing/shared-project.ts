/** A project as it travels by a link: the server keeps it sealed, and the key stands in the link alone. */
import { decodeBase64, encodeBase64 } from "../../core/model/base64.ts";
import { sharedProject } from "../../core/model/for-others.ts";
import { MAX_PROJECT_BYTES } from "../../core/model/limits.ts";
import { parseProject, serializeProject } from "../../core/model/project-document.ts";
import type { ProjectRecord } from "../../core/model/types.ts";
import { SITE_URL } from "../../core/platform/site.ts";
import { decodeBase64Url, encodeBase64Url } from "../base64url.ts";
import { gunzip, gzip } from "../gzip.ts";
import { seal, unseal } from "../sealing.ts";

type NamedDocument = Pick<ProjectRecord, "name" | "document">;

export interface ShareLink {
  id: string;
  key: string;
}

const SHARE_BASE = `${SITE_URL}/app/`;
/** Whoever gets a link to such an address looks for the project on their own device. */
export const opensHereOnly = /^https?:\/\/(127\.[\d.]+|([\w.-]+\.)?localhost|\[::1\])[:/]/.test(SHARE_BASE);
const CIPHER = { name: "AES-GCM", length: 256 };

/** What follows "#" is no part of any request, so the key stays between the people who have the link. */
export const shareAddress = ({ id, key }: ShareLink): string => `${SHARE_BASE}#share=${id}.${key}`;

/** The link in an address, its end, or a message around it. */
export function parseShareLink(text = ""): ShareLink | undefined {
  const [, id, key] = /share(?:=|%(?:25)*3D)([\w-]{22})\.([\w-]{40,60})/i.exec(text) ?? [];
  return id && key ? { id, key } : undefined;
}

export async function encryptProject({ name, document }: NamedDocument): Promise<{ blob: string; key: string }> {
  const key = await crypto.subtle.generateKey(CIPHER, true, ["encrypt"]);
  const sealed = await seal(key, await gzip(serializeProject({ name, document: sharedProject(document) })));
  const raw = new Uint8Array(await crypto.subtle.exportKey("raw", key));
  return { blob: encodeBase64(sealed), key: encodeBase64Url(raw) };
}

/** Fails on everything that isn't a whole project, sealed with this key. */
export async function decryptProject(blob: string, keyText: string): Promise<NamedDocument> {
  const raw = decodeBase64Url(keyText) ?? new Uint8Array();
  const key = await crypto.subtle.importKey("raw", raw, CIPHER, false, ["decrypt"]);
  const packed = await unseal(key, decodeBase64(blob) ?? new Uint8Array());
  const { name, document } = parseProject(await gunzip(packed, MAX_PROJECT_BYTES));
  // Earlier versions of the app sent more.
  return { name, document: sharedProject(document) };
}
