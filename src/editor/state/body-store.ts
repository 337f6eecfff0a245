import { valid } from "../../core/model/model.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { type Bodies, type Body, type BodyField, SHAPE_FIELDS } from "../../core/model/types.ts";
import { fieldOf } from "./body-edits.ts";

/**
 * The body to select after an edit: the first new one, the last of the list, or this one. With "tick-added" the new ones
 * are ticked beside those that are already.
 */
export type Choice = "added" | "last" | "tick-added" | Pick<Body, "id">;

const MAX_STEPS = 50;
/** Characters of JSON text that one stack may stand for. */
const MAX_TEXT = 32_000_000;
const INVALID = "Hodnota je mimo povolený rozsah.";

/** The bodies of the open project, what is selected of them, and the way back. */
export interface BodyStore {
  bodies(): Bodies;
  find(id: string): Body | undefined;
  /** The selected body. */
  current(): Body | undefined;
  /** The multi-selection when it holds several bodies, else the selected one. */
  selectedBodies(): Bodies;
  /** The bodies on display: not hidden, and in solo mode only the selected ones. */
  shownBodies(): Bodies;
  /** The newest record of a body that a slow tool started with, unless it was deselected, moved or reshaped meanwhile. */
  stillCurrent(started: Body): Body | undefined;
  /** Selects one body. Ticks stay only while several are wanted. */
  select(id: string | undefined): void;
  /** Ticks one more body or takes its tick off. */
  toggle(id: string): void;

  /** One undo step. `change` returns the next list, the same one for "nothing to do", or throws the message to show. */
  edit(change: (bodies: Bodies) => Bodies, select?: Choice, invalid?: string): boolean;
  undo(): boolean;
  redo(): boolean;
  canUndo(): boolean;
  canRedo(): boolean;
  load(bodies: Bodies): void;

  /** Every press on a body ticks it; without this mode it takes a key to tick several. */
  multiMode(): boolean;
  setMultiMode(on: boolean): void;
  isTicked(id: string): boolean;
  clearTicks(): void;
  tickedCount(): number;
  soloMode(): boolean;
  setSoloMode(on: boolean): void;
}

export function createBodyStore(): BodyStore {
  let bodies: Bodies = [];
  let selected: string | undefined;
  let multiMode = false;
  let soloMode = false;
  const ticked = new Set<string>();
  const past: Bodies[] = [];
  const future: Bodies[] = [];

  const find = (id: string | undefined) => bodies.find((body) => body.id === id);
  const current = () => find(selected);

  function select(id: string | undefined) {
    selected = id;
    if (!multiMode) ticked.clear();
  }

  /** Ticks of bodies that are gone, which may come back by an undo, count no more. */
  function forgetGone() {
    const there = new Set(bodies.map((body) => body.id));
    for (const id of ticked) if (!there.has(id)) ticked.delete(id);
  }
  function selectedBodies(): Bodies {
    forgetGone();
    if (ticked.size > 1) return bodies.filter((body) => ticked.has(body.id));
    const only = current();
    return only ? [only] : [];
  }

  function step(from: Bodies[], to: Bodies[]): boolean {
    const next = from.pop();
    if (!next) return false;
    to.push(bodies);
    bodies = next;
    select(bodies.at(-1)?.id);
    return true;
  }

  return {
    bodies: () => bodies,
    find,
    current,
    selectedBodies,
    shownBodies() {
      const active = soloMode ? new Set(selectedBodies()) : undefined;
      return bodies.filter((body) => !body.hidden && (!active?.size || active.has(body)));
    },
    stillCurrent(started) {
      const now = started.id === selected ? current() : undefined;
      return now && IN_PLACE.every((field) => fieldOf(now, field) === fieldOf(started, field)) ? now : undefined;
    },
    select,
    toggle(id) {
      if (!multiMode && !ticked.size && selected) ticked.add(selected);
      const isNew = !ticked.delete(id);
      if (isNew) ticked.add(id);
      // Who takes a part out with a key goes on with the others.
      selected = isNew || multiMode ? id : ([...ticked].at(-1) ?? id);
    },

    edit(change, choice, invalid = INVALID) {
      const next = change(bodies);
      if (next === bodies) return false;
      if (!valid(next)) throw new Refusal(invalid);
      past.push(bodies);
      trim(past);
      future.length = 0;
      if (choice === "tick-added") for (const { id } of added(next, bodies)) ticked.add(id);
      else if (choice) select(chosen(choice, next, bodies));
      bodies = next;
      return true;
    },
    undo: () => step(past, future),
    redo: () => step(future, past),
    canUndo: () => past.length > 0,
    canRedo: () => future.length > 0,
    load(next) {
      bodies = next;
      select(next[0]?.id);
      past.length = future.length = 0;
    },

    multiMode: () => multiMode,
    setMultiMode(on) {
      multiMode = on;
      ticked.clear();
      if (on && current()) ticked.add(selected as string);
    },
    isTicked: (id) => ticked.has(id),
    clearTicks: () => ticked.clear(),
    tickedCount() {
      forgetGone();
      return ticked.size;
    },
    soloMode: () => soloMode,
    setSoloMode(on) {
      soloMode = on;
    },
  };
}

/** Whoever changes one of these makes a running computation on the body worthless. */
const IN_PLACE: readonly BodyField[] = ["size", "pos", "rot", ...SHAPE_FIELDS];

function chosen(select: Exclude<Choice, "tick-added">, next: Bodies, before: Bodies): string | undefined {
  if (select === "last") return next.at(-1)?.id;
  return select === "added" ? added(next, before)[0]?.id : select.id;
}

function added(next: Bodies, before: Bodies): Bodies {
  const old = new Set(before.map((body) => body.id));
  return next.filter((body) => !old.has(body.id));
}

const textLengths = new WeakMap<Body, number>();

/** Length of the list's JSON text; the text itself is written once for every record at most. */
function textLength(bodies: Bodies): number {
  let length = bodies.length ? 1 : 2;
  for (const body of bodies) {
    let own = textLengths.get(body);
    if (own === undefined) {
      const mesh = body.type === "mesh" ? body.mesh : undefined;
      own = JSON.stringify(mesh ? { ...body, mesh: { ...mesh, positions: "" } } : body).length;
      own += mesh?.positions.length ?? 0;
      textLengths.set(body, own);
    }
    length += own + 1;
  }
  return length;
}

/** Forgets the oldest steps of a stack that has grown too long or too heavy; one always stays. */
function trim(stack: Bodies[]): void {
  let total = stack.reduce((sum, bodies) => sum + textLength(bodies), 0);
  while (stack.length > 1 && (stack.length > MAX_STEPS || total > MAX_TEXT)) {
    total -= textLength(stack.shift() as Bodies);
  }
}
