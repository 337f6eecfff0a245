import { Refusal } from "../core/model/refusal.ts";

/** What the person reads when a STEP file cannot be read. */
export const DAMAGED = "Soubor STEP je poškozený nebo to žádný STEP není. Ulož ho z původního programu znovu.";

/** Every STEP file begins with its standard; a byte order mark or a comment may come before it. */
export function refuseForeignFile(file: ArrayBuffer): void {
  const start = new TextDecoder("latin1").decode(file.slice(0, 4096));
  if (!start.includes("ISO-10303-21")) throw new Refusal(DAMAGED);
}
