// What a text needs so that browsers set it well, without a mark in the sources that nobody sees there.
import type { Plugin } from "vite";

/** Many signs carry a mark that asks for a coloured picture, and some browsers obey it among the app's line symbols. */
const COLOURED = /\uFE0F/g;
/** "1 000 mm", but not two numbers of a drawn path: a line must not end within it. */
const LARGE_NUMBER = /\b\d{1,3} (?:000\b(?: mm\b)?|\d{3} mm\b)/g;

export const typeset = (text: string): string =>
  text.replace(COLOURED, "").replace(LARGE_NUMBER, (number) => number.replaceAll(" ", "\u00A0"));

export const typesetting: Plugin = {
  name: "typesetting",
  enforce: "pre",
  transform: {
    filter: { id: /\/src\/.*\.ts$/, code: [COLOURED, LARGE_NUMBER] },
    handler: (code) => ({ code: typeset(code), map: null }),
  },
};
