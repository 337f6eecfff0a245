/**
 * The slicer lays other lines than the estimate reckons with. So as long as the model stays as it was sliced, its print takes
 * what the G-code says, wherever that is asked: nobody shall read two times for one print.
 */
import type { Bodies } from "../core/model/types.ts";
import { loadActivePrinter } from "../core/platform/active-printer.ts";
import type { FullEditor, Scope } from "../editor/editor-interface.ts";
import type { SlicedPrintOf, SliceOptions, SliceResult, SliceWatch } from "./printing-interface.ts";
import { sliceSettings } from "./slicer/slice-settings.ts";

interface MadeGcode {
  readonly bodies: Bodies;
  readonly printer: string | undefined;
  readonly options: SliceOptions;
  readonly stats: SliceResult["stats"];
}

let last: MadeGcode | undefined;

export async function makeGcode(
  editor: FullEditor,
  scope: Scope,
  options: SliceOptions,
  watch: SliceWatch,
): Promise<SliceResult> {
  const made = { bodies: editor.bodiesSnapshot(), printer: loadActivePrinter()?.name, options };
  const result = await editor.slice(scope, options, watch);
  // One part alone says nothing of the whole print.
  if (!scope) last = { ...made, stats: result.stats };
  return result;
}

/** Undefined when none was made of the whole model as it stands now, for the printer that is the default one now. */
export const madeGcode = (editor: Pick<FullEditor, "bodiesSnapshot">): MadeGcode | undefined =>
  last?.bodies === editor.bodiesSnapshot() && last.printer === loadActivePrinter()?.name ? last : undefined;

export const slicedPrint: SlicedPrintOf = (editor) => {
  const made = madeGcode(editor);
  if (!made) return undefined;
  const { material, layerHeight, infillPct, walls, timeFactor } = sliceSettings(made.options);
  const { grams, minutes } = made.stats;
  const hours = minutes / 60 / timeFactor;
  return {
    grams,
    hours,
    material: material.label,
    layerHeight,
    infill: infillPct,
    walls,
    printerName: made.printer ?? "",
  };
};
