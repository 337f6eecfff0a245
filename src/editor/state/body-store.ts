import { withEditsOfOthers } from "../../core/model/document-join.ts";
import { valid } from "../../core/model/parts.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { sameDocument } from "../../core/model/same-document.ts";
import { type Bodies, type Body, type BodyField, SHAPE_FIELDS } from "../../core/model/types.ts";
import { fieldOf } from "./body-edits.ts";

/**
 * The body to select after an edit: the first new one, the last of the list, or this one. With "also-added" the new ones
 * are selected beside those that are already.
 */
export type Choice = "added" | "last" | "also-added" | Pick<Body, "id">;

const MAX_STEPS = 50;
/** Characters of JSON text that one stack may stand for. */
const MAX_TEXT = 32_000_000;
const INVALID = "Hodnota je mimo povolený rozsah.";

/** The bodies of the open project, what is selected of them, and the way back. */
export interface BodyStore {
  bodies(): Bodies;
  find(id: string): Body | undefined;
  /** The body that the panels and tools mean: of the selected ones, the one that was chosen last. */
  current(): Body | undefined;
  selectedBodies(): Bodies;
  isSelected(id: string): boolean;
  /** The bodies on display: not hidden, and in solo mode only the selected ones. */
  shownBodies(): Bodies;
  /** The newest record of a body that a slow tool started with, unless it was deselected, moved or reshaped meanwhile. */
  stillCurrent(started: Body): Body | undefined;
  /** Selects one body alone. */
  select(id: string | undefined): void;
  /** Selects one more body, or takes it out. */
  toggle(id: string): void;

  /** One undo step. `change` returns the next list, the same one for "nothing to do", or throws the message to show. */
  edit(change: (bodies: Bodies) => Bodies, select?: Choice, invalid?: string): boolean;
  undo(): boolean;
  redo(): boolean;
  canUndo(): boolean;
  canRedo(): boolean;
  load(bodies: Bodies): void;
  /** Takes over what others have made of the bodies. It is no step: the ways back and forth go on without touching it. */
  takeOver(bodies: Bodies, renewed?: Renewed): void;

  /** Every press on a body takes it in or out; without this mode it takes a key to select several. */
  multiMode(): boolean;
  setMultiMode(on: boolean): void;
  soloMode(): boolean;
  setSoloMode(on: boolean): void;
}

/** Hears which list has taken the place of one that undo or redo leads to. */
export type Renewed = (old: Bodies, list: Bodies) => void;

export function createBodyStore(): BodyStore {
  let bodies: Bodies = [];
  let multiMode = false;
  let soloMode = false;
  /** The selected bodies in the order in which they were chosen; the last one is the current one. */
  let selected: readonly string[] = [];
  const past: Bodies[] = [];
  const future: Bodies[] = [];

  const find = (id: string | undefined) => bodies.find((body) => body.id === id);
  const current = () => find(selected.at(-1));
  const selectedBodies = () => bodies.filter(({ id }) => selected.includes(id));

  function select(id: string | undefined) {
    selected = id === undefined ? [] : [id];
  }
  /** Bodies that are gone are selected no more, also when an undo brings them back. */
  function replace(next: Bodies) {
    bodies = next;
    selected = selected.filter(find);
  }

  function step(from: Bodies[], to: Bodies[]): boolean {
    const next = from.pop();
    if (!next) return false;
    to.push(bodies);
    replace(next);
    if (!multiMode || !selected.length) select(bodies.at(-1)?.id);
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
    isSelected: (id) => selected.includes(id),
    stillCurrent(started) {
      const now = current();
      return now?.id === started.id && IN_PLACE.every((field) => fieldOf(now, field) === fieldOf(started, field))
        ? now
        : undefined;
    },
    select,
    toggle(id) {
      const others = selected.filter((each) => each !== id);
      const isNew = others.length === selected.length;
      // With a key the only one can't be taken out: nothing would show what the next tool works on.
      if (isNew || (!others.length && !multiMode)) selected = [...others, id];
      else selected = others;
    },

    edit(change, choice, invalid = INVALID) {
      const next = change(bodies);
      if (next === bodies) return false;
      if (!valid(next)) throw new Refusal(invalid);
      past.push(bodies);
      trim(past);
      future.length = 0;
      const before = bodies;
      replace(next);
      if (choice === "also-added") selected = [...added(next, before).map(({ id }) => id), ...selected];
      else if (choice) select(chosen(choice, next, before));
      return true;
    },
    undo: () => step(past, future),
    redo: () => step(future, past),
    canUndo: () => past.length > 0,
    canRedo: () => future.length > 0,
    load(next) {
      replace(next);
      select(next[0]?.id);
      past.length = future.length = 0;
    },
    takeOver(next, renewed = () => {}) {
      const before = bodies;
      if (next === before) return;
      for (const stack of [past, future]) {
        const steps = stack.splice(0).map((state) => {
          const list = withEditsOfOthers(state, before, next);
          renewed(state, list);
          return list;
        });
        // A step that others have overtaken would seem to do nothing.
        stack.push(...steps.filter((list, at) => valid(list) && !sameDocument(list, steps[at + 1] ?? next)));
      }
      replace(next);
      if (!current()) select(next.at(-1)?.id);
    },

    multiMode: () => multiMode,
    setMultiMode(on) {
      multiMode = on;
      select(selected.at(-1));
    },
    soloMode: () => soloMode,
    setSoloMode(on) {
      soloMode = on;
    },
  };
}

/** Whoever changes one of these makes a running computation on the body worthless. */
const IN_PLACE: readonly BodyField[] = ["size", "pos", "rot", ...SHAPE_FIELDS];

function chosen(select: Exclude<Choice, "also-added">, next: Bodies, before: Bodies): string | undefined {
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
