import { expect, test } from "vitest";
import { sampleBody } from "../../core/model/body-samples.ts";
import { parseProject } from "../../core/model/project-document.ts";
import type { ProjectDocument } from "../../core/model/types.ts";
import { galleryPayload, parseTags } from "./publication.ts";

test.each([
  ["Kuchyň,kuchyň ,háček!!,a/b", ["kuchyň", "háček", "ab"]],
  ["1,2,3,4,5,6,7,8,9", ["1", "2", "3", "4", "5", "6", "7", "8"]],
  [`, ${"x".repeat(30)}, ?!`, ["x".repeat(24)]],
])("the tags of %j", (text, tags) => expect(parseTags(text)).toEqual(tags));

test("the gallery gets the parts that are shown, what they are made by, and the chosen title", () => {
  const shown = sampleBody({ bindings: { "0|size.0": "délka * 2" } });
  const document: ProjectDocument = {
    bodies: [shown, sampleBody({ id: "b", hidden: true }), sampleBody({ id: "c", reference: true })],
    photoDraft: { intent: "copy", notes: "Karel, 777 123 456", width: 0, depth: 0, height: 0, clearance: 0.3 },
    parameters: [
      { name: "délka", value: 20 },
      { name: "cena", value: 500 },
    ],
    comments: [{ id: "1", pos: [0, 5, 0], text: "Pro Karla 500 Kč", author: "pepa@example.org" }],
  };
  expect(parseProject(galleryPayload("Háček", document))).toEqual({
    name: "Háček",
    document: { bodies: [shown], photoDraft: null, parameters: [{ name: "délka", value: 20 }] },
  });
});
