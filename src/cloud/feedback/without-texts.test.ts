/*
 * Checks with pairs of raw and expected text that quoted words and the tails of addresses
 * disappear from an error, while its plain wording and the function names in its stack remain.
 */
import { expect, test } from "vitest";
import { withoutTexts } from "./without-texts.ts";

// In the last row `#read (` survives because a bracket follows the name, while everything from
// `?q=` to the end of that line goes. The row with a single unclosed quotation mark loses all that
// follows it.
test.each([
  [`Unexpected token 'P', "{"jmeno":"Pepa Novák", Dlouhá 5" is not valid JSON`, "Unexpected token … is not valid JSON"],
  [
    "Unexpected token 'P', \"Pepa\nNovák\"... is not valid JSON\n    at JSON.parse",
    "Unexpected token …... is not valid JSON\n    at JSON.parse",
  ],
  ["Projekt „Držák pro Pepu“ nejde uložit", "Projekt … nejde uložit"],
  ['JSON Parse error: "Pepa Nov', "JSON Parse error: …"],
  ["Can't find variable: draw", "Can't find variable: draw"],
  [
    "Error: x\n    at #read (https://a.cz/b.js:1:2)\n    at https://a.cz/app/?q=Pepa#share=id.key:3:4\n    at c (d.js:5:6)",
    "Error: x\n    at #read (https://a.cz/b.js:1:2)\n    at https://a.cz/app/…\n    at c (d.js:5:6)",
  ],
])("%s", (text, clean) => {
  expect(withoutTexts(text)).toBe(clean);
});
