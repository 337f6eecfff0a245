/** Small texts that many lists are made of. */

/** A date as the user reads it; empty for what is none. */
export function czechDate(time: string | undefined): string {
  const date = new Date(time ?? "");
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleDateString("cs-CZ");
}

/** The day on the person's own calendar, as file names have it. */
export function dayOf(date: Date): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 10);
}

/** The facts of one line; missing ones are left out. */
export const joined = (...parts: readonly (string | undefined | false)[]): string => parts.filter(Boolean).join(" · ");

/** What is being done, and how much of it, where that is known. */
export const withPercent = (doing: string, percent: number | undefined): string =>
  percent === undefined ? doing : `${doing} ${percent} %`;

/** The text for this count: Czech has a form for one, one for two to four, and one for every other number. */
export const counted = (count: number, one: string, few: string, many: string): string =>
  count === 1 ? one : count >= 2 && count <= 4 ? few : many;

export const filamentCount = (count: number): string =>
  counted(count, "1 filament", `${count} filamenty`, `${count} filamentů`);

/** A project in a list to choose from. */
export const projectText = ({ name, bodyCount: n }: { readonly name: string; readonly bodyCount: number }): string =>
  counted(n, `${name} (${n} díl)`, `${name} (${n} díly)`, `${name} (${n} dílů)`);
