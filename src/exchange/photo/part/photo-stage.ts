/** The photo on its canvas: fingers and mouse zoom and move it, and hand every other press to the tool in use. */
import type { PhotoRegion, Vec2 } from "../../../core/model/types.ts";
import { byId, showText } from "../../../core/platform/elements.ts";
import { oncePerFrame } from "../../../core/platform/once-per-frame.ts";
import { on } from "../../../core/platform/page-events.ts";
import type { Photo } from "../photo-image.ts";
import type { PhotoDesk } from "./photo-desk.ts";
import { nearestPoint, photoBox, toPhoto, WHOLE_PHOTO, zoomedAt } from "./photo-view.ts";

/** One finger, or the mouse, held on the photo. */
interface Press {
  /** On the stage, in layout pixels. */
  readonly start: Vec2;
  readonly at: Vec2;
  /** The same place on the photo. */
  readonly point: Vec2;
  /** Which of the tool's handles was grabbed, or −1. */
  readonly handle: number;
}

/** A second finger joins, or the system takes the pointer away. */
type PressEnd = "lifted" | "joined" | "cancelled";

export interface Picture {
  readonly pen: CanvasRenderingContext2D;
  readonly photo: Photo;
  /** Where the photo lies on the stage. */
  readonly box: PhotoRegion;
  readonly press: Press | undefined;
}

/** What a press does; there is another tool for everything that the screen can be busy with. */
export interface PhotoTool {
  /** Takes no presses for now. */
  isLocked?(): boolean;
  handles?(): readonly Vec2[];
  pointerDown?(press: Press): void;
  pointerMove?(press: Press): void;
  pointerUp?(press: Press, end: PressEnd): void;
  draw?(picture: Picture): void;
}

/** How far from a handle a press still grabs it. */
const REACH = 28;
const TAP = 9;

export const isTap = ({ start, at }: Press): boolean => Math.hypot(at[0] - start[0], at[1] - start[1]) < TAP;

export type PhotoStage = ReturnType<typeof setupPhotoStage>;

export function setupPhotoStage(desk: PhotoDesk, toolInUse: () => PhotoTool) {
  const place = byId("photo-stage");
  const canvas = byId("photo-canvas", HTMLCanvasElement);
  const pen = canvas.getContext("2d")!;
  const frames = oncePerFrame(paint);
  const pointers = new Map<number, Vec2>();
  let view = WHOLE_PHOTO;
  /** It belongs to the tool and the view in which it began. */
  let press: (Press & { id: number; tool: PhotoTool; view: typeof view }) | undefined;
  let pinch: { distance: number; zoom: number; anchor: Vec2 } | undefined;

  const size = () => ({ width: place.clientWidth, height: place.clientHeight });
  const box = () => photoBox(size(), desk.photo ?? size(), view);
  const redraw = () => frames.add(undefined);

  function setView(next: typeof view) {
    view = next;
    redraw();
  }

  function paint() {
    const { width, height } = size();
    if (!width || !height) return;
    const sharpness = Math.min(2, devicePixelRatio || 1);
    canvas.width = Math.round(width * sharpness);
    canvas.height = Math.round(height * sharpness);
    pen.scale(sharpness, sharpness);
    pen.fillStyle = "#0e141e";
    pen.fillRect(0, 0, width, height);
    const { photo } = desk;
    if (!photo) return;
    showText("photo-zoom", `${Math.round(view.zoom * 100)} %`);
    const area = box();
    pen.drawImage(photo, area.x, area.y, area.w, area.h);
    toolInUse().draw?.({ pen, photo, box: area, press });
  }

  function at({ clientX, clientY }: MouseEvent): Vec2 {
    const { left, top } = canvas.getBoundingClientRect();
    return [clientX - left, clientY - top];
  }

  function endPress(end: PressEnd) {
    const ended = press;
    press = undefined;
    ended?.tool.pointerUp?.(ended, end);
    redraw();
  }

  function twoFingers() {
    const [a, b] = [...pointers.values()] as [Vec2, Vec2];
    const middle: Vec2 = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2];
    return { distance: Math.max(1, Math.hypot(b[0] - a[0], b[1] - a[1])), middle };
  }

  function zoom(next: number, anchor: Vec2, to: Vec2) {
    if (desk.photo) setView(zoomedAt(size(), desk.photo, next, anchor, to));
  }

  canvas.addEventListener("pointerdown", (event) => {
    event.preventDefault();
    const tool = toolInUse();
    if (!desk.photo || event.button > 0 || tool.isLocked?.()) return;
    canvas.setPointerCapture(event.pointerId);
    const start = at(event);
    pointers.set(event.pointerId, start);
    if (pointers.size === 2) {
      endPress("joined");
      const { distance, middle } = twoFingers();
      pinch = { distance, zoom: view.zoom, anchor: toPhoto(box(), middle) };
    }
    if (pointers.size > 1) return;
    const handle = nearestPoint(box(), tool.handles?.() ?? [], start, REACH);
    press = { id: event.pointerId, tool, view, start, at: start, point: toPhoto(box(), start), handle };
    tool.pointerDown?.(press);
    redraw();
  });
  canvas.addEventListener("pointermove", (event) => {
    if (!pointers.has(event.pointerId)) return;
    event.preventDefault();
    pointers.set(event.pointerId, at(event));
    if (pinch && pointers.size > 1) {
      const { distance, middle } = twoFingers();
      zoom((pinch.zoom * distance) / pinch.distance, pinch.anchor, middle);
    } else if (press?.id === event.pointerId) {
      press = { ...press, at: at(event), point: toPhoto(box(), at(event)) };
      press.tool.pointerMove?.(press);
      redraw();
    }
  });

  function release(event: PointerEvent, end: PressEnd) {
    if (!pointers.delete(event.pointerId)) return;
    event.preventDefault();
    // The finger that stays after a pinch does nothing until it is put down anew.
    if (pointers.size < 2) pinch = undefined;
    if (press?.id === event.pointerId) endPress(end);
  }
  canvas.addEventListener("pointerup", (event) => release(event, "lifted"));
  canvas.addEventListener("pointercancel", (event) => release(event, "cancelled"));
  canvas.addEventListener("lostpointercapture", (event) => release(event, "cancelled"));
  canvas.addEventListener(
    "wheel",
    (event) => {
      if (!desk.photo) return;
      event.preventDefault();
      zoom(view.zoom * Math.exp(-0.001 * event.deltaY), toPhoto(box(), at(event)), at(event));
    },
    { passive: false },
  );
  new ResizeObserver(redraw).observe(place);
  on("zelvorn:sharpness", redraw);

  return {
    redraw,
    /** Shows the whole photo; a press that was going on has nothing to do with what is shown now. */
    resetView() {
      press = pinch = undefined;
      setView(WHOLE_PHOTO);
    },
    /** The photo follows the finger; a tap leaves it where it is. */
    pan(moved: Press) {
      if (!press) return;
      const [dx, dy] = isTap(moved) ? [0, 0] : [moved.at[0] - moved.start[0], moved.at[1] - moved.start[1]];
      setView({ ...press.view, x: press.view.x + dx, y: press.view.y + dy });
    },
  };
}
