import { expect, test } from "vitest";
import { passwordProblem } from "./password-rules.ts";

const SHORT = "Heslo musí mít aspoň 8 znaků.";
const WEAK = "Tohle heslo je moc snadné na uhodnutí. Zkus delší, třeba tři slova.";
const NAMED = "Heslo nesmí obsahovat jméno.";

test.each([
  ["jana", "zelvorn", SHORT],
  ["jana", "Heslo1234", WEAK],
  ["jana", "74920365187", WEAK],
  ["jana", "749203651872", ""],
  ["jana", "ŽŽŽŽŽŽŽŽŽŽŽŽŽ", WEAK],
  [" Jana ", "xxJANAxx12", NAMED],
  ["ja", "jablko a hruška", ""],
  ["jana", "tři dlouhá slova", ""],
])("%s with the password %s: %s", (name, password, problem) => expect(passwordProblem(name, password)).toBe(problem));
