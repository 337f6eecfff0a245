/** Reads what a slicer made: G-code, or a 3MF package with the slicer's figures for each build plate. */
import { rounded } from "../../core/model/numbers.ts";
import { Refusal, refusalOf } from "../../core/model/refusal.ts";
import { loadedOnce } from "../../core/platform/loaded-once.ts";
import type { ReadSlicerFile, SlicerFileInfo, UsedFilament } from "../printing-interface.ts";
import { parseGcodeInfo } from "./gcode-info.ts";

/** The figures stand at the beginning or at the end: more of a longer file isn't read. */
const LONGEST_WHOLE = 3 * 2 ** 20;
const LONGEST_END = LONGEST_WHOLE / 2;
/** What a package may unfold to. */
const MOST_BYTES = 2 ** 30;

export const readSlicerFile: ReadSlicerFile = async (file) =>
  /\.3mf$/i.test(file.name) ? parse3mfInfo(file) : parseGcodeInfo(await endsOf(file));

async function endsOf(file: Blob): Promise<string> {
  const pieces = file.size > LONGEST_WHOLE ? [file.slice(0, LONGEST_END), file.slice(-LONGEST_END)] : [file];
  try {
    return (await Promise.all(pieces.map((piece) => piece.text()))).join("\n");
  } catch {
    throw new Refusal("Soubor nelze načíst.");
  }
}

async function parse3mfInfo(file: Blob): Promise<SlicerFileInfo> {
  const unpack = await openPackage(file).catch(refuseDamaged);
  const figures = await unpack(/slice_info\.config$/i).catch(refuseDamaged);
  const info = figures && plateInfo(await figures.text());
  if (info && (info.filaments.length || info.seconds)) return info;
  const gcode = await unpack(/\.gcode$/i).catch(refuseDamaged);
  if (gcode) return { ...parseGcodeInfo(await endsOf(gcode)), source: "3mf" };
  throw new Refusal(
    "Tenhle 3MF není naslicovaný. Ve sliceru dej „Slicovat“ a exportuj G-code (nebo „Export sliced file“).",
  );
}

function refuseDamaged(error: unknown): never {
  throw refusalOf(error, "Soubor 3MF nejde otevřít (je poškozený?).");
}

const zipReader = loadedOnce(() => import("@zip.js/zip.js/lib/zip-core-custom.js"));

/** Gives the first file with such a name, or undefined. Checked: a damaged figure would become a wrong price. */
async function openPackage(file: Blob) {
  const { BlobReader, BlobWriter, ZipReader } = await zipReader();
  const reader = new ZipReader(new BlobReader(file), { checkSignature: true, useWebWorkers: false });
  const entries = await reader.getEntries();
  return async (name: RegExp): Promise<Blob | undefined> => {
    const entry = entries.find(({ filename }) => name.test(filename));
    if (!entry || entry.directory) return undefined;
    if (entry.uncompressedSize > MOST_BYTES) throw new Error("Too large.");
    return entry.getData(new BlobWriter());
  };
}

/** The sums of all plates. A filament that several plates use is one. */
function plateInfo(text: string): SlicerFileInfo {
  let seconds = 0;
  const filaments = new Map<string, UsedFilament>();
  for (const plate of text.split(/<plate>/i).slice(1)) {
    const elements = (name: string) =>
      [...plate.matchAll(new RegExp(`<${name}\\b[^<>]*`, "g"))].map(([element]) => attributesOf(element));
    seconds += Number(elements("metadata").find(({ key }) => key === "prediction")?.value) || 0;
    for (const { id = "", type = "", color = "", used_g, used_m } of elements("filament")) {
      const grams = Number(used_g);
      if (!(grams > 0)) continue;
      const key = JSON.stringify([id, type, color]);
      const before = filaments.get(key);
      filaments.set(key, {
        grams: rounded((before?.grams ?? 0) + grams, 2),
        meters: (before?.meters ?? 0) + (Number(used_m) || 0),
        type: type.toUpperCase(),
        color,
      });
    }
  }
  return { seconds: seconds || undefined, filaments: [...filaments.values()], source: "3mf" };
}

const attributesOf = (element: string): Partial<Record<string, string>> =>
  Object.fromEntries([...element.matchAll(/\b(\w+)="([^"]*)"/g)].map(([, name, value]) => [name, value]));
