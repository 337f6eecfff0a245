import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import type { ProjectDocument } from "../../core/model/types.ts";
import { gunzip, gzip } from "../gzip.ts";
import { decryptProject, encryptProject, parseShareLink, shareAddress } from "./shared-project.ts";

const document: ProjectDocument = {
  bodies: [sampleBody({ name: "Držák na šroubky" })],
  photoDraft: null,
  comments: [{ id: "1", pos: [0, 5, 0], text: "Zaoblit", by: "anna" }],
};
const id = "abcdefghij_-0123456789";

test("a project travels in a link that stands in a message", async () => {
  const { blob, key } = await encryptProject({ name: "Držák", document });
  const link = parseShareLink(`Koukni: ${shareAddress({ id, key })}, co říkáš?`);
  expect(link).toEqual({ id, key });
  expect(await decryptProject(blob, key)).toEqual({ name: "Držák", document });

  const { key: another } = await encryptProject({ name: "Jiný", document });
  await expect(decryptProject(blob, another)).rejects.toThrow();
  await expect(decryptProject(`${blob.slice(0, -8)}AAAAAAA=`, key)).rejects.toThrow();
});

test("a link tells nobody's login name, nor the photo and the notes of who traced a part", async () => {
  const notes = { intent: "copy", notes: "Novák, 800 Kč", width: 0, depth: 0, height: 0, clearance: 0.3 } as const;
  const comments = [{ id: "1", pos: [0, 5, 0] as const, text: "Zaoblit", author: "pepa@example.org" }];
  const { blob, key } = await encryptProject({ name: "Držák", document: { ...document, photoDraft: notes, comments } });
  const { document: received } = await decryptProject(blob, key);
  expect(received).toEqual({ ...document, comments: [{ id: "1", pos: [0, 5, 0], text: "Zaoblit", by: "" }] });
});

test.each([
  ["the end of an address", `share=${id}.${"k".repeat(43)}`, true],
  ["a link that a mail filter has rewritten", `https://example.org/app/%23share%3D${id}.${"k".repeat(43)}`, true],
  ["a link that two have rewritten", `https://example.org/app/%2523share%253D${id}.${"k".repeat(43)}`, true],
  ["a key that was cut off", `#share=${id}.${"k".repeat(39)}`, false],
  ["the name of a screen", "#projects", false],
])("%s", (_, text, isLink) => {
  expect(parseShareLink(text) !== undefined).toBe(isLink);
});

test("unpacking ends where the largest project does", async () => {
  const packed = await gzip("a".repeat(1000));
  expect(await gunzip(packed, 1000)).toHaveLength(1000);
  await expect(gunzip(packed, 999)).rejects.toThrow("999");
});
