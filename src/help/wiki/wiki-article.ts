/** An article of the guide. There is one text for fingers, and where a PC differs one for the mouse. */
import type { CommandName } from "../../core/platform/command-table.ts";
import type { ScreenName } from "../../core/session/screens.ts";
import type { StageId } from "./stages/catalogue.ts";

export interface WikiArticle {
  readonly id: string;
  readonly cat: CategoryId;
  /** The article is about the PC's workspace only. */
  readonly pcOnly?: true;
  readonly badge: string;
  readonly title: string;
  readonly summary: string;
  /** The animated demonstrations that it shows. */
  readonly stage?: StageId;
  readonly shortcutGrid?: readonly ShortcutRow[];
  /** Our own markup: `b` leads in, `em` names a control, `code` quotes a button, a file or a value, `kbd` is a key, with `data-key` that of a command. */
  readonly steps: readonly string[];
  readonly tip?: string;
  readonly action?: { readonly label: string; readonly screen: ScreenName; readonly tab?: string };
  readonly pc?: Partial<Pick<WikiArticle, "badge" | "title" | "summary" | "steps" | "tip">>;
}

export interface ShortcutRow {
  /** As they are written, or the one of a command that a person may have given another key. */
  readonly keys: readonly string[] | CommandName;
  readonly desc: string;
}

export type CategoryId =
  "start" | "workshop" | "sculpt" | "designer" | "slicer" | "business" | "gestures" | "shortcuts";

export const resolveArticle = (article: WikiArticle, pc: boolean): WikiArticle =>
  pc ? { ...article, ...article.pc } : article;
