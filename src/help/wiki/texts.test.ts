/*
 * Collects the texts that the guide can show, on a PC and on a phone, and looks each of them up in
 * the two English dictionaries. Articles are resolved for the device first, and their stages are
 * built, so that words inside the drawings count as well. What has no English form is listed by
 * the failing test.
 */
import { expect, test } from "vitest";
import { textsOfMarkup } from "../../../tools/czech-texts.ts";
import { entriesOf } from "../../../tools/dictionaries.ts";
import { createLookup } from "../../core/platform/i18n-lookup.ts";
import { ARTICLES } from "./articles.ts";
import { PC_CATEGORIES, PHONE_CATEGORIES } from "./categories.ts";
import { buildStageDef } from "./stages/catalogue.ts";
import { resolveArticle } from "./wiki-article.ts";

/** Also those without a Czech letter, which nothing else would miss. */
function textsOf(pc: boolean): string[] {
  const categories = (pc ? PC_CATEGORIES : PHONE_CATEGORIES).map(([, label]) => label);
  // On a phone the articles for a PC alone are left out; on a PC its own wording replaces the
  // common one.
  const articles = ARTICLES.filter(({ pcOnly }) => pc || !pcOnly).map((article) => resolveArticle(article, pc));
  return [
    ...categories,
    ...articles.flatMap(({ badge, title, summary, tip = "", action, steps, shortcutGrid = [], stage }) => [
      ...[badge, title, summary, tip, action?.label ?? ""],
      ...steps.flatMap(textsOfMarkup),
      ...shortcutGrid.map(({ desc }) => desc),
      ...(stage ? buildStageDef(stage, pc).demos : []).flatMap(({ label, caption, svg }) => [
        ...[label, caption],
        ...textsOfMarkup(svg),
      ]),
    ]),
  ];
}

/** Keys, file types and names that are the same in both languages. */
const SAME = /^(\P{L}*(Ctrl|Shift|Delete|STL|STEP|PDF|HTML|PETG|3MF|json|mm|Kč|[XYZRGSFDB]|ViewCube)\P{L}*)+$/u;

test("every text of the guide has an English form", () => {
  const [general, wiki] = (["i18n-en.json", "i18n-wiki-en.json"] as const).map((file) =>
    Object.fromEntries(entriesOf(file).map(({ czech, english }) => [czech, english])),
  );
  const find = createLookup(general ?? {}, wiki ?? {});
  // Three kinds pass: texts without two letters in a row, such as "→", those made up of `SAME`,
  // such as "46 Kč", and those that are found.
  const missing = [...textsOf(true), ...textsOf(false)].filter(
    (text) => /\p{L}{2}/u.test(text) && !SAME.test(text) && !find(text, true),
  );
  // Texts shared by both devices would be listed twice without the set.
  expect([...new Set(missing)]).toEqual([]);
});
