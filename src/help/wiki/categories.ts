/** The buttons above the guide's articles. */
import type { CategoryId } from "./wiki-article.ts";

/**
 * The value all is no article's category; the guide takes it to mean that nothing is filtered out.
 */
export type Category = readonly [id: CategoryId | "all", label: string];

/**
 * Has no shortcuts entry, because that category's article is marked pcOnly.
 */
export const PHONE_CATEGORIES: readonly Category[] = [
  ["all", "Vše"],
  ["start", "🧭 Start"],
  ["workshop", "🧊 3D Dílna"],
  ["sculpt", "🖌️ Štětce"],
  ["designer", "📐 Návrhář"],
  ["slicer", "🔪 Slicer & STEP"],
  ["business", "🧵 Sklad & ZIP"],
  ["gestures", "📱 Gesta & FAQ"],
];

/**
 * The order here is the order of the buttons, left to right.
 */
export const PC_CATEGORIES: readonly Category[] = [
  ["all", "Vše"],
  ["shortcuts", "⌨️ Myš & Zkratky"],
  ["start", "🧭 Start"],
  ["workshop", "🧊 3D Dílna"],
  ["sculpt", "🖌️ Štětce"],
  ["designer", "📐 Návrhář"],
  ["slicer", "🔪 Slicer & STEP"],
  ["business", "🧵 Sklad & ZIP"],
  ["gestures", "❓ Tipy & FAQ"],
];
