/** A design as files for the printer. */
import { binaryStl } from "../core/geometry/binary-stl.ts";
import { download, filename, share } from "../core/platform/files.ts";
import type { FileWriters } from "../exchange/exchange-interface.ts";
import { groupTo3MFParts, printerPositions, type ShownPart } from "./shown-part.ts";

type Export3MF = FileWriters["export3MF"];

export function exportGroupSTL(parts: readonly ShownPart[], name: string): void {
  download(binaryStl(parts.map(printerPositions)), `${filename(name)}.stl`, "model/stl");
}

export async function exportGroup3MF(export3MF: Export3MF, parts: readonly ShownPart[], name: string): Promise<void> {
  download(await export3MF(groupTo3MFParts(parts), name), `${filename(name)}.3mf`, "model/3mf");
}

/** Hands the file to another app; where that isn't possible it is saved. Returns what became of it, as `share` does. */
export const shareGroup3MF = async (export3MF: Export3MF, parts: readonly ShownPart[], name: string) =>
  share(await export3MF(groupTo3MFParts(parts), name), `${filename(name)}.3mf`, "model/3mf");
