/*
 * Keeps the gizmo's mode, axes and two step sizes in variables that live as long as the bar. A
 * click on a button changes one of them and calls update, which repaints the buttons from state()
 * and then tells the caller through changed. The returned functions read the same variables, so
 * they give the current choice at each call. Setup paints nothing itself: the labels first match
 * the variables after setDefaults or a click.
 */
import type { Preferences } from "../../core/model/preferences.ts";
import { button, byId } from "../../core/platform/elements.ts";
import type { GizmoState } from "../editor-interface.ts";
import type { Transform } from "../state/transform-rules.ts";
import { POSITION_STEPS, ROTATION_STEPS } from "./gizmo-math.ts";

type Space = Preferences["gizmoSpace"];

/** What the gizmo's handles do, in which steps and along whose axes; chosen on the bar beside the model. */
export interface GizmoBar {
  what(): Transform;
  space(): Space;
  /** Millimetres that a drag moves or resizes by; 0 is off. */
  positionStep(): number;
  /** The step of what is being done now. */
  step(): number;
  state(): GizmoState;
  setDefaults(preferences: Preferences): void;
  show(visible: boolean): void;
}

/**
 * The keys are what the buttons carry in data-gizmo-mode, the values are the fields of a part that
 * a drag changes.
 */
const MODES = { translate: "pos", rotate: "rot", scale: "size" } as const satisfies Record<string, Transform>;
type Mode = keyof typeof MODES;
/**
 * Object.hasOwn rejects inherited names such as "toString", which the in operator would let
 * through.
 */
const isMode = (name: string | undefined): name is Mode => Object.hasOwn(MODES, name ?? "");

export function setupGizmoBar(toast: (text: string) => void, changed: () => void): GizmoBar {
  const bar = byId("gizmo-bar");
  const modes = [...bar.querySelectorAll<HTMLButtonElement>("[data-gizmo-mode]")];
  const snap = button("gizmo-snap");
  const spaces = button("gizmo-space");
  let mode: Mode = "translate";
  let space: Space = "world";
  let positionStep: number = 1;
  let rotationStep: number = 15;
  const unit = () => (mode === "rotate" ? "°" : "");
  // Moving and resizing share one step, turning has its own.
  const step = () => (mode === "rotate" ? rotationStep : positionStep);
  // While turning with step 15 the label is "🧲 15°", while moving with step 5 it is "🧲 5"; step 0
  // gives "🧲 Vyp" and an unpressed button.
  const state = () => ({
    tool: mode,
    snap: `🧲 ${step() ? `${step()}${unit()}` : "Vyp"}`,
    isSnapping: step() > 0,
    axes: space === "local" ? "📐 Lok" : "🌐 Svět",
    hasOwnAxes: space === "local",
  });

  function update(): void {
    const { tool, ...shown } = state();
    for (const choice of modes) choice.ariaPressed = String(choice.dataset.gizmoMode === tool);
    snap.textContent = shown.snap;
    snap.ariaPressed = String(shown.isSnapping);
    spaces.textContent = shown.axes;
    spaces.ariaPressed = String(shown.hasOwnAxes);
    // Comes last, so that the listener finds the bar already repainted.
    changed();
  }

  for (const choice of modes) {
    choice.onclick = () => {
      const { gizmoMode } = choice.dataset;
      if (isMode(gizmoMode)) mode = gizmoMode;
      update();
    };
  }
  snap.onclick = () => {
    if (mode === "rotate") rotationStep = after(ROTATION_STEPS, rotationStep);
    else positionStep = after(POSITION_STEPS, positionStep);
    update();
    // The button leaves millimetres out, the toast names them: 5 becomes "5 mm", 45 becomes "45°".
    const size = `${step()}${unit() || " mm"}`;
    toast(step() ? `Přichytávání: ${size}` : "Přichytávání vypnuto");
  };
  spaces.onclick = () => {
    space = space === "local" ? "world" : "local";
    update();
  };

  return {
    what: () => MODES[mode],
    space: () => space,
    positionStep: () => positionStep,
    step,
    state,
    // The mode stays as it was; only steps and axes are replaced.
    setDefaults(preferences) {
      positionStep = preferences.gizmoSnap;
      rotationStep = preferences.gizmoRotSnap;
      space = preferences.gizmoSpace;
      update();
    },
    show(visible) {
      bar.hidden = !visible;
    },
  };
}

/**
 * The last step wraps round to the first, and a step that isn't in the list also leads to the
 * first, because indexOf gives -1.
 */
const after = (steps: readonly number[], step: number) => steps[(steps.indexOf(step) + 1) % steps.length] ?? 0;
