/** A design as files for the printer. The first two return what `download` does. */
import { binaryStl } from "../core/geometry/binary-stl.ts";
import { download, filename, share } from "../core/platform/files.ts";
import type { FileWriters } from "../exchange/exchange-interface.ts";
import { groupTo3MFParts, printerPositions, type ShownPart } from "./shown-part.ts";

type Export3MF = FileWriters["export3MF"];

export const exportGroupSTL = (parts: readonly ShownPart[], name: string): boolean =>
  download(binaryStl(parts.map(printerPositions)), `${filename(name)}.stl`, "model/stl");

export const exportGroup3MF = async (export3MF: Export3MF, parts: readonly ShownPart[], name: string) =>
  download(await export3MF(groupTo3MFParts(parts), name), `${filename(name)}.3mf`, "model/3mf");

/** Hands the file to another app; where that isn't possible it is saved. Returns what became of it, as `share` does. */
export const shareGroup3MF = async (export3MF: Export3MF, parts: readonly ShownPart[], name: string) =>
  share(await export3MF(groupTo3MFParts(parts), name), `${filename(name)}.3mf`, "model/3mf");
