/** What every tool of the editor knows of it. Tools never know one another: `editor.ts` hands them what else they need. */
import type { Camera } from "three";
import type { Preferences } from "../core/model/preferences.ts";
import type { Bodies } from "../core/model/types.ts";
import type { BodyMesh } from "./scene/displayed-part.ts";
import type { SurfaceHit } from "./scene/rays.ts";
import type { BodyStore, Choice } from "./state/body-store.ts";
import type { SurfaceMode } from "./state/surface-mode.ts";
import type { ExactGeometry } from "./tools-interface.ts";

/** How a command ends once the body list has changed. */
export interface After {
  /** Which body is selected then; the selection stays when absent. */
  readonly select?: Choice;
  /** Shows the whole model, from where the person looks, when it has one more part or less can be seen of the selected one. */
  readonly frame?: boolean;
  /** Turns the phone's sheet to the selected body. */
  readonly openPanel?: boolean;
  /** The refusal when the changed list would not be a valid project. */
  readonly invalid?: string;
  /** Takes new meshes as they are, also open ones: they come from outside, or the person wants them so. */
  readonly asGiven?: boolean;
  /** Sizes and shapes have changed, not places: what stood on the bed goes on standing there. */
  readonly staysOnBed?: boolean;
}

export interface EditorContext {
  readonly store: BodyStore;
  /** Who gets the taps on the model, when they don't select. */
  readonly surfaceMode: SurfaceMode<SurfaceHit>;
  /** The exact kernel; one that knows nothing until it is set up. */
  exact(): ExactGeometry;
  /** What is displayed: every shown body, each followed by its mirrored twin. */
  meshes(): readonly BodyMesh[];
  /** The body's own mesh, never its twin; none while the body is hidden. */
  meshOf(id: string): BodyMesh | undefined;
  camera(): Camera;
  settings(): Preferences;
  /**
   * The one way to change the model, and one undo step. `change` returns the next list, or the same one for "nothing to
   * do". It refuses by throwing an error with the Czech message to show; then nothing has changed.
   */
  edit(change: (bodies: Bodies) => Bodies, after?: After): boolean;
  /**
   * What a press on a body does: selects it alone or, with `add` and in multi-selection mode, adds it to the selected ones
   * or takes it out. Ignored while the exact kernel computes.
   */
  choose(id: string, add?: boolean): void;
  /** Runs what a button does; a refusal becomes a toast and gives false. */
  attempt(act: () => void): boolean;
  /** Brings the scene and the panels in line with the state. */
  refresh(): void;
  /** Tells the rest of the app of a change that nothing in the editor has to be redrawn for. */
  tell(): void;
  /** Just one more frame. */
  redraw(): void;
  toast(text: string): void;
}
