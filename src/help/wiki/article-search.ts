import { matchesQuery } from "../../core/model/text-search.ts";
import { keyOf } from "../../core/platform/command-keys.ts";
import type { WikiArticle } from "./wiki-article.ts";

/**
 * Whether an article has every word of the query in one of its texts, or in their English forms, which `translate` gives
 * while English is shown. Steps are translated from their markup, since every piece between two tags has its own form.
 */
export function isFound(query: string, article: WikiArticle, translate: (text: string) => string): boolean {
  const { title, summary, badge, tip = "", steps, shortcutGrid = [] } = article;
  const texts = [title, summary, badge, tip, ...shortcutGrid.map(({ desc }) => desc)];
  const plainSteps = steps.map((step) => step.replace(/<[^>]*>/g, " "));
  const keys = shortcutGrid.map((row) => (typeof row.keys === "string" ? keyOf(row.keys) : row.keys.join("+")));
  return matchesQuery(query, texts, plainSteps, keys, [...texts, ...steps].map(translate));
}
