// Many signs in the texts carry a mark that asks for a coloured picture, and some browsers obey it among the app's line symbols.
import type { Plugin } from "vite";

const COLOURED = /\uFE0F/g;

export const plainText = (text: string): string => text.replace(COLOURED, "");

export const plainSigns: Plugin = {
  name: "plain-signs",
  enforce: "pre",
  transform: {
    filter: { id: /\/src\/.*\.ts$/, code: COLOURED },
    handler: (code) => ({ code: plainText(code), map: null }),
  },
};
