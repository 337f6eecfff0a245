import { expect, test } from "vitest";
import { createLookup } from "./i18n-lookup.ts";

const lookup = createLookup(
  {
    Tisk: "Print",
    nebo: "nebo?",
    "1 těles · 44 trojúhelníků": "1 body · 44 triangles",
    "{} těles · {} trojúhelníků": "{} bodies · {} triangles",
    "Uloženo {}": "Saved {}",
    "Uloženo {} do {}": "Saved {} to {}",
    "{} dílů{t}": "{} parts{t}",
    "· skryto": "· hidden",
    "Zaoblení {t}": "Fillet {t}",
    "{} mm · {} hrana": "{} mm · {} edge",
    "Nejde to: {t}. Zkus jinou.": "Not possible: {t}. Try another.",
    "Hrana chybí.": "The edge is missing.",
  },
  { Tisk: "Printing", nebo: "or", "Zkus to.": "Try it." },
);

test.each([
  ["an exact entry", "Tisk", false, "Print"],
  ["the wiki's own form", "Tisk", true, "Printing"],
  ["a wiki entry elsewhere", "Zkus to.", false, undefined],
  ["a tip in the wiki", "💡 Tip: Zkus to.", true, "💡 Tip: Try it."],
  ["a tip elsewhere", "💡 Tip: Zkus to.", false, undefined],
  ["an entry before a pattern", "1 těles · 44 trojúhelníků", false, "1 body · 44 triangles"],
  ["several values", "12 těles · 3 480 trojúhelníků", false, "12 bodies · 3 480 triangles"],
  ["a value over two lines", "Uloženo A\nB", false, undefined],
  ["the more exact template", "Uloženo A do $& B", false, "Saved A to $& B"],
  ["a part with a translation of its own", "3 dílů · skryto", false, "3 parts · hidden"],
  ["a part that says more than the text around it", "Zaoblení 5 mm · 1 hrana", false, "Fillet 5 mm · 1 edge"],
  ["a part left out", "3 dílů", false, "3 parts"],
  [
    "a sentence within another",
    "Nejde to: Hrana chybí. Zkus jinou.",
    false,
    "Not possible: The edge is missing. Try another.",
  ],
  ["a name of every object", "constructor", true, undefined],
])("%s", (_, text, inWiki, english) => expect(lookup(text, inWiki)).toBe(english));
