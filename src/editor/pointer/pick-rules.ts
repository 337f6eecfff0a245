/** What a hand meant: the rules of picking that need neither the page nor the scene. */

type Pointer = Pick<PointerEvent, "pointerId" | "clientX" | "clientY" | "timeStamp" | "pointerType" | "isPrimary">;

/** Pixels that a tap may wander: a finger rolls, a mouse hardly moves. */
const WANDERS = { touch: 10, other: 6 };
/** Fingers that moved further than this turned or zoomed the view. */
const MOVES = 14;
const QUICK_MS = 280;

interface TapRules {
  press(pointer: Pointer): void;
  move(pointer: Pointer): void;
  cancel(pointer: Pointer): void;
  /** How many fingers have just tapped; 0 when it was something else, or when fingers are still down. */
  release(pointer: Pointer): number;
}

export function createTapRules(): TapRules {
  const down = new Map<number, Pointer>();
  let fingers = 0;
  let start = 0;
  let moved = false;
  const distance = (pointer: Pointer) => {
    const from = down.get(pointer.pointerId);
    return from ? Math.hypot(pointer.clientX - from.clientX, pointer.clientY - from.clientY) : 0;
  };
  return {
    press(pointer) {
      // A release may have got lost outside the window.
      if (pointer.isPrimary) down.clear();
      down.set(pointer.pointerId, pointer);
      if (down.size === 1) {
        fingers = 0;
        start = pointer.timeStamp;
        moved = false;
      }
      fingers = Math.max(fingers, down.size);
    },
    move(pointer) {
      if (distance(pointer) > MOVES) moved = true;
    },
    cancel(pointer) {
      if (down.delete(pointer.pointerId)) moved = true;
    },
    release(pointer) {
      const wandered = distance(pointer);
      if (!down.delete(pointer.pointerId) || down.size > 0 || moved) return 0;
      const isTap =
        fingers === 1
          ? wandered <= (pointer.pointerType === "touch" ? WANDERS.touch : WANDERS.other)
          : wandered <= MOVES && pointer.timeStamp - start < QUICK_MS;
      return isTap ? fingers : 0;
    },
  };
}

export interface ScreenPoint {
  readonly x: number;
  readonly y: number;
}

/** The point of a line on the screen that is nearest to another point, and how far apart they are. */
export function nearestOnLine(point: ScreenPoint, a: ScreenPoint, b: ScreenPoint): ScreenPoint & { distance: number } {
  const [dx, dy] = [b.x - a.x, b.y - a.y];
  const along = ((point.x - a.x) * dx + (point.y - a.y) * dy) / (dx * dx + dy * dy || 1);
  const share = Math.min(1, Math.max(0, along));
  const [x, y] = [a.x + share * dx, a.y + share * dy];
  return { x, y, distance: Math.hypot(point.x - x, point.y - y) };
}

/** Pixels within which a tap means an edge; never less on a small part, so that a finger finds it at every zoom. */
export const edgeTolerance = (pointerType: string): number => (pointerType === "touch" ? 18 : 10);

const MAX_CHOICES = 4;
/** Edges this many pixels further away than the nearest one may have been meant as well. */
const AS_GOOD = 5;

/** The edges that a tap may have meant. Looking whether one is visible is slow, so it asks no more often than it must. */
export function edgeChoices<Edge extends { readonly distance: number }>(
  close: readonly Edge[],
  isVisible: (edge: Edge) => boolean,
): Edge[] {
  const choices: Edge[] = [];
  for (const edge of [...close].sort((a, b) => a.distance - b.distance)) {
    const isTooFar = choices[0] && edge.distance > choices[0].distance + AS_GOOD;
    if (isTooFar || choices.length === MAX_CHOICES) break;
    if (isVisible(edge)) choices.push(edge);
  }
  return choices;
}
