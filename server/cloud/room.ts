/**
 * Bounds what callers make the server hold in memory: what they send until it has been worked on, and what they fetch
 * until they have read it. Whoever has to wait is neither read nor answered yet.
 */

/** As much as the largest upload. */
const EACH = 64_000_000;
/** Takes no more than its connection does, and never waits: logins, and short answers. */
export const SMALL = 64_000;
/** Clients wait no longer for a transfer. */
const LONGEST = 180_000;
/** What even a poor line moves in a millisecond, and for how long it may move less. */
const SLOWEST = 20;
const PATIENCE = 3_000;

export interface Visitor {
  /** The account, or the network of who has proven none. */
  readonly caller: string;
  readonly network: string;
  readonly bytes: number;
  isGone(): boolean;
  /** Breaks the connection off. */
  end(): void;
}

export interface Place {
  /** Tells that the caller has sent or taken so many bytes, and is expected to go on. */
  moved(bytes: number): void;
  /** Tells that from now on the caller waits for the server. */
  rest(): void;
  leave(): void;
}

export interface Room {
  /** Waits until there is room; the place has to be left when the transfer is done with. */
  enter(visitor: Visitor): Promise<Place>;
}

export function openRoom(all = 4 * EACH, each = EACH): Room {
  /** With what each has moved, and since when: Infinity while the server itself is at work. */
  const inside = new Map<Visitor, { since: number; moved: number }>();
  const waiting = new Map<Visitor, () => void>();
  /** Bytes by whom they are held for. */
  const held = new Map<string, number>();
  /** The networks that have lost a place since somebody waits: their turn comes after everybody else's. */
  const slow = new Set<string>();
  let isLooking = false;

  const fits = (whose: string, bytes: number, most: number) => (held.get(whose) ?? 0) + bytes <= most;

  function count({ caller, network }: Visitor, bytes: number) {
    for (const whose of ["all", `by ${caller}`, `at ${network}`]) {
      const now = (held.get(whose) ?? 0) + bytes;
      if (now > 0) held.set(whose, now);
      else held.delete(whose);
    }
  }

  function leave(visitor: Visitor) {
    if (inside.delete(visitor)) count(visitor, -visitor.bytes);
  }

  function admit() {
    const order = [...waiting.keys()];
    const isSlow = ({ network }: Visitor) => slow.has(network);
    for (const next of [...order.filter((visitor) => !isSlow(visitor)), ...order.filter(isSlow)]) {
      const { caller, network, bytes } = next;
      if (!next.isGone()) {
        if (!fits(`by ${caller}`, bytes, each)) continue;
        // Accounts are made in a moment, so many of them at one place don't get everything either.
        if (!fits(`at ${network}`, bytes, Math.max(each, all / 2))) continue;
        // Nobody goes past the first one for whom there is no room at all, or a large transfer would wait for ever.
        if (!fits("all", bytes, all)) break;
      }
      const enter = waiting.get(next);
      waiting.delete(next);
      enter?.();
    }
    if (waiting.size === 0) slow.clear();
    else if (!isLooking) {
      isLooking = true;
      setTimeout(look, 500).unref();
    }
  }

  /** A slow line harms nobody until somebody waits. Then whoever moves next to nothing loses the place. */
  function look() {
    isLooking = false;
    const now = performance.now();
    for (const [visitor, stay] of inside) {
      const time = now - stay.since;
      if (time < PATIENCE) continue;
      if (stay.moved < time * Math.max(SLOWEST, visitor.bytes / LONGEST)) {
        slow.add(visitor.network);
        leave(visitor);
        visitor.end();
      }
      // What moved long ago excuses nobody who stands still now.
      Object.assign(stay, { since: now, moved: 0 });
    }
    admit();
  }

  return {
    async enter(visitor) {
      if (visitor.bytes <= SMALL) return { moved() {}, rest() {}, leave() {} };
      const stay = { since: 0, moved: 0 };
      await new Promise<void>((enter) => {
        waiting.set(visitor, () => {
          stay.since = performance.now();
          inside.set(visitor, stay);
          count(visitor, visitor.bytes);
          enter();
        });
        admit();
      });
      return {
        moved(bytes) {
          if (stay.since === Infinity) Object.assign(stay, { since: performance.now(), moved: 0 });
          stay.moved += bytes;
        },
        rest() {
          stay.since = Infinity;
        },
        leave() {
          leave(visitor);
          admit();
        },
      };
    },
  };
}
