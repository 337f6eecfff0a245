/** Small texts that many lists are made of. */
import { czechNumber } from "./numbers.ts";

/** A date as the user reads it; empty for what is none. */
export function czechDate(time: string | undefined): string {
  const date = new Date(time ?? "");
  return Number.isNaN(date.getTime()) ? "" : date.toLocaleDateString("cs-CZ");
}

/** The day on the person's own calendar, as file names have it. */
export function dayOf(date: Date): string {
  return new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 10);
}

/** So many days later on the calendar, at the same hour: when the clocks change, a day has 23 or 25 hours. */
export function daysLater(time: number, days: number): Date {
  const date = new Date(time);
  date.setDate(date.getDate() + days);
  return date;
}

/** The facts of one line; missing ones are left out. */
export const joined = (...parts: readonly (string | undefined | false)[]): string => parts.filter(Boolean).join(" · ");

/** What is being done, and how much of it, where that is known. */
export const withPercent = (doing: string, percent: number | undefined): string =>
  percent === undefined ? doing : `${doing} ${percent} %`;

/** Czech has a form for one, one for two to four, and one for every other number. */
const COUNTED = {
  colour: ["{} barva", "{} barvy", "{} barev"],
  copy: ["{} nová kopie", "{} nové kopie", "{} nových kopií"],
  edge: ["{} hrana", "{} hrany", "{} hran"],
  face: ["{} plocha", "{} plochy", "{} ploch"],
  filament: ["{} filament", "{} filamenty", "{} filamentů"],
  file: ["{} soubor", "{} soubory", "{} souborů"],
  hole: ["{} díra", "{} díry", "{} děr"],
  overlap: ["Překrývá se {} dvojice dílů:", "Překrývají se {} dvojice dílů:", "Překrývá se {} dvojic dílů:"],
  layer: ["{} vrstva", "{} vrstvy", "{} vrstev"],
  part: ["{} díl", "{} díly", "{} dílů"],
  piece: ["{} kus", "{} kusy", "{} kusů"],
  pieceOfSolid: ["{} samostatná část", "{} samostatné části", "{} samostatných částí"],
  point: ["{} bod", "{} body", "{} bodů"],
  solid: ["{} těleso", "{} tělesa", "{} těles"],
  step: ["{} krok", "{} kroky", "{} kroků"],
} as const;

export function counted(count: number, what: keyof typeof COUNTED): string {
  const [one, few, many] = COUNTED[what];
  return (count === 1 ? one : count >= 2 && count <= 4 ? few : many).replace("{}", czechNumber(count, 0));
}

/** A project in a list to choose from. */
export const projectText = ({ name, bodyCount: n }: { readonly name: string; readonly bodyCount: number }): string =>
  `${name} (${counted(n, "part")})`;
