/** Finds in a sliced G-code how much filament one piece takes. */
import { Refusal } from "../../core/model/refusal.ts";
import type { QuoteJob } from "../../core/model/workshop-records.ts";

type FilamentUse = Required<Pick<QuoteJob, "unit" | "amount">>;

const KIB = 1024;
/** Slicers write the figure near the beginning or the end: of a longer file only these parts are read. */
const READ_WHOLE = 512 * KIB;
const READ_END = 256 * KIB;

const USE_LINE = /^;[ \t]*(?:total[ \t]+)?filament (?:used|weight)[ \t]*(?:\[(g|mm|m)\])?[ \t]*[:=](.*)$/gim;
/** One number; printers with several extruders give a list, which no single spool can answer for. */
const ONE_VALUE = /^(\d+(?:\.\d+)?)\s*(mm|g|m)?$/i;

/** A refusal is an error with the message to show. */
export async function readFilamentUse(file: File): Promise<FilamentUse> {
  const parts = file.size <= READ_WHOLE ? [file] : [file.slice(0, READ_END), file.slice(-READ_END)];
  const use = filamentUse((await Promise.all(parts.map((part) => part.text()))).join("\n"));
  if (!use) throw new Refusal("Spotřebu pro jednu cívku se nepodařilo přečíst. Zadej ji podle údajů sliceru.");
  return use;
}

export function filamentUse(gcode: string): FilamentUse | undefined {
  const uses = [...gcode.matchAll(USE_LINE)].flatMap(([, bracketed, text = ""]) => {
    const [, value, own] = ONE_VALUE.exec(text.trim()) ?? [];
    return value ? [{ value: Number(value), unit: (bracketed ?? own ?? "").toLowerCase() }] : [];
  });
  const use = uses.find(({ unit }) => unit === "g") ?? uses.find(({ unit }) => unit);
  if (!use || use.value <= 0) return undefined;
  if (use.unit === "g") return { unit: "g", amount: use.value };
  return { unit: "m", amount: use.unit === "mm" ? use.value / 1000 : use.value };
}
