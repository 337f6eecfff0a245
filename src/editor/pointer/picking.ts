import type { Camera, Raycaster } from "three";
import { AXES, type Axis } from "../../core/model/axes.ts";
import type { Body, CadEdge, CadResult } from "../../core/model/types.ts";
import { runCommand } from "../../core/platform/commands.ts";
import { on } from "../../core/platform/page-events.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";
import type { EditorContext } from "../editor-context.ts";
import type { BodyMesh } from "../scene/displayed-part.ts";
import { type ClientPoint, hitsOf, rayThrough, type SurfaceHit } from "../scene/rays.ts";
import type { ChoiceList } from "./choice-list.ts";
import { edgesAt, type SeenPart } from "./edge-picking.ts";
import { createTapRules } from "./pick-rules.ts";

export interface PickingHost {
  readonly choices: ChoiceList;
  /** The sizes that are written at the selected part; a tap on a side of it leads to the size across that side. */
  readonly dimensions: { isShown(): boolean; edit(axis: Axis): void };
  /** Turns the camera to one part. */
  focus(mesh: BodyMesh): void;
}

/** Answers taps on the model: what is selected, which face or edge is picked, or what a tool does with the point. */
export interface Picking {
  /** The 3D view, where quick taps of several fingers step back and forth as well. */
  bindView(canvas: HTMLElement): void;
  /** Another view of the same model, with a camera of its own. */
  bind(canvas: HTMLElement, camera: () => Camera): void;
}

const DOUBLE_TAP_MS = 330;

export function setupPicking(ctx: EditorContext, host: PickingHost): Picking {
  const { store } = ctx;
  const { choices } = host;

  function listen(
    canvas: HTMLElement,
    camera: () => Camera,
    tapped: (event: PointerEvent, fingers: number) => void,
  ): void {
    const taps = createTapRules();
    canvas.addEventListener("pointerdown", (event) => {
      choices.hide();
      early = undefined;
      if (event.button === 0) taps.press(event);
    });
    canvas.addEventListener("pointermove", taps.move);
    canvas.addEventListener("pointercancel", taps.cancel);
    canvas.addEventListener("pointerup", (event) => {
      const fingers = taps.release(event);
      const faces = ctx.exact().preparing();
      if (fingers === 1 && faces !== undefined) void pickAfter(faces, rayThrough(canvas, event, camera()));
      else if (fingers && !ctx.exact().isBusy()) tapped(event, fingers);
    });
    // Else the finger would press on what its tap has just opened there.
    canvas.addEventListener("touchend", (event) => event.cancelable && event.preventDefault());
  }

  /** The last tap that came before there were faces to pick. */
  let early: Raycaster | undefined;
  async function pickAfter(faces: Promise<void>, ray: Raycaster) {
    early = ray;
    await faces;
    if (early === ray && ctx.exact().mode() === "face") pickSeen(ray);
  }

  /** Two fingers step back, three or more forth. */
  function quickGesture(fingers: number): void {
    const { gestureUndo, gestureRedo } = ctx.settings();
    if (fingers === 2 && gestureUndo && store.canUndo()) {
      runCommand("undo");
      ctx.toast("↶ Zpět (2 prsty)");
    } else if (fingers > 2 && gestureRedo && store.canRedo()) {
      runCommand("redo");
      ctx.toast("↷ Vpřed (3 prsty)");
    }
  }

  /** `isSecond` is asked only in the 3D view: whether a part was tapped a moment ago already. */
  function tap(event: PointerEvent, canvas: HTMLElement, camera: Camera, isSecond?: (id: string) => boolean): void {
    const body = store.current();
    const mesh = body && ctx.meshOf(body.id);
    // Only what is drawn can be picked: a twisted part is not drawn from its exact result.
    const result = mesh?.userData.result;
    if (body && result && mesh && ctx.exact().mode() === "edge") {
      pickEdge(event, body, { canvas, camera, result, mesh });
      return;
    }
    const hits = hitsOf(rayThrough(canvas, event, camera), ctx.meshes());
    const [hit] = hits;
    if (!hit) return;
    const tool = ctx.surfaceMode.active();
    const isOnSelected = hit.object.userData.id === body?.id && !event.shiftKey;
    if (tool) tool.tap(hit);
    else if (!isOnSelected || !pickSide(hit, body, result, !!isSecond)) choosePart(event, hits, isSecond);
  }

  /** What a tap on the selected part means for the side that it touches, if anything. */
  function pickSide(hit: SurfaceHit, body: Body, result: CadResult | undefined, isMainView: boolean): boolean {
    const dimensions = isMainView && host.dimensions.isShown() ? host.dimensions : undefined;
    if (result && (ctx.exact().mode() === "face" || (dimensions && body.type === "cad"))) {
      pickFace(hit, body, result);
      return true;
    }
    const normal = hit.face?.normal.toArray() ?? [];
    const across = AXES.find((axis) => Math.abs(normal[axis] ?? 0) > 0.999);
    if (!dimensions || body.type !== "box" || across === undefined) return false;
    dimensions.edit(across);
    return true;
  }

  function pickFace(hit: SurfaceHit, body: Body, result: CadResult): void {
    const corner = 3 * (hit.faceIndex ?? 0);
    const group = result.mesh.faceGroups.find(({ start, count }) => corner >= start && corner < start + count);
    if (group) ctx.exact().pickFace(body, group.faceId);
  }

  /** The face that the ray meets first, when it is one of the selected part. */
  function pickSeen(ray: Raycaster): void {
    const body = store.current();
    const [hit] = hitsOf(ray, ctx.meshes());
    if (!hit || !body || hit.object.userData.id !== body.id) return;
    const { result } = hit.object.userData;
    if (result) pickFace(hit, body, result);
  }

  function choosePart(event: PointerEvent, hits: readonly SurfaceHit[], isSecond?: (id: string) => boolean): void {
    const [nearest, ...behind] = new Set(hits.map(({ object }) => object.userData.id));
    if (!nearest) return;
    const mesh = ctx.meshOf(nearest);
    if (isSecond?.(nearest) && mesh && nearest === store.current()?.id) {
      host.focus(mesh);
      return;
    }
    const add = event.shiftKey || undefined;
    if (!behind.length) {
      ctx.choose(nearest, add);
      return;
    }
    const names = [nearest, ...behind].map((id) => ({
      label: store.find(id)?.name ?? "",
      isName: true,
      choose: () => ctx.choose(id, add),
    }));
    choices.show(event, names);
    ctx.toast("Pod tímto místem je více těles. Vyber ze seznamu.");
  }

  /** What the mouse means without pressing a handle or answering a question: the part in front, or its face. */
  function pickFront(place: ClientPoint, canvas: HTMLElement): void {
    const ray = rayThrough(canvas, place, ctx.camera());
    const [hit] = hitsOf(ray, ctx.meshes());
    if (!hit || ctx.exact().isBusy()) return;
    const { id } = hit.object.userData;
    if (id !== store.current()?.id) {
      if (!store.isSelected(id)) ctx.choose(id);
    } else if (ctx.exact().mode() === "face") pickSeen(ray);
  }

  function pickEdge(event: PointerEvent, body: Body, seen: SeenPart): void {
    const choose = (edge: CadEdge) => () => ctx.exact().pickEdge(body, edge.id);
    const edges = edgesAt(event, seen, ctx.meshes());
    const [edge] = edges;
    if (!edge) ctx.toast("Přibliž model nebo vyber hranu ze seznamu hran.");
    else if (edges.length === 1) choose(edge)();
    else {
      const items = edges.map((one) => ({
        label: `Hrana ${one.index + 1} · ${one.length.toFixed(1)} mm`,
        choose: choose(one),
      }));
      choices.show(event, items, "Kterou hranu chceš vybrat?");
    }
  }

  return {
    bindView(canvas) {
      on("trelmo:pick-front", (place) => pickFront(place, canvas));
      let last = { id: "", time: Number.NEGATIVE_INFINITY };
      listen(canvas, ctx.camera, (event, fingers) => {
        if (fingers > 1) {
          quickGesture(fingers);
          return;
        }
        tap(event, canvas, ctx.camera(), (id) => {
          const isSecond = last.id === id && event.timeStamp - last.time < DOUBLE_TAP_MS;
          last = { id: isSecond ? "" : id, time: event.timeStamp };
          return isSecond && ctx.settings().gestureFocus && !isPcShell();
        });
      });
    },
    bind(canvas, camera) {
      listen(canvas, camera, (event, fingers) => {
        if (fingers === 1) tap(event, canvas, camera());
      });
    },
  };
}
