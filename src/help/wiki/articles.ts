/** The guide's articles in the order in which they are shown. */
import { gestures } from "./articles/gestures.ts";
import { gizmo } from "./articles/gizmo.ts";
import { imports } from "./articles/imports.ts";
import { modelling } from "./articles/modelling.ts";
import { printing } from "./articles/printing.ts";
import { quickstart } from "./articles/quickstart.ts";
import { quotes } from "./articles/quotes.ts";
import { sculpting } from "./articles/sculpting.ts";
import { shortcuts } from "./articles/shortcuts.ts";
import { stock } from "./articles/stock.ts";
import type { WikiArticle } from "./wiki-article.ts";

/**
 * The position in this array decides, not the order of the imports, which is alphabetical. A new
 * article needs both an import and an entry here; an import alone would not show it.
 */
export const ARTICLES: readonly WikiArticle[] = [
  shortcuts,
  quickstart,
  gizmo,
  modelling,
  sculpting,
  printing,
  imports,
  stock,
  quotes,
  gestures,
];
