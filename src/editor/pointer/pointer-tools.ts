/** Everything that a hand can do on the model, in the order in which a press is offered. */
import type { Camera, Object3D, Scene } from "three";
import type { Preferences } from "../../core/model/preferences.ts";
import { isTyping } from "../../core/platform/keys.ts";
import type { EditorContext } from "../editor-context.ts";
import type { GizmoState, ModelReadings } from "../editor-interface.ts";
import { looseBox } from "../scene/bounds.ts";
import type { Cameras } from "../scene/cameras.ts";
import { type Placement, pose } from "../scene/displayed-part.ts";
import { setupChoiceList } from "./choice-list.ts";
import { setupDragMoving } from "./drag-moving.ts";
import { setupGizmo } from "./gizmo.ts";
import { setupMeasuring } from "./measuring.ts";
import { type Picking, type PickingHost, setupPicking } from "./picking.ts";
import { setupPressOrder } from "./press-order.ts";

interface PointerHost {
  readonly scene: Scene;
  readonly canvas: HTMLElement;
  readonly cameras: Cameras;
  readonly toScreen: ModelReadings["toScreen"];
  readonly dimensions: PickingHost["dimensions"];
  /** The 3D view shows the model, and not a preview in its place. */
  isModelShown(): boolean;
  /** Shows the selected part's numbers as a hand has dragged them so far. */
  showNumbers(dragged: Partial<Placement>): void;
}

interface PointerTools {
  /** Another view of the model picks, too. */
  readonly bindPicking: Picking["bind"];
  /** What a hand takes hold of beside the part itself. */
  readonly handles: Object3D;
  isMeasuring(): boolean;
  /** Puts back what a hand holds; returns whether there was anything. */
  drop(): boolean;
  gizmoState(): GizmoState;
  /** Follows every edit: what was measured or offered is no longer true. */
  edited(): void;
  /** Ends whatever uses the taps, since another part or project is worked on now. */
  end(): void;
  /** Lets go of the model, which is about to disappear. */
  leave(): void;
  refresh(): void;
  beforeFrame(camera: Camera): void;
  afterFrame(): void;
  applyPreferences(preferences: Preferences): void;
}

export function setupPointerTools(ctx: EditorContext, host: PointerHost): PointerTools {
  const { scene, canvas, cameras } = host;
  const { surfaceMode } = ctx;
  const choices = setupChoiceList();
  /** Part, handles and fields go with the hand; the record follows when it lets go. */
  function dragged(id: string, changes: Partial<Placement>): void {
    pose(ctx.meshes(), id, changes);
    gizmo.sync();
    if (id === ctx.store.current()?.id) host.showNumbers(changes);
  }
  const gizmo = setupGizmo(ctx, {
    scene,
    canvas,
    begins: endMode,
    dragged,
    isBlocked: () =>
      dragMoving.isOn() ||
      !!surfaceMode.active() ||
      ctx.exact().isBusy() ||
      ctx.exact().mode() === "edge" ||
      !host.isModelShown(),
  });
  const dragMoving = setupDragMoving(ctx, {
    canvas,
    isMouseFree: () => gizmo.isMoving() && !surfaceMode.active() && ctx.exact().mode() === "body",
    step: gizmo.positionStep,
    begins: endMode,
    dragged,
    modeChanged: gizmo.sync,
  });
  const measuring = setupMeasuring(ctx, {
    scene,
    toScreen: host.toScreen,
    viewDistance: cameras.distance,
    begins: () => dragMoving.setMove(false),
  });
  const picking = setupPicking(ctx, {
    choices,
    dimensions: host.dimensions,
    focus(mesh) {
      cameras.focus(looseBox(mesh));
      ctx.toast(`Vycentrováno na: ${mesh.userData.body.name}`);
    },
  });
  const isPicking = () => ctx.exact().mode() !== "body";
  // The handles lie over the part, so they come before it; what neither takes turns the camera or is a tap.
  const presses = setupPressOrder(canvas, cameras.controls, [gizmo.press, dragMoving.press], isPicking);
  picking.bindView(canvas);

  function end(): void {
    choices.hide();
    surfaceMode.end();
    measuring.clear();
  }

  function endMode(): void {
    if (!surfaceMode.active()) return;
    end();
    ctx.exact().bodySelected();
    ctx.refresh();
  }

  /** Puts back what a hand holds, or ends the mode that it is in; returns whether there was anything. */
  function giveUp(): boolean {
    const isInMode = dragMoving.isOn() || !!surfaceMode.active();
    dragMoving.setMove(false);
    endMode();
    return presses.drop() || isInMode;
  }
  // Ahead of the workspace, which would close one of its layers with the same key.
  document.addEventListener(
    "keydown",
    (event) => {
      if (event.key !== "Escape" || event.defaultPrevented || isTyping(event)) return;
      if (!document.querySelector("dialog[open]") && giveUp()) event.stopImmediatePropagation();
    },
    { capture: true },
  );

  return {
    bindPicking: picking.bind,
    handles: gizmo.handles,
    isMeasuring: measuring.isOn,
    drop: presses.drop,
    gizmoState: gizmo.state,
    edited() {
      choices.hide();
      surfaceMode.endUnlessOn(ctx.store.current()?.id);
      measuring.clear();
    },
    end,
    leave: () => dragMoving.setMove(false),
    refresh() {
      measuring.refresh();
      gizmo.sync();
    },
    beforeFrame: gizmo.keepSize,
    afterFrame: measuring.follow,
    applyPreferences: gizmo.applyPreferences,
  };
}
