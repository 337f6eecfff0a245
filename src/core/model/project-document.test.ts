/*
 * Tests what a project may contain and how it passes through its backup file. One valid sample of
 * each section is the starting point: the section tests change a single property and expect a yes
 * or no, while the file tests write a document as text, sometimes alter that text, and read it
 * back. Reading applies the same section rules, so a value refused in the first group also makes a
 * file unreadable.
 */
import { expect, test } from "vitest";
import { sampleBody } from "./body-samples.ts";
import { MAX_PROJECT_BYTES } from "./limits.ts";
import {
  parseProject,
  serializeProject,
  validComments,
  validDocument,
  validParameters,
  validPhoto,
  validUnderlay,
} from "./project-document.ts";
import type { Body, PhotoDraft, ProjectDocument, Underlay } from "./types.ts";

/**
 * The rule looks at the prefix, the characters and the length without decoding the picture, so
 * these few characters are enough.
 */
const image = "data:image/jpeg;base64,/9j/4AAQ";
const draft: PhotoDraft = { intent: "copy", notes: "", width: 0, depth: 0, height: 0, clearance: 0.3 };
const underlay: Underlay = { image, visible: true, width: 100, depth: 50, x: 0, z: 0, angle: 0, opacity: 60 };
const body = sampleBody();
const full: ProjectDocument = {
  bodies: [body],
  photoDraft: { ...draft, image, region: { x: 0, y: 0, w: 1, h: 1 } },
  underlay,
  parameters: [{ name: "tloušťka", value: 2 }],
  comments: [{ id: "1", pos: [0, 5, 0], text: "Zaoblit" }],
};

// Each change is laid over a valid draft, so it alone decides the answer. A region may pass the
// edge by a millionth: 0.5 + 0.5000005 is accepted, 0.5 + 0.51 is not.
test.each<[string, object, boolean]>([
  ["as the screen starts it", {}, true],
  ["without notes", { notes: undefined }, false],
  ["with a region that rounding pushed over the edge", { region: { x: 0.5, y: 0, w: 0.5000005, h: 1 } }, true],
  ["with a region over the edge", { region: { x: 0.5, y: 0, w: 0.51, h: 1 } }, false],
  ["with 65 points", { outline: Array(65).fill([0, 0]) }, false],
  ["with an image from the web", { image: "https://example.com/a.jpg" }, false],
  ["with a picture that can hold scripts", { image: "data:image/svg+xml;base64,AAAA" }, false],
  ["with half a calibration", { calibration: { points: [[0, 0]], known: 0 } }, false],
  ["at a step between steps", { step: 1.5 }, false],
])("a photo draft %s: %s", (_, change, accepted) => expect(validPhoto({ ...draft, ...change })).toBe(accepted));

test("the other sections are bounded as well", () => {
  expect(validUnderlay({ ...underlay, visible: undefined })).toBe(false);
  expect(validUnderlay({ ...underlay, opacity: 101 })).toBe(false);
  const named = (...names: string[]) => validParameters(names.map((name) => ({ name, value: 1 })));
  // A name has one letter or underscore and up to 31 more characters, so 32 fit and 33 don't.
  expect(named("_a1", "šířka", "x".repeat(32), "constructor")).toBe(true);
  expect([named("2x"), named("a b"), named("x".repeat(33)), named("a", "a")]).toEqual([false, false, false, false]);
  expect(validComments([{ id: "1", pos: [0, 0, 10_001], text: "" }])).toBe(false);
  // Null counts as missing only for the photo draft and the underlay; the two lists may be absent
  // but not null.
  expect(validDocument({ bodies: [], comments: null })).toBe(false);
  expect(validDocument({ bodies: [], parameters: null })).toBe(false);
  expect(validDocument({ bodies: [], photoDraft: null, underlay: null })).toBe(true);
});

test("a project survives its backup file", () => {
  expect(parseProject(serializeProject({ name: " Držák ", document: full }))).toEqual({
    name: "Držák",
    document: full,
  });
  // Empty lists are left out of the file, while the bodies and the photo draft are written even
  // when there is nothing in them. Without an underlay the version stays at 7.
  const bare = serializeProject({ name: "", document: { bodies: [], parameters: [], comments: [] } });
  expect(JSON.parse(bare)).toEqual({
    format: "nubrix",
    version: 7,
    units: "mm",
    name: "",
    bodies: [],
    photoDraft: null,
  });
  const signed = [{ id: "1", pos: [0, 5, 0] as const, text: "Zaoblit", author: "pepa@example.org" }];
  const file = serializeProject({ name: "", document: { bodies: [], comments: signed } });
  expect(file, "it may be handed on").not.toContain("pepa");
  expect(parseProject(bare)).toEqual({ name: "Importovaný projekt", document: { bodies: [], photoDraft: null } });
});

test.each<[object | null, boolean]>([
  [{ format: "trelmo", version: 2 }, true],
  [{ format: "zelvorn", version: 3, units: "mm" }, true],
  [{ format: "nubrix", version: 3 }, false],
  [{ format: "nubrix", version: "3", units: "mm" }, false],
  [{ format: "nubrix", version: 9, units: "mm" }, false],
  [{ format: "other", version: 1 }, false],
  [null, false],
])("a file that begins with %j is read: %s", (head, accepted) => {
  // A null head stays null here, which gives valid JSON that is no record.
  const read = () => parseProject(JSON.stringify(head && { ...head, bodies: [] }));
  if (accepted) expect(read().document.bodies).toEqual([]);
  else expect(read).toThrow("Soubor není platný projekt Zelvorn.");
});

test("nothing that no rule has seen comes in as a prototype", () => {
  const text = serializeProject({ name: "", document: { bodies: [body] } });
  // JSON.parse makes an ordinary own property of this key, but copying it by plain assignment
  // would set the prototype, where the rules for a body wouldn't have looked.
  const hostile = text.replace('"id"', '"__proto__": { "mods": { "array": { "count": 1e9 } } }, "id"');
  const [read] = parseProject(hostile).document.bodies;
  expect(read).toEqual(body);
  expect(Object.keys({ ...read })).not.toContain("__proto__");
});

test("a project that only its indentation makes too large to be read back is written without", () => {
  // Indented, each zero takes a line of about 87 bytes, 84 of them spaces, so the text would come
  // to some 43 MB; on one line it is about 1 MB.
  let deep: unknown = Array(500_000).fill(0);
  for (let level = 0; level < 40; level++) deep = [deep];
  const text = serializeProject({ name: "", document: { bodies: deep as Body[] } });
  expect(text.length).toBeLessThan(MAX_PROJECT_BYTES);
  expect(text).not.toContain("\n");
});
