/** Tells of parts that a print would begin over nothing, and puts them right. */
import { Box3, Vector3 } from "three";
import { czechNumber } from "../../core/model/numbers.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { CheckRow } from "../../core/platform/check-rows.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { FullEditor, PrintedPart, Scope } from "../../editor/editor-interface.ts";
import type { AirStart } from "../printing-interface.ts";
import type { AirRequest } from "./mid-air-worker.ts";

const client = createWorkerClient<AirRequest, AirStart[]>(
  () => new Worker(new URL("./mid-air-worker.ts", import.meta.url), { type: "module", name: "mid-air" }),
  "Kontrolu, na čem díly stojí, se nepodařilo dokončit.",
  { rest: 30_000, isFragile: true },
);

/** More would hide the other checks. */
const MOST_ROWS = 3;
const FLAT = 0.01;

/**
 * Files keep the heights of the scene, where the bed lies at 0; the app's own slicer stands the lowest part on the bed, and so
 * does every slicer with a part that comes alone.
 */
export async function airChecks(
  editor: Pick<FullEditor, "printedParts" | "standOnBed">,
  scope: Scope,
  bed: "of the scene" | "under the model",
  signal?: AbortSignal,
): Promise<CheckRow[]> {
  const parts = editor.printedParts(scope);
  const boxes = parts.map(({ corners }) => new Box3().setFromArray(corners));
  const lowest = boxes.map(({ min }) => min.y);
  const under = Math.min(...lowest);
  const corners = parts.map((part) => part.corners);
  const found = await client
    .ask(
      { parts: corners, bed: bed === "of the scene" && !scope ? Math.min(0, under) : under },
      { transfer: corners.map(({ buffer }) => buffer), signal },
    )
    .catch((error) => {
      // A surface with gaps is named by those who cut the model into layers.
      if (signal?.aborted || error instanceof Refusal) return [];
      throw error;
    });
  /** Whether a part finds room there, and wouldn't become one with what it hovers over. */
  function hasRoomOnBed(part: number): boolean {
    const place = boxes[part]!.clone()
      .translate(new Vector3(0, -lowest[part]!, 0))
      .expandByScalar(-FLAT);
    return boxes.every((other, i) => parts[i]!.id === parts[part]!.id || !other.intersectsBox(place));
  }
  const sunk = [...parts.keys()].filter((i) => lowest[i]! < -FLAT);
  return airRows(found, parts, (part) => {
    // A part that stands on the bed of the scene hangs because another one reaches below it.
    const wrong = Math.abs(lowest[part]!) > FLAT ? [part] : sunk;
    if (!wrong.length || !wrong.every(hasRoomOnBed)) return undefined;
    return () => editor.standOnBed(wrong.map((i) => parts[i]!.id));
  });
}

/** `mend` gives what puts a part on the bed. */
export function airRows(
  found: readonly AirStart[],
  parts: readonly Pick<PrintedPart, "id" | "name">[],
  mend: (part: number) => (() => void) | undefined,
): CheckRow[] {
  // A live mirror image is the same part.
  const ids = found.map(({ part }) => parts[part]!.id);
  const named = found.filter((_, i) => ids.indexOf(ids[i]!) === i);
  const rows = named.slice(0, MOST_ROWS).map(({ part, height, isWhole }): CheckRow => {
    const { name } = parts[part]!;
    const above = czechNumber(height, 1);
    if (!isWhole) {
      const text = `Díl „${name}“ má místo, které začíná ve vzduchu, ${above} mm nad podložkou. Zapni ve sliceru podpěry, nebo ho otoč.`;
      return { level: "warn", text };
    }
    const text = `Díl „${name}“ začíná ve vzduchu, ${above} mm nad podložkou. Polož ho na podložku, nebo ve sliceru zapni podpěry.`;
    const run = mend(part);
    return { level: "warn", text, ...(run && { mend: { label: "⤓ Na podložku", run } }) };
  });
  const more = named.length - rows.length;
  return more ? [...rows, { level: "warn", text: `Ve vzduchu začínají i další díly: ${more}.` }] : rows;
}
