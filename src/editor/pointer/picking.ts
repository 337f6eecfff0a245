import { type Camera, Vector3 } from "three";
import type { Body, CadResult } from "../../core/model/types.ts";
import { button } from "../../core/platform/elements.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";
import type { EditorContext } from "../editor-context.ts";
import type { BodyMesh } from "../scene/displayed-part.ts";
import { hitsOf, rayThrough, type SurfaceHit } from "../scene/rays.ts";
import type { SurfaceMode, SurfaceTool } from "../state/surface-mode.ts";
import { AXES, type Axis } from "../state/transform-rules.ts";
import type { ChoiceList } from "./choice-list.ts";
import { createTapRules, edgeChoices, edgeTolerance, nearestOnLine, type ScreenPoint } from "./pick-rules.ts";

export interface PickingHost {
  readonly choices: ChoiceList;
  readonly surfaceMode: SurfaceMode;
  /** What a tap on the model does while a tool has the taps. */
  readonly surfaceTaps: Readonly<Record<SurfaceTool, (hit: SurfaceHit) => void>>;
  /** The sizes that are written at the selected part; a tap on a side of it leads to the size across that side. */
  readonly dimensions?: { isShown(): boolean; edit(axis: Axis): void };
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

  function listen(canvas: HTMLElement, tapped: (event: PointerEvent, fingers: number) => void): void {
    const taps = createTapRules();
    canvas.addEventListener("pointerdown", (event) => {
      choices.hide();
      if (event.button === 0) taps.press(event);
    });
    canvas.addEventListener("pointermove", taps.move);
    canvas.addEventListener("pointercancel", taps.cancel);
    canvas.addEventListener("pointerup", (event) => {
      const fingers = taps.release(event);
      if (fingers && !ctx.exact().isBusy()) tapped(event, fingers);
    });
  }

  /** Two fingers step back, three or more forth. */
  function quickGesture(fingers: number): void {
    const { gestureUndo, gestureRedo } = ctx.settings();
    if (fingers === 2 && gestureUndo && store.canUndo()) {
      button("undo").click();
      ctx.toast("↶ Zpět (2 prsty)");
    } else if (fingers > 2 && gestureRedo && store.canRedo()) {
      button("redo").click();
      ctx.toast("↷ Vpřed (3 prsty)");
    }
  }

  /** `isSecond` is asked only in the 3D view: whether a part was tapped a moment ago already. */
  function tap(event: PointerEvent, canvas: HTMLElement, camera: Camera, isSecond?: (id: string) => boolean): void {
    const body = store.current();
    const result = body && ctx.exact().dataFor(body);
    const mesh = body && ctx.meshOf(body.id);
    if (body && result && mesh && ctx.exact().mode() === "edge") {
      pickEdge(event, { canvas, camera, body, result, mesh });
      return;
    }
    const hits = hitsOf(rayThrough(canvas, event, camera), ctx.meshes());
    const [hit] = hits;
    const tool = host.surfaceMode.active();
    if (!hit) return;
    if (tool) host.surfaceTaps[tool](hit);
    else if (hit.object.userData.id !== body?.id || !pickSide(hit, body, result, !!isSecond)) {
      choosePart(event, hits, isSecond);
    }
  }

  /** What a tap on the selected part means for the side that it touches, if anything. */
  function pickSide(hit: SurfaceHit, body: Body, result: CadResult | undefined, isMainView: boolean): boolean {
    const dimensions = isMainView && host.dimensions?.isShown() ? host.dimensions : undefined;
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

  /** Edges are picked by their distance on the screen, so that they are as easy to hit at every zoom. */
  function pickEdge(event: PointerEvent, seen: SeenPart): void {
    const { body, result } = seen;
    const found = edgeChoices(closeEdges(event, seen), (edge) => isVisible(edge, seen, ctx.meshes()));
    const items = found.flatMap(({ edgeId }) => {
      const edge = result.edges.find(({ id }) => id === edgeId);
      const label = edge ? `Hrana ${edge.index + 1} · ${edge.length.toFixed(1)} mm` : "";
      return { label, choose: () => ctx.exact().pickEdge(body, edgeId) };
    });
    if (items.length > 1) choices.show(event, items, "Kterou hranu chceš vybrat?");
    else if (items[0]) items[0].choose();
    else ctx.toast("Přibliž model nebo vyber hranu ze seznamu v nabídce Vybrat.");
  }

  return {
    bindView(canvas) {
      let last = { id: "", time: Number.NEGATIVE_INFINITY };
      listen(canvas, (event, fingers) => {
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
      listen(canvas, (event, fingers) => {
        if (fingers === 1) tap(event, canvas, camera());
      });
    },
  };
}

/** The selected part in one of the views. */
interface SeenPart {
  readonly canvas: HTMLElement;
  readonly camera: Camera;
  readonly body: Body;
  readonly result: CadResult;
  readonly mesh: BodyMesh;
}

/** The place on an edge that is nearest to a tap. */
interface CloseEdge extends ScreenPoint {
  readonly edgeId: number;
  readonly distance: number;
  /** The ends of the straight piece that it lies on, in the world. */
  readonly piece: readonly [Vector3, Vector3];
}

function closeEdges(event: PointerEvent, { canvas, camera, result, mesh }: SeenPart): CloseEdge[] {
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const tap = { x: event.clientX - left, y: event.clientY - top };
  const { lines, edgeGroups } = result.edgeMesh;
  const worldPoint = (index: number) => new Vector3().fromArray(lines, index * 3).applyMatrix4(mesh.matrixWorld);
  const onScreen = (point: Vector3) => {
    const { x, y, z } = point.clone().project(camera);
    return Math.abs(z) <= 1 ? { x: ((x + 1) / 2) * width, y: ((1 - y) / 2) * height } : undefined;
  };
  return edgeGroups.flatMap(({ edgeId, start, count }) => {
    let nearest: CloseEdge | undefined;
    for (let i = start; i < start + count; i += 2) {
      const piece = [worldPoint(i), worldPoint(i + 1)] as const;
      const [a, b] = [onScreen(piece[0]), onScreen(piece[1])];
      if (!a || !b) continue;
      const near = nearestOnLine(tap, a, b);
      if (near.distance < (nearest?.distance ?? Number.POSITIVE_INFINITY)) nearest = { ...near, edgeId, piece };
    }
    return nearest && nearest.distance <= edgeTolerance(event.pointerType) ? nearest : [];
  });
}

/** Whether no surface stands before the edge, where the tap was nearest to it. */
function isVisible({ x, y, piece }: CloseEdge, { canvas, camera }: SeenPart, meshes: readonly BodyMesh[]): boolean {
  const { left, top } = canvas.getBoundingClientRect();
  const ray = rayThrough(canvas, { clientX: x + left, clientY: y + top }, camera);
  const place = new Vector3();
  ray.ray.distanceSqToSegment(...piece, undefined, place);
  const away = place.distanceTo(ray.ray.origin);
  const [hit] = hitsOf(ray, meshes);
  // An edge lies in the surfaces that it bounds.
  return !hit || away <= hit.distance + Math.max(0.03, 0.0005 * away);
}
