/**
 * Finds any of the terms as a word, in capitals or not, with its accents or without. A star stands for any ending, a blank
 * for any white space. Beside an accented letter or a sign a word needs no end, so "poštovné" is found in "poštovného", too.
 */
export function anyWord(...terms: readonly string[]): RegExp {
  const spelt = new Set(terms.flatMap((term) => [term, term.normalize("NFD").replace(/[\u0300-\u036f]/g, "")]));
  return new RegExp([...spelt].map(pattern).join("|"), "i");
}

function pattern(term: string): string {
  const text = term.replaceAll(".", "\\.").replaceAll(" ", "\\s+").replace("*", "[a-z\\d]*");
  return `${/^\w/.test(term) ? "\\b" : ""}${text}${/[\w*]$/.test(term) ? "\\b" : ""}`;
}
