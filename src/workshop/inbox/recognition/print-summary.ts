/** What the end of a print says: the screen of a printer or its app, or the comments of a slicer. */
import { rounded } from "../../../core/model/numbers.ts";
import { plainNumber } from "../../../core/model/typed-number.ts";
import type { PrintStatus } from "../../../core/model/workshop-records.ts";
import { anyWord } from "./any-word.ts";

export interface PrintSummary {
  /** Empty when the text names none, like the brand; the numbers are 0 then. */
  readonly job: string;
  readonly grams: number;
  readonly hours: number;
  readonly status: PrintStatus;
  readonly brand: string;
}

export const parsePrintSummaryText = (text: string, fileName = ""): PrintSummary => ({
  job: jobIn(text || "", fileName).slice(0, LONGEST_JOB),
  grams: gramsIn(text || ""),
  hours: hoursIn(text || ""),
  status: statusIn(text || ""),
  brand: PRINTERS.find(([, name]) => name.test(text || ""))?.[0] ?? "",
});

const MOST_GRAMS = 10_000;
const MOST_MINUTES = 6000;
const LONGEST_JOB = 90;

const CANCELLED = anyWord("cancel*", "aborted", "zrušen*");
const FAILED = anyWord(
  ...["fail", "failed", "error", "fault", "stopped", "clog", "spaghetti"],
  ...["chyba", "selhal*", "přerušen*"],
);

function statusIn(text: string): PrintStatus {
  if (CANCELLED.test(text)) return "cancel";
  return FAILED.test(text) ? "fail" : "ok";
}

/** Looked for inside words, too: apps and slicers are called after their printers. */
const PRINTERS: readonly [brand: string, name: RegExp][] = [
  ["Anycubic", /anycubic|kobra/i],
  ["Bambu Lab", /bambu/i],
  ["Prusa", /prusa/i],
  ["Creality", /creality|ender|k1|k2/i],
  ["Elegoo", /elegoo/i],
  ["QIDI", /qidi/i],
];

const found = (term: RegExp, text: string): number | undefined => {
  const [, number] = term.exec(text) ?? [];
  return number === undefined ? undefined : Number(plainNumber(number));
};

function gramsIn(text: string): number {
  const kilograms = found(/\b(\d+(?:[.,]\d{1,3})?)\s*kg\b/i, text);
  const grams =
    found(/^;\s*(?:total\s+)?filament (?:used|weight)\s*\[g\]\s*[:=]\s*(\d+(?:[.,]\d+)?)/im, text) ??
    found(/\b((?:\d{1,2}[.,](?=\d{3}[.,]))?\d{1,5}(?:[.,]\d{1,2})?)\s*g\b/i, text) ??
    (kilograms ?? 0) * 1000;
  return grams > MOST_GRAMS ? 0 : rounded(grams, 1);
}

const ESTIMATE = /^;\s*estimated printing time[^=:\n]*[=:](.*)/im;

/** A slicer's estimate counts before any other time: its files also say when they were made. */
function hoursIn(text: string): number {
  const [, estimate = ""] = ESTIMATE.exec(text) ?? [];
  const hours = longTime(estimate || text) ?? minutes(estimate) ?? seconds(text) ?? clock(text) ?? minutes(text) ?? 0;
  return rounded(hours, 1);
}

/** All of these return hours, or undefined when the text has no such time. */
function longTime(text: string): number | undefined {
  // Neither the minutes of a phone's clock nor what is called "Háček" below it.
  const term =
    /(?:(\d{1,3})\s*d\s*)?(?<![\d:.,])(\d{1,3}(?:[.,]\d+)?)\s*(?:hod(?:in[auy]?)?|hours?|hrs?|h)(?!\p{L})\.?(?:\s*(\d{1,2})\s*m)?/iu;
  const [match, days = 0, hours = "", rest = 0] = term.exec(text) ?? [];
  return match === undefined ? undefined : Number(days) * 24 + Number(hours.replace(",", ".")) + Number(rest) / 60;
}

function minutes(text: string): number | undefined {
  const number = found(/\b(\d{1,4})\s*(?:m|min|minut)\b/i, text);
  return number && number <= MOST_MINUTES ? number / 60 : undefined;
}

function seconds(text: string): number | undefined {
  const number = found(/^;\s*TIME\s*:\s*(\d+)/im, text);
  return number === undefined ? undefined : number / 3600;
}

function clock(text: string): number | undefined {
  const [, hours, rest] = /\b(\d{1,2}):(\d{2})(?::\d{2})?\b/.exec(text) ?? [];
  return Number(rest) < 60 ? Number(hours) + Number(rest) / 60 : undefined;
}

const FILE_IN_TEXT = /([\p{L}\d_\-. ]{2,80})\.(?:gcode|bgcode|3mf|stl)\b/iu;
export const GCODE_FILE = /\.(gcode|gco|gc|bgcode)$/i;
/** Lines that say anything but the name of the job. */
const OTHER_LINE = anyWord(
  ...["100%", "100 %", "completed", "finished", "dokončen", "printing", "tisk", "anycubic", "bambu", "prusa"],
  ...["creality", "celkem", "čas", "time", "filament"],
);

function jobIn(text: string, fileName: string): string {
  // A file from a slicer is called by its own name: the models that it mentions are its parts.
  const file = GCODE_FILE.test(fileName) ? fileName.replace(GCODE_FILE, "") : FILE_IN_TEXT.exec(text)?.[1];
  if (file) return file.replaceAll("_", " ").trim();
  const lines = text.split(/\r?\n/).map((line) => line.trim());
  return lines.find((line) => line.length >= 3 && line.length <= 70 && !isClock(line) && !OTHER_LINE.test(line)) ?? "";
}

const isClock = (line: string): boolean => /^\d{1,2}:\d{2}$/.test(line);
