/**
 * Where the tool of a cut, of a join or of a sketch on a face goes when its part is changed, or its own numbers are. The rules
 * stand in `placed` in their order; what they come to along a direction is reckoned by `placement-rule.ts`.
 */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import { subtract } from "../../../core/geometry/vectors.ts";
import { Refusal } from "../../../core/model/refusal.ts";
import type { RecipeNode, ToolSide, Vec3 } from "../../../core/model/types.ts";
import { type Effect, effectOf } from "./face-names.ts";
import {
  axisOf,
  type Crossing,
  type Extent,
  growing,
  type Hidden,
  isReached,
  lengthened,
  placement,
  sideOf,
  spanned,
} from "./placement-rule.ts";
import {
  isCut,
  isReplaced,
  isTyped,
  lengthenedTool,
  type Move,
  movedTool,
  placeOf,
  putAlong,
  type ToolStep,
  toolPlace,
} from "./step-tool.ts";
import { movedFace, type StepChange } from "./step-transfer.ts";
import type { Named } from "./succession.ts";
import { type EarlierTools, type Gate, gatesOf, surroundings } from "./surroundings.ts";
import { atHome, knownGrowth, staysOf, withHome } from "./tool-home.ts";

interface Built {
  readonly node: RecipeNode;
  readonly shape: TopoDS_Shape;
}

interface Placed extends Built {
  /** How far the person has put the tool elsewhere, apart from making it larger or smaller. */
  readonly went?: Vec3;
}

/** The ways to treat an end out of sight, the gentlest first. */
const WAYS: readonly Hidden[] = ["stays", "follows", "ends soon"];

/** The step, built at its new place. */
export function placed(
  step: ToolStep,
  change: StepChange,
  earlier: EarlierTools,
  build: (node: RecipeNode) => Built,
): Placed {
  const { scope, places, source, isBound } = change;
  const { old, tool, effect, gates, around, memory } = asItWas(change, earlier);

  // What a person has typed, or bound to an expression, stays as it is.
  const isMeant = isReplaced(old, step);
  const put = putAlong(old, step, tool.frame);
  const move: Move = {
    isBound,
    isFree: (path) => !isBound(path) && !isTyped(old, step, path),
    face: step.kind === "feature" ? movedFace(step.face, change, { isSketch: true })?.reference : undefined,
  };

  // First the step's own numbers change, on the part as it was. A length grows at the ends that can be seen: a hole keeps its
  // opening, a post its seat, and a block beside its part stays on the bed with it.
  const grows = growing(around, knownGrowth(old));
  const grown = lengthenedTool(old, step, tool.frame, move, {
    ends: (axis, by) => lengthened(around, grows, axis, by),
    isCrossed: (axis) => around.crossings.some((crossing) => crossing.axis === axis),
  });
  const byLength = subtract(placeOf(grown), placeOf(step));

  // Then the part changes under it. When one is back that the tool has been on, the tool is where it was there.
  const stays = put.length ? [] : staysOf(old, step, byLength);
  const finished = (next: ToolStep): Placed => {
    const known = grows.filter((side) => !put.includes(axisOf(side)));
    const built = build({ ...withHome(next, stays, known), ...(!isMeant && memory) });
    return isMeant ? { ...built, went: subtract(subtract(placeOf(next), placeOf(old)), byLength) } : built;
  };
  const back = atHome(stays, old, step, move);
  if (back) return finished(back);

  // Else it goes with the faces that it goes through, and sideways with what it lies in. It is only measured here, as a copy:
  // a solid that the scope knows wouldn't be built as this step's own.
  const { reach } = isMeant ? toolPlace(scope, structuredClone(grown)) : tool;
  /** What the person has put elsewhere, or made shorter where it grows, may end there in the part. */
  const mayEnd = (crossing: Crossing) => isMeant && (put.includes(crossing.axis) || grows.includes(sideOf(crossing)));
  const tries = [];
  let refusal: Refusal | undefined;
  // Only the result shows which way suits an end out of sight: the first one that leaves the part open where it was.
  for (const hidden of WAYS) {
    const next = movedTool(grown, placement(around, hidden, reach), tool.frame, move);
    const built = unlessRefused(() => finished(next));
    if (built instanceof Refusal) {
      refusal ??= built;
      continue;
    }
    const now = effectOf(places.of(source), places.of(built.shape));
    const there = toolPlace(scope, built.node as ToolStep).reach;
    const { isGone, buried, strayed } = judged(change, { gates, before: effect, now, reach: there });
    const isLost = isGone || !buried.every(mayEnd);
    tries.push({ built, isLost, strayed });
    if (!isLost && !strayed) break;
  }
  const [best] = tries.filter(({ isLost }) => !isLost).sort((a, b) => a.strayed - b.strayed);
  if (best) return best.built;

  // A cut that would vanish, a hole that would no longer go through and a body that would go under are refused.
  throw refusal ?? new Refusal(isCut(old) ? BURIED_HOLE : BURIED_BODY);
}

/** The step before the change, what it did to its part, and what it is to remember of that. */
function asItWas({ scope, places, before, source, beneath, isHole }: StepChange, earlier: EarlierTools) {
  const old = before.node as ToolStep;
  const tool = toolPlace(scope, old);
  const effect = effectOf(places.of(before.source), places.of(before.shape));
  const faces = { before: places.of(before.source), now: places.of(source), beneath };
  const all = gatesOf(scope, effect.opened, faces, tool);
  const opens = old.opens ?? [...new Set(all.flatMap(({ crossings }) => crossings.map(sideOf)))];
  const gates = meantGates(all, opens);
  const met = surroundings(scope, old, tool, { gates, earlier, isHole });
  const spans = old.opens ? (old.spans ?? []) : spanned({ ...met, spans: [] });
  return { old, tool, effect, gates, around: { ...met, spans }, memory: { opens, ...(spans.length && { spans }) } };
}

function unlessRefused<Result>(work: () => Result): Result | Refusal {
  try {
    return work();
  } catch (thrown) {
    if (thrown instanceof Refusal) return thrown;
    throw thrown;
  }
}

/** A side that a tool broke through only because the part was too narrow for it tells nothing. */
const meantGates = (gates: readonly Gate[], opens: readonly ToolSide[]): Gate[] =>
  gates.flatMap((gate) => {
    const crossings = gate.crossings.filter((crossing) => opens.includes(sideOf(crossing)));
    return crossings.length || !gate.crossings.length ? { ...gate, crossings } : [];
  });

interface Outcome {
  readonly gates: readonly Gate[];
  readonly before: Effect;
  readonly now: Effect;
  /** Where the tool is now. */
  readonly reach: Extent;
}

/** Compares what a tool does now with what it did before. */
function judged({ places, source, before: { node }, isHole }: StepChange, { gates, before, now, reach }: Outcome) {
  const [there, opened] = [namesOf(places.of(source)), namesOf(now.opened)];
  // Another hole that this one came out into may well have gone.
  const closed = gates.filter(({ opened: { name } }) => there.has(name) && !opened.has(name) && !isHole(name));
  const hasCut = isCut(node as ToolStep);
  return {
    /** A cut has become a hollow that nobody sees, or an addition has gone under; unless it was so before. */
    isGone: hasCut ? before.opened.length > 0 && !now.opened.length : before.marks.length > 0 && !now.marks.length,
    /** Where a hole ends inside the part on a side where it came out. */
    buried: closed.flatMap(({ crossings }) => crossings.filter((crossing) => hasCut && !isReached(crossing, reach))),
    /** The sides of the tool that can be seen only now, such as an end. A narrow part may leave no other way. */
    strayed: added(before.marks, now.marks),
  };
}

const namesOf = (faces: readonly Named[]): Set<string> => new Set(faces.map(({ name }) => name));

function added(before: readonly Named[], now: readonly Named[]): number {
  const known = namesOf(before);
  return [...namesOf(now)].filter((name) => !known.has(name)).length;
}

const BURIED_HOLE = "Odečtené těleso by po změně nedosáhlo na povrch dílu. Uprav jeho polohu nebo délku v jeho kroku.";
const BURIED_BODY = "Přidané těleso by po změně zmizelo uvnitř dílu. Uprav jeho polohu nebo velikost v jeho kroku.";
