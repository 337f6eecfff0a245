import type { OrbitControls } from "three/addons/controls/OrbitControls.js";
import { finishEntry } from "../../core/platform/number-field.ts";

/** What a pointer does from the press that was claimed until it is lifted. */
export interface Gesture {
  move(event: PointerEvent): void;
  /** `finished` is false when the system took the pointer away: then nothing must have happened. */
  end(finished: boolean): void;
}

/** Returns a gesture when the press is its own. */
type Claimant = (press: PointerEvent) => Gesture | undefined;

/** A finger that comes this soon after the first one belongs to it: two fingers turn, zoom or tap. */
const TOGETHER_MS = 250;
/** A finger that is lifted so soon and hardly moved has tapped. It cannot get past the handles, which lie over the parts. */
const TAP = { milliseconds: 250, pixels: 10 };
/** While faces or edges are picked, a mouse that hardly moved means them, too, and not the handle before them. */
const CLICK_PIXELS = 6;

/**
 * Offers every press on the canvas to the claimants in their order. What nobody claims goes on to the camera and to
 * picking; a claimed pointer is seen by its claimant alone until it is lifted, and fingers that join it later by nobody.
 * `drop` ends a claimed gesture as if nothing had happened, and returns whether there was one. `isPicking` tells whether
 * faces or edges are wanted.
 */
export function setupPressOrder(
  canvas: HTMLElement,
  controls: OrbitControls,
  claimants: readonly Claimant[],
  isPicking: () => boolean,
): { drop(): boolean } {
  let held: { press: PointerEvent; gesture: Gesture } | undefined;
  let passedOn: PointerEvent | undefined;

  function press(event: PointerEvent): void {
    if (event === passedOn) return;
    finishEntry();
    if (held && event.pointerType === "touch" && event.timeStamp - held.press.timeStamp < TOGETHER_MS) {
      passOn(held.press);
      return;
    }
    if (!held) {
      const gesture = event.isPrimary ? firstAnswer(claimants, event) : undefined;
      if (!gesture) return;
      held = { press: event, gesture };
      controls.enabled = false;
      try {
        canvas.setPointerCapture(event.pointerId);
      } catch {
        // A pointer made by a script cannot be captured, and its events arrive here all the same.
      }
    }
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  /** The finger only happened to land on a handle: the camera and picking get its press after all. */
  function passOn(first: PointerEvent): void {
    letGo(false);
    passedOn = new PointerEvent(first.type, first);
    canvas.dispatchEvent(passedOn);
  }

  function letGo(finished: boolean): void {
    const gesture = held?.gesture;
    held = undefined;
    controls.enabled = true;
    gesture?.end(finished);
  }

  function follow(event: PointerEvent): void {
    if (event.pointerId !== held?.press.pointerId) return;
    if (event.type === "pointerup" && isTap(held.press, event, isPicking())) {
      passOn(held.press);
      return;
    }
    event.stopPropagation();
    if (event.type === "pointermove") held.gesture.move(event);
    else letGo(event.type === "pointerup");
  }

  canvas.addEventListener("pointerdown", press, { capture: true });
  // The camera listens on the document, so its events are stopped before they get there.
  for (const type of ["pointermove", "pointerup", "pointercancel", "lostpointercapture"] as const) {
    window.addEventListener(type, follow, { capture: true });
  }

  return {
    drop() {
      const wasHeld = !!held;
      if (wasHeld) letGo(false);
      return wasHeld;
    },
  };
}

function firstAnswer(claimants: readonly Claimant[], event: PointerEvent): Gesture | undefined {
  for (const claim of claimants) {
    const gesture = claim(event);
    if (gesture) return gesture;
  }
  return undefined;
}

function isTap(press: PointerEvent, lift: PointerEvent, isPicking: boolean): boolean {
  const moved = Math.hypot(lift.clientX - press.clientX, lift.clientY - press.clientY);
  if (press.pointerType !== "touch") return isPicking && moved <= CLICK_PIXELS;
  return lift.timeStamp - press.timeStamp < TAP.milliseconds && moved <= TAP.pixels;
}
