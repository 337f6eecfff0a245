/**
 * The slicer lays other lines than the estimate reckons with. So as long as the model stays as it was sliced, its print takes
 * what the G-code says, wherever that is asked: nobody shall read two times for one print.
 */
import type { Bodies } from "../core/model/types.ts";
import { loadActivePrinter } from "../core/platform/active-printer.ts";
import type { FullEditor, Scope } from "../editor/editor-interface.ts";
import type { SliceOptions, SliceResult, SliceWatch } from "./printing-interface.ts";
import { type SliceSettings, sliceSettings } from "./slicer/slice-settings.ts";

interface MadeGcode {
  readonly bodies: Bodies;
  readonly printer: string;
  readonly settings: SliceSettings;
  readonly stats: SliceResult["stats"];
}

let last: MadeGcode | undefined;

/** All that is known of the default printer: its nozzle or its time factor may have changed. */
const printerNow = () => JSON.stringify(loadActivePrinter() ?? {});

export async function makeGcode(
  editor: FullEditor,
  scope: Scope,
  options: SliceOptions,
  watch: SliceWatch,
): Promise<SliceResult> {
  const made = { bodies: editor.bodiesSnapshot(), printer: printerNow(), settings: sliceSettings(options) };
  const result = await editor.slice(scope, options, watch);
  // One part alone says nothing of the whole print.
  if (!scope) last = { ...made, stats: result.stats };
  return result;
}

/** Undefined when none was made of the whole model as it stands now, for the printer that is the default one now. */
export const madeGcode = (editor: Pick<FullEditor, "bodiesSnapshot">): MadeGcode | undefined =>
  last?.bodies === editor.bodiesSnapshot() && last.printer === printerNow() ? last : undefined;

/** What the whole model takes as it was sliced; undefined when it never was as it stands now. */
export function slicedPrint(editor: Pick<FullEditor, "bodiesSnapshot">) {
  const made = madeGcode(editor);
  if (!made) return undefined;
  const { material, layerHeight, infillPct, walls, timeFactor } = made.settings;
  return {
    grams: made.stats.grams,
    /** Before the printer's time factor. */
    hours: made.stats.minutes / 60 / timeFactor,
    material: material.label,
    layerHeight,
    infill: infillPct,
    walls,
    /** The printer for which it was sliced; empty when there was none. */
    printerName: loadActivePrinter()?.name ?? "",
  };
}
