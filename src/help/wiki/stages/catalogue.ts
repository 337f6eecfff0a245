/*
 * Ties the stage names used by articles to the functions that draw their demonstrations. A lookup
 * passes the pc flag on to the function found, and the names accepted are derived from the map, so
 * a new stage needs just its import and its entry.
 */
import { brushesStage } from "./brushes.ts";
import type { WikiStage } from "./drawing.ts";
import { gesturesStage } from "./gestures.ts";
import { gizmoStage } from "./gizmo.ts";
import { importsStage } from "./imports.ts";
import { modellingStage } from "./modelling.ts";
import { ordersStage } from "./orders.ts";
import { printingStage } from "./printing.ts";
import { shortcutsStage } from "./shortcuts.ts";
import { workflowStage } from "./workflow.ts";
import { workshopStage } from "./workshop.ts";

/**
 * With satisfies the entries are checked but the keys keep their exact names; a plain annotation
 * would widen StageId to string. A builder that ignores pc, such as importsStage, fits as well.
 */
const STAGES = {
  workflow: workflowStage,
  pcShortcuts: shortcutsStage,
  gizmo: gizmoStage,
  cad: modellingStage,
  brushes: brushesStage,
  overhang: printingStage,
  stepDesigner: importsStage,
  stockZip: workshopStage,
  quotesZip: ordersStage,
  gestures: gesturesStage,
} satisfies Readonly<Record<string, (pc: boolean) => WikiStage>>;

export type StageId = keyof typeof STAGES;

/** The demonstrations of an article, worded and drawn for a mouse or for a finger. */
export const buildStageDef = (stageId: StageId, pc: boolean): WikiStage => STAGES[stageId](pc);
