/*
 * Holds the gizmo's mode, axes and steps, and offers the step and the axes as the commands
 * "gizmoStep" and "gizmoAxes". Commands, choose and setDefaults all write the same variables and
 * then call changed, so that the owner can bring handles and state up to date. Creating the
 * choices defines the commands but doesn't call changed.
 */
import type { Preferences } from "../../core/model/preferences.ts";
import { define } from "../../core/platform/commands.ts";
import type { GizmoState, GizmoTool } from "../editor-interface.ts";
import type { Transform } from "../state/transform-rules.ts";
import { POSITION_STEPS, ROTATION_STEPS } from "./gizmo-math.ts";

/** What the gizmo's handles do, in which steps and along whose axes. */
type Mode = Exclude<GizmoTool, "select">;

interface GizmoChoices {
  tool(): Mode;
  what(): Transform;
  /** Millimetres that a drag moves or resizes by; 0 is off. */
  positionStep(): number;
  /**
   * The tool is left to the owner, which also knows whether the handles are off.
   */
  state(): Omit<GizmoState, "tool">;
  choose(tool: Mode): void;
  setDefaults(preferences: Preferences): void;
}

const MODES = { translate: "pos", rotate: "rot", scale: "size" } as const satisfies Record<Mode, Transform>;

export function createGizmoChoices(toast: (text: string) => void, changed: () => void): GizmoChoices {
  let mode: Mode = "translate";
  let axes: Preferences["gizmoSpace"] = "world";
  let positionStep: number = 1;
  let rotationStep: number = 15;
  // Resizing uses the position step, so changing it in one of the two modes changes it for the
  // other.
  const step = () => (mode === "rotate" ? rotationStep : positionStep);

  define("gizmoStep", {
    isOn: () => step() > 0,
    text: () => `🧲 ${step() ? `${step()}${mode === "rotate" ? "°" : ""}` : "Vyp"}`,
    run() {
      if (mode === "rotate") rotationStep = after(ROTATION_STEPS, rotationStep);
      else positionStep = after(POSITION_STEPS, positionStep);
      // Called before the toast, so the handles and labels have the new step when the message
      // appears.
      changed();
      const size = `${step()}${mode === "rotate" ? "°" : " mm"}`;
      toast(step() ? `Přichytávání: ${size}` : "Přichytávání vypnuto");
    },
  });
  define("gizmoAxes", {
    isOn: () => axes === "local",
    text: () => (axes === "local" ? "📐 Lok" : "🌐 Svět"),
    run() {
      axes = axes === "local" ? "world" : "local";
      changed();
    },
  });

  return {
    tool: () => mode,
    what: () => MODES[mode],
    positionStep: () => positionStep,
    // The step goes out as a number, 0 for off; only the command's text turns it into a label.
    state: () => ({ snap: step(), axes }),
    choose(next) {
      mode = next;
      changed();
    },
    setDefaults(preferences) {
      positionStep = preferences.gizmoSnap;
      rotationStep = preferences.gizmoRotSnap;
      axes = preferences.gizmoSpace;
      changed();
    },
  };
}

/**
 * With the steps 0, 1, 5, 10, a 5 leads to 10 and 10 back to 0; a preference outside the list,
 * such as 3, leads to 0.
 */
const after = (steps: readonly number[], step: number) => steps[(steps.indexOf(step) + 1) % steps.length] ?? 0;
