/**
 * What an error says, without the person's own words. Errors quote what could not be read, which may be a customer's
 * address, and name the page's address, behind whose "#" the key of a shared project may stand.
 */
export const withoutTexts = (text: string): string =>
  text
    // From the first mark to the last, because what is quoted may hold such marks too.
    .replace(/["'`„“”‚‘’«»].*["'`„“”‚‘’«»]/s, "…")
    .replace(/["„“”«].*/s, "…")
    // But "#name (" is a function in a stack.
    .replace(/(?:\?|#(?![\w$]+ \()).*/g, "…");
