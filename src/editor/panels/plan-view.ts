/** The model from straight above, alone or together with the 3D view. */
import "./plan-view.css";
import type { Camera, Object3D, Scene } from "three";
import { byId } from "../../core/platform/elements.ts";
import type { BodyMesh } from "../scene/displayed-part.ts";
import { createPlan, type Plan } from "../scene/plan.ts";

type ViewMode = "3d" | "2d" | "split";

interface PlanViewHost {
  readonly scene: Scene;
  /** What is drawn in the 3D view only. */
  readonly only3D: readonly Object3D[];
  meshes(): readonly BodyMesh[];
  bindPicking(canvas: HTMLElement, camera: () => Camera): void;
  invalidate(): void;
  /** The 3D view has come or gone, and what hands do in it. */
  switched(): void;
  toast(text: string): void;
}

interface PlanView {
  /** Shows the whole model in the plan. */
  fit(): void;
  show(mode: ViewMode): void;
  /** Draws the plan when something has changed; returns whether its camera still glides. */
  redraw(changed: boolean): boolean;
}

const LEAST_SHARE = 25;
const LARGEST_SHARE = 75;

export function setupPlanView(host: PlanViewHost): PlanView {
  const views = byId("workspace-views");
  const panel = byId("plan-view");
  const divider = byId("view-divider");
  const choices = [...document.querySelectorAll<HTMLInputElement>('[name="workspace-view"]')];
  let mode: ViewMode = "3d";
  let plan: Plan | undefined;
  let wasFramed = false;
  let share = 50;

  function openPlan(): Plan | undefined {
    try {
      const opened = createPlan(host);
      panel.prepend(opened.canvas);
      host.bindPicking(opened.canvas, () => opened.camera);
      new ResizeObserver(resize).observe(panel);
      return opened;
    } catch {
      host.toast("2D náhled se nepodařilo otevřít. 3D zůstává dostupné.");
      return undefined;
    }
  }

  function resize(): void {
    if (!panel.clientWidth || !panel.clientHeight) return;
    plan?.setSize(panel.clientWidth, panel.clientHeight);
    host.invalidate();
  }

  function frame(): void {
    if (!plan) return;
    plan.frame();
    wasFramed = true;
    resize();
  }

  function show(next: ViewMode): void {
    if (next !== "3d") plan ??= openPlan();
    if (next === "3d" || plan) mode = next;
    for (const choice of choices) choice.checked = choice.value === mode;
    views.dataset.mode = mode;
    byId("viewport").hidden = mode === "2d";
    panel.hidden = mode === "3d";
    divider.hidden = mode !== "split";
    if (!panel.hidden && !wasFramed) frame();
    resize();
    host.switched();
    host.invalidate();
  }

  function divide(next: number): void {
    share = Math.min(Math.max(next, LEAST_SHARE), LARGEST_SHARE);
    views.style.setProperty("--plan-share", `${share}%`);
    divider.ariaValueNow = String(Math.round(share));
  }

  for (const choice of choices) choice.onchange = () => show(choice.value as ViewMode);
  divider.onpointerdown = ({ pointerId }) => divider.setPointerCapture(pointerId);
  divider.onpointermove = ({ pointerId, clientY }) => {
    if (!divider.hasPointerCapture(pointerId)) return;
    const { top, height } = views.getBoundingClientRect();
    divide(((clientY - top) / height) * 100);
  };
  divider.onkeydown = (event) => {
    const wanted = { ArrowUp: share - 5, ArrowDown: share + 5, Home: LEAST_SHARE, End: LARGEST_SHARE }[event.key];
    if (wanted === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    divide(wanted);
  };

  return { fit: frame, show, redraw: (changed) => !panel.hidden && !!plan?.redraw(changed) };
}
