/**
 * Work on a part that isn't applied yet. It is stored while it goes on, and lies there again when the same part is opened,
 * whatever has become of the page meanwhile.
 */
import { holdsUnfinished } from "../platform/unfinished.ts";
import { expectWork, forgetWork, keepWork, keptWork } from "./unfinished-work.ts";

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
}

interface Row<Packed> {
  /** Tells whether another window has been at work since. */
  readonly stamp: string;
  readonly shape: string;
  readonly packed: Packed;
}

interface Begun<Work> extends Piece {
  /** Undefined as long as nothing is done. */
  read: () => Work | undefined;
  /** That of its row, once it is stored. */
  stamp: string | undefined;
  hasNews: boolean;
}

/** Often enough for whoever loses the page, and no hand waits for it. */
const STORE_AFTER_MS = 500;

export type Workbench<Work> = ReturnType<typeof createWorkbench<Work, unknown>>;

export function createWorkbench<Work, Packed>({ pack, unpack, isMuch = () => true, outdated }: Packing<Work, Packed>) {
  let inHand: Begun<Work> | undefined;
  /** With the one in hand: what was left last, with its way back, and what the store had no room for. */
  let begun: readonly Begun<Work>[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let writing: Promise<unknown> = Promise.resolve();

  function write(act: () => Promise<unknown>): Promise<boolean> {
    const written = writing.then(act).then(
      () => true,
      () => false,
    );
    writing = written;
    return written;
  }

  async function store(piece: Begun<Work>): Promise<void> {
    const { project, id, shape, stamp } = piece;
    const work = piece.read();
    piece.hasNews = false;
    if (work === undefined && !stamp) return;
    const row: Row<Packed> | undefined = work && { stamp: crypto.randomUUID(), shape, packed: pack(work) };
    piece.stamp = undefined;
    const isStored = await write(() => (row ? keepWork(project, id, row) : forgetWork(project, id)));
    if (isStored) piece.stamp = row?.stamp;
    else piece.hasNews = true;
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
        const work = piece === inHand || !piece.stamp ? piece.read() : undefined;
        return work !== undefined && isMuch(work);
      }),
    keep,
  });

  const isSame = (a: Piece, b: Piece) => a.project === b.project && a.id === b.id;
  const before = (piece: Piece) => begun.find((each) => isSame(each, piece) && each.shape === piece.shape);

  return {
    /** What was left of the work on this piece: by this window or another, a moment ago or before the page was lost. */
    async take(piece: Piece): Promise<Work | undefined> {
      const own = before(piece);
      const work = own?.read();
      // It may still be on its way into the store, or have found no room there.
      if (work !== undefined && !own?.stamp) return work;
      await writing;
      const row = (await keptWork(piece.project, piece.id).catch(() => undefined)) as Row<Packed> | undefined;
      void write(expectWork);
      if (work !== undefined && own?.stamp === row?.stamp) return work;
      if (row?.shape === piece.shape) return unpack(row.packed);
      if (row) outdated?.();
      return undefined;
    },

    /** The piece is being worked on from here on; `read` gives the work as it is, and nothing as long as nothing is done. */
    begin(piece: Piece, read: () => Work | undefined): void {
      inHand = { ...piece, read, stamp: before(piece)?.stamp, hasNews: false };
      const unstored = begun.filter((each) => !each.stamp && !isSame(each, piece) && each.read() !== undefined);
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
        // Another window may have ended its own on the same piece, and taken this one's row along.
        inHand.hasNews = true;
      }
      inHand = undefined;
      void keep();
      return work !== undefined;
    },

    /** The work was given up, or applied: then it stays until the project is `saved`. */
    end(saved?: Promise<unknown>, piece: Piece | undefined = inHand): void {
      if (!piece) return;
      const { project, id } = piece;
      begun = begun.filter((each) => !isSame(each, piece));
      if (inHand && isSame(inHand, piece)) inHand = undefined;
      void write(async () => {
        await saved;
        await forgetWork(project, id);
      });
    },
  };
}
