import { MathUtils, Plane, Vector3 } from "three";
import { mapped } from "../../core/model/axes.ts";
import { FARTHEST } from "../../core/model/limits.ts";
import { rounded } from "../../core/model/numbers.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { runCommand } from "../../core/platform/commands.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";
import type { EditorContext } from "../editor-context.ts";
import { asWorldBox, looseBox } from "../scene/bounds.ts";
import type { BodyMesh, Placement } from "../scene/displayed-part.ts";
import { rayThrough } from "../scene/rays.ts";
import { withTransforms } from "../state/transform-rules.ts";
import { dragReadout, restingPlace } from "./magnet.ts";
import type { Gesture } from "./press-order.ts";

interface DragMovingHost {
  readonly canvas: HTMLElement;
  /** On a PC, the mouse may take the selected part itself. */
  isMouseFree(): boolean;
  /** Millimetres that the mouse moves a part by; 0 is off. */
  step(): number;
  /** Ends what else uses the taps. */
  begins(): void;
  /** What the hand makes of a part, before it lets go. */
  dragged(id: string, changes: Partial<Placement>): void;
  /** The gizmo gives way to the move mode. */
  modeChanged(): void;
}

/** Takes hold of the selected part itself: by mouse along the bed, by finger in the plane of the screen. */
interface DragMoving {
  press(event: PointerEvent): Gesture | undefined;
  /** On a phone a finger moves the part only while this mode is on; else it turns the view. */
  isOn(): boolean;
  setMove(on: boolean): void;
}

/** From this slope of the view on, a hand can follow the bed. */
const SLOPE = 0.25;

export function setupDragMoving(ctx: EditorContext, host: DragMovingHost): DragMoving {
  const { canvas } = host;
  const toggle = button("viewport-move");
  const readout = byId("pc-drag-readout");
  let isOn = false;
  let drop: (() => void) | undefined;

  function setMove(next: boolean): void {
    drop?.();
    isOn = next;
    toggle.ariaPressed = String(next);
    byId("viewport-move-hint").hidden = !next;
    byId("viewport").classList.toggle("moving-part", next);
    host.modeChanged();
  }

  /** The selected part, when the press is on its surface. A mouse selects what stands before it instead. */
  function grabbed(event: PointerEvent, byMouse: boolean): { mesh: BodyMesh; point: Vector3 } | undefined {
    const mesh = ctx.meshOf(ctx.store.current()?.id ?? "");
    if (!mesh || mesh.userData.pending) return undefined;
    const reachable = byMouse ? ctx.meshes() : [mesh];
    const [hit] = rayThrough(canvas, event, ctx.camera()).intersectObjects([...reachable], false);
    return hit?.object === mesh ? { mesh, point: hit.point } : undefined;
  }

  function press(event: PointerEvent): Gesture | undefined {
    const byMouse = !isOn && isPcShell() && !event.shiftKey && host.isMouseFree();
    if (!(isOn || byMouse) || event.button !== 0 || ctx.exact().isBusy()) return undefined;
    if (document.querySelector("dialog[open]")) return undefined;
    const grab = grabbed(event, byMouse);
    return grab && drag(grab.mesh, grab.point, byMouse);
  }

  function drag(mesh: BodyMesh, start: Vector3, byMouse: boolean): Gesture {
    const { id, body } = mesh.userData;
    const view = ctx.camera().getWorldDirection(new Vector3());
    const alongBed = byMouse && Math.abs(view.y) > SLOPE;
    const plane = new Plane().setFromNormalAndCoplanarPoint(alongBed ? new Vector3(0, 1, 0) : view, start);
    const boxOf = (part: BodyMesh) => asWorldBox(looseBox(part));
    const own = boxOf(mesh);
    const others = ctx
      .meshes()
      .filter(({ userData }) => userData.id !== id && !userData.mirroredTwin)
      .map(boxOf);
    let pos = body.pos;

    const putBack = () => {
      host.dragged(id, {});
      readout.hidden = true;
      drop = undefined;
      ctx.redraw();
    };
    drop = putBack;

    return {
      move(event) {
        const point = rayThrough(canvas, event, ctx.camera()).ray.intersectPlane(plane, new Vector3());
        if (!point || drop !== putBack) return;
        let offset: Vec3 = point.sub(start).toArray();
        if (byMouse) {
          const rest = restingPlace(offset, host.step(), own, event.altKey ? [] : others);
          offset = rest.offset;
          showReadout(event, dragReadout(rest));
        }
        pos = mapped(body.pos, (value, axis) => rounded(MathUtils.clamp(value + offset[axis], -FARTHEST, FARTHEST), 3));
        host.dragged(id, { pos });
        ctx.redraw();
      },
      end(finished) {
        if (drop !== putBack) return;
        // A part that was deselected meanwhile stays where it was.
        if (finished && ctx.store.current()?.id === id) {
          ctx.attempt(() => void ctx.edit((bodies) => withTransforms(bodies, "pos", new Map([[id, pos]]))));
        }
        putBack();
      },
    };
  }

  function showReadout(event: PointerEvent, text: string): void {
    const { left, top } = canvas.getBoundingClientRect();
    readout.textContent = text;
    readout.hidden = false;
    readout.style.translate = `${event.clientX - left + 18}px ${event.clientY - top + 18}px`;
  }

  toggle.onclick = () => {
    if (!ctx.store.current() || ctx.exact().isBusy()) return;
    if (!isOn) host.begins();
    setMove(!isOn);
    if (!isOn) return;
    // Only whole parts can be dragged.
    runCommand("pickBody");
    raise("trelmo:mobile-panel", { panel: "edit", open: false });
  };
  on("trelmo:selection", ({ body, busy, mode }) => {
    toggle.disabled = !body || busy;
    if (isOn && (toggle.disabled || mode !== "body")) setMove(false);
  });

  return { press, isOn: () => isOn, setMove };
}
