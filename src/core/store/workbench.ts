/**
 * Work on a part that isn't applied yet. It is stored while it goes on, and lies there again when the same part is opened,
 * whatever has become of the page meanwhile. Every window has a place of its own for it: what one has in hand, no other one
 * takes up, writes over or ends.
 */
import { takeLock } from "../platform/held-lock.ts";
import { holdsUnfinished } from "../platform/unfinished.ts";
import { crossOut, jotDown, jotted, slipsOf } from "./jotted-work.ts";
import { allKeptWork, expectWork, forgetWork, keepWork, keptWork, type Place } from "./unfinished-work.ts";

/** What is worked on. */
export interface Piece {
  readonly project: string;
  readonly id: string;
  /** Work that was begun on another shape doesn't fit. */
  readonly shape: string;
}

/** The project that is open. */
export interface InProject {
  projectId(): string;
  /** Settles when what was applied is in the store. */
  saved(): Promise<void>;
}

/** What is stored of the work: all but its way back. */
interface Packing<Work, Packed> {
  pack(work: Work): Packed;
  unpack(packed: Packed): Work;
  /** Whether somebody is asked before they leave the page in the middle of it. */
  isMuch?(work: Work): boolean;
  /** Says that there is work on the piece as it was before. */
  outdated?(): void;
  /** For work so small that it is jotted down before the store has it. That it was given up always is. */
  readonly json?: { from(packed: Packed): unknown; to(json: unknown): Packed };
}

interface Row<Packed> {
  /** When it was stored; earlier versions didn't say. */
  readonly at?: number;
  readonly shape: string;
  readonly packed: Packed;
}

interface Placed extends Piece {
  readonly place: Place;
  readonly at?: number;
}

interface Begun<Work> extends Placed {
  place: Place;
  /** Where it is jotted down. */
  readonly slip: Place;
  /** Does so; undefined once the store has answered. */
  jot?: (() => void) | undefined;
  /** Undefined as long as nothing is done. */
  read: () => Work | undefined;
  /** It has its place for good. */
  isSettled: boolean;
  isStored: boolean;
  /** When it was last sent into the store. */
  at?: number;
  hasNews: boolean;
}

/** Often enough for whoever loses the page, and no hand waits for it. */
const STORE_AFTER_MS = 500;

/** Whoever has the work in hand that lies there holds a lock of this name. */
const lockOf = (place: Place): string => `trelmo-work ${place.join(" ")}`;

const isSame = (a: Piece, b: Piece) => a.project === b.project && a.id === b.id;
const isAt = ({ place }: Placed, other?: Pick<Placed, "place">) => lockOf(place) === (other && lockOf(other.place));

/** By this another window sees that somebody has gone on with a work, also within one tick of the clock. */
const after = (works: readonly Placed[]): number => Math.max(Date.now(), ...works.map(({ at = 0 }) => at + 1));

export type Workbench<Work> = ReturnType<typeof createWorkbench<Work, unknown>>;

export function createWorkbench<Work, Packed>(packing: Packing<Work, Packed>) {
  const { pack, unpack, isMuch = () => true, outdated, json } = packing;
  let inHand: Begun<Work> | undefined;
  /** By the names of the locks, what lets go of them. */
  const held = new Map<string, () => void>();
  /** With the one in hand: what was left last, with its way back, and what the store had no room for. */
  let begun: readonly Begun<Work>[] = [];
  /** What lay there before, until the work that goes on from it is stored. */
  let takenUp: readonly Placed[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let writing: Promise<unknown> = Promise.resolve();

  function inTurn<Result>(act: () => Promise<Result>): Promise<Result> {
    const done = writing.then(act);
    writing = done.catch(() => {});
    return done;
  }

  const write = (act: () => Promise<unknown>): Promise<boolean> =>
    inTurn(act).then(
      () => true,
      () => false,
    );

  /** The database keeps the order by itself, and a page that goes away has no time to wait for what was written before. */
  function writeAtOnce(act: () => Promise<unknown>): Promise<boolean> {
    const done = act().then(
      () => true,
      () => false,
    );
    writing = Promise.all([writing, done]);
    return done;
  }

  /** False when another window has in hand what lies there. */
  async function hold(place: Place): Promise<boolean> {
    const name = lockOf(place);
    const release = held.get(name) ?? (await takeLock(name));
    if (release) held.set(name, release);
    return release !== undefined;
  }

  /** Whether a page that has gone away was still writing there. */
  const isJotted = (piece: Placed): boolean =>
    slipsOf(piece.project, piece.id).some((slip) => isAt(piece, jotted(slip)));

  /**
   * The first window has the place where earlier versions of the app look: one that still runs, or that somebody goes back to,
   * finds the work, too.
   */
  async function settle(piece: Begun<Work>, before: readonly Placed[]): Promise<void> {
    const first = { ...piece, place: [piece.project, piece.id] } as const;
    const isFree =
      before.some((each) => isAt(each, first)) || (!isJotted(first) && (await keptWork(first.place)) === undefined);
    if (isFree && (await hold(first.place))) piece.place = first.place;
    else await hold(piece.place);
    piece.isSettled = true;
    piece.jot?.();
  }

  /** In turn with the writing: another window finds the work as it was left. */
  async function letGo(): Promise<void> {
    if (inHand) return;
    for (const release of held.values()) release();
    held.clear();
  }

  /** What the store was still to be told by a page that has gone away. */
  async function bringIn({ project, id }: Piece): Promise<void> {
    for (const slip of slipsOf(project, id)) {
      const place = jotted(slip)?.place;
      const release = place && (await takeLock(lockOf(place)));
      // A page that was still there has told it by now.
      const left = release && jotted(slip);
      try {
        if (!left) continue;
        const { at, row, others } = left;
        if (row) await keepWork(left.place, { ...row, at, packed: json?.to(row.packed) }, ...others);
        else {
          // A window with an earlier version of the app, which knows no such notes, may have gone on there since.
          const works = await allKeptWork(project, id);
          const isLater = (each: Place) =>
            works.some(({ place, work }) => lockOf(place) === lockOf(each) && ((work as Row<Packed>).at ?? 0) > at);
          await forgetWork(...[left.place, ...others].filter((each) => !isLater(each)));
        }
        crossOut(slip);
      } finally {
        release?.();
      }
    }
  }

  /** What no other window has in hand: this one's `own` first, then what fits the piece, and of that what was left last. */
  async function pickUp(piece: Piece, own?: Placed): Promise<(Placed & Row<Packed>) | undefined> {
    await bringIn(piece).catch(() => {});
    const works = await allKeptWork(piece.project, piece.id);
    const rows = works.map(({ place, work }) => ({ ...piece, ...(work as Row<Packed>), place }));
    const fits = ({ shape }: Piece) => Number(shape === piece.shape);
    const turn = (row: Placed & Row<Packed>) => (isAt(row, own) ? Number.POSITIVE_INFINITY : (row.at ?? 0));
    for (const row of rows.toSorted((a, b) => fits(b) - fits(a) || turn(b) - turn(a)))
      if (!isAt(row, inHand) && (await hold(row.place))) return row;
    return undefined;
  }

  async function store(piece: Begun<Work>): Promise<void> {
    const { shape, isStored } = piece;
    const work = piece.read();
    piece.hasNews = false;
    // Nothing new is no reason to give up what fits another shape.
    const before = takenUp.filter((each) => isSame(each, piece) && (work !== undefined || each.shape === shape));
    if (work === undefined && !isStored && !piece.jot && !before.length) return;
    const at = after([piece, ...before]);
    const row: Row<Packed> | undefined = work && { at, shape, packed: pack(work) };
    piece.at = at;
    piece.isStored = false;
    // Places may still change until it is written.
    const others = () => before.map(({ place }) => place);
    const jot = () => {
      const shown = row && json && { shape, packed: json.from(row.packed) };
      if (row && !json) crossOut(piece.slip);
      else jotDown(piece.slip, { at, row: shown, place: piece.place, others: others() });
    };
    piece.jot = jot;
    jot();
    // What waited for its turn may have been overtaken by what came later.
    const isLast = () => piece.jot === jot;
    const writeRow = async () =>
      isLast() && (row ? keepWork(piece.place, row, ...others()) : forgetWork(piece.place, ...others()));
    const isWritten = await (piece.isSettled ? writeAtOnce : write)(writeRow);
    if (!isLast()) return;
    if (isWritten) {
      piece.isStored = row !== undefined;
      takenUp = takenUp.filter((each) => !before.includes(each));
    } else {
      piece.isStored = false;
      piece.hasNews = true;
    }
    piece.jot = undefined;
    crossOut(piece.slip);
  }

  async function keep(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    await Promise.all(begun.filter(({ hasNews }) => hasNews).map(store));
    await writing;
  }

  function changed(): void {
    if (!inHand) return;
    inHand.hasNews = true;
    timer ??= setTimeout(() => void keep(), STORE_AFTER_MS);
  }

  holdsUnfinished({
    isUnfinished: () =>
      begun.some((piece) => {
        const work = piece === inHand || !piece.isStored ? piece.read() : undefined;
        return work !== undefined && isMuch(work);
      }),
    keep,
  });

  return {
    /** What was left of the work on this piece: by this window or another, a moment ago or before the page was lost. */
    async take(piece: Piece): Promise<Work | undefined> {
      const own = begun.find((each) => each !== inHand && isSame(each, piece) && each.shape === piece.shape);
      const work = own?.read();
      // It may still be on its way into the store, or have found no room there.
      if (own && work !== undefined && !own.isStored) {
        takenUp = [own];
        return work;
      }
      const next = await inTurn(() => pickUp(piece, own)).catch(() => undefined);
      void write(expectWork);
      takenUp = next ? [next] : [];
      // Another window may have gone on with it since.
      const isAsLeft = next?.at === own?.at;
      if (next?.shape === piece.shape)
        return work !== undefined && isAt(next, own) && isAsLeft ? work : unpack(next.packed);
      if (next) outdated?.();
      return undefined;
    },

    /** The piece is being worked on from here on; `read` gives the work as it is, and nothing as long as nothing is done. */
    begin(piece: Piece, read: () => Work | undefined): void {
      if (inHand && isSame(inHand, piece)) takenUp = [...takenUp, inHand];
      const before = takenUp.filter((each) => isSame(each, piece) && each.shape === piece.shape);
      const place: Place = [piece.project, piece.id, crypto.randomUUID()];
      const next: Begun<Work> = {
        ...piece,
        place,
        slip: place,
        read,
        isSettled: false,
        isStored: false,
        hasNews: false,
      };
      // By this other windows know that the page is still there.
      void hold(place).catch(() => {});
      void write(() => settle(next, before));
      inHand = next;
      const unstored = begun.filter((each) => !each.isStored && !isSame(each, piece) && each.read() !== undefined);
      begun = [...unstored, inHand];
      changed();
    },

    /** The work goes on. */
    changed,

    /** Leaves the work for later; returns whether there is any. */
    leave(): boolean {
      const work = inHand?.read();
      if (inHand) {
        inHand.read = () => work;
        // How it was left may be part of it.
        inHand.hasNews = true;
      }
      inHand = undefined;
      void keep();
      void write(letGo);
      return work !== undefined;
    },

    /** The work was given up, or applied: then it stays until the project is `saved`. */
    end(saved?: Promise<unknown>, piece: Piece | undefined = inHand): void {
      if (!piece) return;
      const isEnded = (each: Piece) => isSame(each, piece) && each.shape === piece.shape;
      const ended = [...begun, ...takenUp].filter(isEnded);
      // What still waits for its turn is no longer to be stored.
      const given = saved === undefined ? begun.filter(isEnded) : [];
      begun = begun.filter((each) => !ended.includes(each));
      takenUp = takenUp.filter((each) => !ended.includes(each));
      if (inHand && isSame(inHand, piece)) inHand = undefined;
      const slip: Place = [piece.project, piece.id, crypto.randomUUID()];
      const jot = () => {
        const [place, ...others] = ended.map((each) => each.place);
        if (place) jotDown(slip, { at: after(ended), place, others });
      };
      if (saved === undefined) jot();
      for (const each of given) {
        each.jot = undefined;
        crossOut(each.slip);
      }
      void write(async () => {
        await saved;
        jot();
        await forgetWork(...ended.map(({ place }) => place)).finally(() => crossOut(slip));
      });
      void write(letGo);
    },
  };
}
