/** Tells whether a model prints without supports, and puts parts right that can't be begun where they stand. */
import { Box3, Vector3 } from "three";
import { refuseResin } from "../../core/model/nozzle.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { loadActivePrinter } from "../../core/platform/active-printer.ts";
import type { CheckRow } from "../../core/platform/check-rows.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { FullEditor, PrintedPart, Scope } from "../../editor/editor-interface.ts";
import type { BadStart, Overhangs } from "../printing-interface.ts";
import type { AirReport, AirRequest } from "./mid-air-worker.ts";

export const CHECKING: CheckRow = { level: "open", text: "Kontroluji, jestli model potřebuje podpěry…" };
const UNFINISHED = "Výpočet se nepodařilo dokončit. Zkus to znovu.";
const client = createWorkerClient<AirRequest, AirReport>(
  () => new Worker(new URL("./mid-air-worker.ts", import.meta.url), { type: "module", name: "mid-air" }),
  UNFINISHED,
  { rest: 30_000, isFragile: true },
);

const LONGEST_MS = 120_000;
/** More would hide the other checks. */
const MOST_ROWS = 3;
const FLAT = 0.01;
/** In mm: from here on `badStarts` names a part that hovers. Importing it would load the slicing of meshes with the app. */
const HOVERS = 0.2;

type Bed = "of the scene" | "under the model";
type CheckedEditor = Pick<FullEditor, "printedParts" | "standOnBed">;

/**
 * Files keep the heights of the scene, where the bed lies at 0; the app's own slicer stands the lowest part on the bed, and so
 * does every slicer with a part that comes alone. A check that fails is a row, too; only a model without parts has none.
 */
export async function supportChecks(
  editor: CheckedEditor,
  scope: Scope,
  bed: Bed,
  signal?: AbortSignal,
  nozzle = loadActivePrinter()?.nozzle,
): Promise<readonly CheckRow[]> {
  try {
    return await foundRows(editor, scope, bed, nozzle, signal);
  } catch (error) {
    if (signal?.aborted) return [];
    // Such as a surface with gaps; a fault of ours has no words for the person.
    const text = `Nezkontrolováno, jestli model potřebuje podpěry: ${sentenceOf(error, UNFINISHED)}`;
    return [{ level: "warn", text }];
  }
}

/** The same of a file with the whole model, in a word; undefined where it can't be told. */
export async function needsSupports(editor: CheckedEditor, signal: AbortSignal): Promise<boolean | undefined> {
  try {
    const rows = await foundRows(editor, "", "of the scene", loadActivePrinter()?.nozzle, signal);
    return rows.some(({ level }) => level !== "ok");
  } catch (error) {
    if (!signal.aborted) sentenceOf(error);
    return undefined;
  }
}

async function foundRows(
  editor: CheckedEditor,
  scope: Scope,
  bed: Bed,
  nozzle?: number,
  signal?: AbortSignal,
): Promise<CheckRow[]> {
  const parts = editor.printedParts(scope);
  if (!parts.length) return [];
  refuseResin(nozzle);
  const boxes = parts.map(({ corners }) => new Box3().setFromArray(corners));
  const lowest = boxes.map(({ min }) => min.y);
  const under = Math.min(...lowest);
  const corners = parts.map((part) => part.corners);
  const { badStarts, overhangs } = await client.ask(
    { parts: corners, bed: bed === "of the scene" && !scope ? Math.min(0, under) : under },
    { transfer: corners.map(({ buffer }) => buffer), signal, limit: { ms: LONGEST_MS, text: UNFINISHED } },
  );
  // Files keep this height, and what is said about them would seem to be wrong here.
  const isLowered = bed === "under the model" && !scope && under > HOVERS;
  const lowered = isLowered ? [loweredRow(under)] : [];
  if (overhangs !== undefined) return [...lowered, overhangRow(overhangs)];
  /** Whether a part finds room there, and wouldn't become one with what it hovers over. */
  function hasRoomOnBed(part: number): boolean {
    const place = boxes[part]!.clone()
      .translate(new Vector3(0, -lowest[part]!, 0))
      .expandByScalar(-FLAT);
    return boxes.every((other, i) => parts[i]!.id === parts[part]!.id || !other.intersectsBox(place));
  }
  const sunk = [...parts.keys()].filter((i) => lowest[i]! < -FLAT);
  const inAir = airRows(badStarts, parts, (part) => {
    // A part that stands on the bed of the scene hangs because another one reaches below it.
    const wrong = Math.abs(lowest[part]!) > FLAT ? [part] : sunk;
    if (!wrong.length || !wrong.every(hasRoomOnBed)) return undefined;
    return () => editor.standOnBed(wrong.map((i) => parts[i]!.id));
  });
  return [...lowered, ...inAir];
}

const loweredRow = (height: number): CheckRow => ({
  level: "ok",
  text: `Model visí ${czechNumber(height, 1)} mm nad podložkou, v G-code na ní stojí.`,
});

function overhangRow(found: Overhangs): CheckRow {
  if (found === "none") return { level: "ok", text: "Bez převisů, podpěry nejsou potřeba." };
  if (found === "small") return { level: "ok", text: "Malé převisy, podpěry nejsou potřeba." };
  const height = czechNumber(found, 0);
  const text = `Převisy: ve výšce ${height} mm se model při tisku prověsí. Otoč ho, nebo zapni podpěry (offline slicer je neumí).`;
  return { level: "warn", text };
}

/** `mend` gives what puts a part on the bed. */
function airRows(
  found: readonly BadStart[],
  parts: readonly Pick<PrintedPart, "id" | "name">[],
  mend: (part: number) => (() => void) | undefined,
): CheckRow[] {
  // A live mirror image is the same part.
  const ids = found.map(({ part }) => parts[part]!.id);
  const named = found.filter((_, i) => ids.indexOf(ids[i]!) === i);
  const rows = named.slice(0, MOST_ROWS).map(({ part, height, kind }): CheckRow => {
    const { name } = parts[part]!;
    const above = czechNumber(height, 1);
    const texts: Record<typeof kind, string> = {
      "on-tip": `Díl „${name}“ skoro nemá na čem stát a při tisku by se odlepil. Otoč ho na plochu, nebo zapni podpěry (offline slicer je neumí).`,
      "place-in-air": `Díl „${name}“ má místo, které začíná ve vzduchu, ${above} mm nad podložkou. Zapni podpěry (offline slicer je neumí), nebo ho otoč.`,
      "in-air": `Díl „${name}“ začíná ve vzduchu, ${above} mm nad podložkou. Polož ho na podložku, nebo zapni podpěry (offline slicer je neumí).`,
    };
    const run = kind === "in-air" ? mend(part) : undefined;
    return { level: "warn", text: texts[kind], ...(run && { mend: { label: "⤓ Na podložku", run } }) };
  });
  const more = named.length - rows.length;
  return more ? [...rows, { level: "warn", text: `Další díly, které se takhle nevytisknou: ${more}.` }] : rows;
}
