/** Does a model fit the printer? */
import type { NewRecord, PrinterRecord } from "./workshop-records.ts";

/** What every tool may know of the workshop's default printer. */
export type ActivePrinter = Omit<
  NewRecord<PrinterRecord>,
  "serviceIntervalHours" | "lastServiceHours" | "lastServiceAt" | "note" | "isDefault"
> & {
  /** Of its record, by which a printer is told from one of the same name. */
  readonly id?: number;
};

/** For whoever has told of none. A printer's form starts with it, too. */
export const USUAL_PRINTER: ActivePrinter = {
  name: "Anycubic Kobra 3 V2",
  bedX: 255,
  bedY: 255,
  bedZ: 260,
  speed: 150,
  timeFactor: 1,
  accel: 0,
  watts: 130,
  wearPerHour: 11,
  nozzle: 0.4,
};

/** Each side of the bed of a printer whose record, from another device or an old backup, has no sizes. */
export const UNKNOWN_BED = 256;

/**
 * Before the printer's form asked for it, a word in its name or note told, and whoever has a delta prints by that. A round bed is
 * as deep as wide.
 */
export const hasRoundBed = ({ isDelta, name, note, bedX, bedY }: Partial<ActivePrinter> & { readonly note?: string }) =>
  isDelta ?? (bedX === bedY && /\bdelta\b/i.test(`${name} ${note}`));

interface BedFitResult {
  /** True also when no printer is known. */
  readonly fits: boolean;
  /** The model fits only after a quarter turn. Absent without a printer. */
  readonly rotated?: boolean;
  readonly level: "none" | "ok" | "warn";
  readonly text: string;
}

type Bed = Pick<ActivePrinter, "name" | "bedX" | "bedY" | "bedZ" | "isDelta">;

const TOLERANCE = 0.05;

/** How a model lies on a bed: as it is, by a quarter turn, or not at all. */
export function placingOn(
  bedWidth: number,
  bedDepth: number,
  width: number,
  depth: number,
): "straight" | "turned" | undefined {
  const lies = (x: number, y: number) => x <= bedWidth + TOLERANCE && y <= bedDepth + TOLERANCE;
  if (lies(width, depth)) return "straight";
  return lies(depth, width) ? "turned" : undefined;
}

/** Takes the model's width, height and depth in mm, as the scene has them. */
export function checkBedFit(widthX: number, heightY: number, depthZ: number, printer?: Partial<Bed>): BedFitResult {
  if (!printer) {
    const text = "Nastav tiskárnu v Nastavení → Tiskárny pro kontrolu podložky.";
    return { fits: true, level: "none", text };
  }
  const [x, y, z] = [printer.bedX, printer.bedY, printer.bedZ].map((size) => Number(size) || 0) as [
    number,
    number,
    number,
  ];
  const placing = heightY <= z + TOLERANCE ? placingOn(x, y, widthX, depthZ) : undefined;
  const fits = placing !== undefined;
  const rotated = placing === "turned";
  const bed = `${printer.name} (${x}×${y}×${z} mm)`;
  if (!fits) {
    const text = `⚠ Přesahuje podložku ${bed} — zmenši rozměr nebo rozděl na podprojekty`;
    return { fits, rotated, level: "warn", text };
  }
  if (printer.isDelta && Math.hypot(widthX, depthZ) > x + TOLERANCE) {
    const text = `⚠ Podložka ${bed} je kulatá — ověř, že se na ni vejdou i rohy`;
    return { fits, rotated, level: "warn", text };
  }
  const text = rotated ? `✓ Vejde se na ${bed} · otoč o 90°` : `✓ Vejde se na ${bed}`;
  return { fits, rotated, level: "ok", text };
}
