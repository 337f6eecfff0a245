import { expect, test } from "vitest";
import { cleanQuoteDesign } from "../../documents/quote-design.ts";
import { buildDefaultDoc } from "./default-documents.ts";
import { patternOf } from "./pattern.ts";
import type { StudioDocument, TemplateId } from "./studio-document.ts";

const look = cleanQuoteDesign({ showQrPayment: true, iban: "CZ1" });
const profile = { note: "Poznámka z karty" };

test.each<[string, TemplateId, Partial<StudioDocument>, object]>([
  ["a deposit request says nothing for others", "deposit", {}, {}],
  ["a protocol shows no payment", "handover", { iban: "CZ2", showQr: false }, {}],
  [
    "the days of an older quote are no text of its own",
    "quote",
    { note: buildDefaultDoc("quote", { design: { validDays: 30 } }).note },
    {},
  ],
  ["the note of the workshop's card stays there", "quote", { note: profile.note }, {}],
  ["a job sheet's note stays in the workshop", "jobsheet", { note: "Pozor na podpory" }, {}],
  [
    "what was typed is taken over",
    "quote",
    { note: "Platba předem", iban: "CZ2", showQr: false },
    { footerNote: "Platba předem", iban: "CZ2", showQrPayment: false },
  ],
])("%s", (_, templateId, changed, taken) => {
  const document = { ...buildDefaultDoc(templateId, { design: look }), ...changed };
  expect(patternOf(document, look, { profile })).toEqual({ ...look, ...taken });
});
