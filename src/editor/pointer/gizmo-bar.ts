import type { Preferences } from "../../core/model/preferences.ts";
import { button, byId } from "../../core/platform/elements.ts";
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
  setDefaults(preferences: Preferences): void;
  show(visible: boolean): void;
}

const MODES = new Map<string | undefined, Transform>([
  ["translate", "pos"],
  ["rotate", "rot"],
  ["scale", "size"],
]);

export function setupGizmoBar(toast: (text: string) => void, changed: () => void): GizmoBar {
  const bar = byId("gizmo-bar");
  const modes = [...bar.querySelectorAll<HTMLButtonElement>("[data-gizmo-mode]")];
  const snap = button("gizmo-snap");
  const spaces = button("gizmo-space");
  let what: Transform = "pos";
  let space: Space = "world";
  let positionStep: number = 1;
  let rotationStep: number = 15;
  const step = () => (what === "rot" ? rotationStep : positionStep);

  function update(): void {
    for (const mode of modes) mode.ariaPressed = String(MODES.get(mode.dataset.gizmoMode) === what);
    snap.textContent = `🧲 ${step() ? `${step()}${what === "rot" ? "°" : ""}` : "Vyp"}`;
    snap.ariaPressed = String(step() > 0);
    spaces.textContent = space === "local" ? "📐 Lok" : "🌐 Svět";
    spaces.ariaPressed = String(space === "local");
    changed();
  }

  for (const mode of modes) {
    mode.onclick = () => {
      what = MODES.get(mode.dataset.gizmoMode) ?? what;
      update();
    };
  }
  snap.onclick = () => {
    if (what === "rot") rotationStep = after(ROTATION_STEPS, rotationStep);
    else positionStep = after(POSITION_STEPS, positionStep);
    update();
    const size = `${step()}${what === "rot" ? "°" : " mm"}`;
    toast(step() ? `Přichytávání: ${size}` : "Přichytávání vypnuto");
  };
  spaces.onclick = () => {
    space = space === "local" ? "world" : "local";
    update();
  };

  return {
    what: () => what,
    space: () => space,
    positionStep: () => positionStep,
    step,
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

const after = (steps: readonly number[], step: number) => steps[(steps.indexOf(step) + 1) % steps.length] ?? 0;
