import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import { parseProject } from "../../core/model/project-document.ts";
import { galleryPayload, parseTags } from "./publication.ts";

test.each([
  ["Kuchyň,kuchyň ,háček!!,a/b", ["kuchyň", "háček", "ab"]],
  ["1,2,3,4,5,6,7,8,9", ["1", "2", "3", "4", "5", "6", "7", "8"]],
  [`, ${"x".repeat(30)}, ?!`, ["x".repeat(24)]],
])("the tags of %j", (text, tags) => expect(parseTags(text)).toEqual(tags));

test("comments stay at home", () => {
  const comments = [{ id: "1", pos: [0, 5, 0] as const, text: "Cena pro Karla 500 Kč" }];
  const document = { bodies: [sampleBody()], photoDraft: null, parameters: [{ name: "vůle", value: 0.2 }], comments };
  const { comments: _, ...published } = document;
  expect(parseProject(galleryPayload({ name: "Háček", document })).document).toEqual(published);
});
