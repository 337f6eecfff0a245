/**
 * Where the tool of a cut, of a join or of a sketch on a face goes when its part is changed, or its own numbers are:
 *
 * 1. What a person has typed, or bound to an expression, stays as it is.
 * 2. A typed length grows at the ends that can be seen: a hole keeps its opening, and a post its seat (`lengthened`).
 * 3. When a part is back that the tool has been on, the tool is where it was there (`atHome`).
 * 4. Else it goes with the face that it was drawn on, or at which it begins; between two faces no farther than it must
 *    (`alongCrossings`).
 * 5. Sideways it goes with what it lies in: as far as that was put elsewhere, and with the side that both share (`alongGround`).
 * 6. An end out of sight stays, goes along or ends sooner: whichever first leaves the part open where it was (`judged`).
 * 7. A cut that would vanish, a hole that would no longer go through and a body that would go under are refused.
 */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import { subtract } from "../../core/geometry/vectors.ts";
import { AXES } from "../../core/model/axes.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { RecipeNode, ToolSide, Vec3 } from "../../core/model/types.ts";
import { type Effect, effectOf, type Place } from "./face-names.ts";
import type { KernelScope } from "./kernel.ts";
import { type Crossing, growing, type Hidden, lengthened, NEAR, placement, sideOf, spanned } from "./placement-rule.ts";
import {
  extentOf,
  isCut,
  isReplaced,
  isTyped,
  lengthenedAlong,
  lengthenedTool,
  type Move,
  movedTool,
  placeOf,
  putAlong,
  type ToolPlace,
  type ToolStep,
  toolPlace,
  within,
} from "./step-tool.ts";
import { movedFace, type StepChange } from "./step-transfer.ts";
import { type EarlierTools, type Gate, gatesOf, SAMPLES, surroundings } from "./surroundings.ts";
import { atHome, knownGrowth, staysOf, withHome } from "./tool-home.ts";
import { faceNormal, surfaceType } from "./topology.ts";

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
  const { scope, places, before, source, isBound } = change;
  const old = before.node as ToolStep;
  const tool = toolPlace(scope, old);
  const effect = effectOf(places.of(before.source), places.of(before.shape));
  const faces = { before: places.of(before.source), now: places.of(source), beneath: change.beneath };
  const all = gatesOf(scope, effect.opened, faces, tool);
  const opens = old.opens ?? [...new Set(all.flatMap(({ crossings }) => crossings.map(sideOf)))];
  const gates = meantGates(all, opens);
  const around = {
    ...surroundings(scope, old, tool, { gates, effect, earlier }),
    spans: old.opens && (old.spans ?? []),
  };

  const move: Move = {
    isBound,
    isFree: (path) => !isBound(path) && !isTyped(old, step, path),
    face: step.kind === "feature" ? movedFace(step.face, change, { isSketch: true })?.reference : undefined,
  };
  const grows = growing(around, knownGrowth(old));
  const grown = lengthenedTool(old, step, tool.frame, move, {
    ends: (axis, by) => lengthened(around, grows, axis, by),
    isCrossed: (axis) => around.crossings.some((crossing) => crossing.axis === axis),
  });
  const byLength = subtract(placeOf(grown), placeOf(step));

  const isMeant = isReplaced(old, step);
  const put = putAlong(old, step, tool.frame);
  const stays = put.length ? [] : staysOf(old, step, byLength);
  const spans = around.spans ?? spanned(around);
  const memory = isMeant ? {} : { opens, ...(spans.length && { spans }) };
  const finished = (next: ToolStep): Placed => {
    const grownThere = grows.filter(
      (side) => !put.some((axis) => side === `-${"xyz"[axis]}` || side === `+${"xyz"[axis]}`),
    );
    const built = build({ ...withHome(next, stays, grownThere), ...memory });
    return isMeant ? { ...built, went: subtract(subtract(placeOf(next), placeOf(old)), byLength) } : built;
  };
  const back = atHome(stays, old, step, move);
  if (back) return finished(back);

  // Only measured here: a solid that the scope knows wouldn't be built as this step's own.
  const { reach } = isMeant ? toolPlace(scope, structuredClone(grown)) : tool;
  const along = lengthenedAlong(old, step, tool.frame);
  /** What the person has put elsewhere, or made shorter where it grows, may end there in the part. */
  const mayEnd = (crossing: Crossing) => isMeant && (put.includes(crossing.axis) || grows.includes(sideOf(crossing)));
  const tries = [];
  let refusal: Refusal | undefined;
  for (const hidden of WAYS) {
    const next = movedTool(grown, placement(around, hidden, { reach, along }), tool.frame, move);
    const built = unlessRefused(() => finished(next));
    if (built instanceof Refusal) {
      refusal ??= built;
      continue;
    }
    const now = effectOf(places.of(source), places.of(built.shape));
    const outcome = { gates, opens, tools: [old, built.node as ToolStep], before: effect, now } as const;
    const { isGone, buried, strayed } = judged(change, outcome);
    const isLost = isGone || !buried.every(mayEnd);
    tries.push({ built, isLost, strayed });
    // What the person has put elsewhere in the same part is meant as it is.
    if (!isLost && (source === before.source || !strayed)) break;
  }
  const [best] = tries.filter(({ isLost }) => !isLost).sort((a, b) => a.strayed - b.strayed);
  if (best) return best.built;
  throw refusal ?? new Refusal(isCut(old) ? BURIED_HOLE : BURIED_BODY);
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
  readonly opens: readonly ToolSide[];
  /** The step as it was and as it is. */
  readonly tools: readonly [ToolStep, ToolStep];
  readonly before: Effect;
  readonly now: Effect;
}

/** Compares what a tool does now with what it did before. */
function judged({ scope, places, source, before: { node }, isHole }: StepChange, outcome: Outcome) {
  const { before, now } = outcome;
  const closed = closedGates(places.of(source), outcome);
  const shown = isCut(node as ToolStep) ? shownEnds(scope, outcome, closed.length > 0) : [];
  // Another hole that this one came out into may well have gone.
  const shut = closed.filter(({ opened }) => !isHole(opened.name)).flatMap(({ crossings }) => crossings);
  return {
    /** A cut has become a hollow that nobody sees, or an addition has gone under; unless it was so before. */
    isGone: isCut(node as ToolStep)
      ? !!before.opened.length && !now.opened.length
      : !!before.marks.length && !now.marks.length,
    /** Where a hole ends inside the part on a side where it came out. */
    buried: shut.filter((crossing) => shown.includes(sideOf(crossing))),
    /** What else is different. A narrow part may leave no other way. */
    strayed: closed.length + newlyOpened(outcome) + shown.length,
  };
}

/** The sides on which the part now shows an end of the tool that lay out of sight. */
function shownEnds(scope: KernelScope, { tools, opens, before, now }: Outcome, isClosed: boolean): ToolSide[] {
  const [was, is] = tools.map((step) => toolPlace(scope, step)) as [ToolPlace, ToolPlace];
  const known = new Set(before.marks.map(({ name }) => name));
  const flat = now.marks.filter(({ name, face }) => !known.has(name) && surfaceType(scope, face) === "PLANE");
  const flatEnds = flat.flatMap(({ face }) => sidesBehind(within(is.frame, faceNormal(scope, face))));
  const roundBefore = isClosed ? roundEnds(scope, before.marks, was) : [];
  const roundNow = isClosed ? roundEnds(scope, now.marks, is) : [];
  const roundEnd = roundNow.filter((side) => !roundBefore.includes(side));
  return [...new Set([...flatEnds, ...roundEnd])].filter((side) => opens.includes(side));
}

/** The sides on which a tool ends in a face that looks along `normal`; two of them for an edge of 45°. */
const sidesBehind = (normal: Vec3): ToolSide[] =>
  AXES.filter((axis) => Math.abs(normal[axis]) > 0.7).map((axis) => sideOf({ axis, air: normal[axis] > 0 ? -1 : 1 }));

/** The sides on which the part holds the round side of a tool as far as it reaches: a groove without its opening is a tunnel. */
function roundEnds(scope: KernelScope, marks: readonly Place[], { frame, reach }: ToolPlace): ToolSide[] {
  return marks.flatMap(({ face }) => {
    if (surfaceType(scope, face) === "PLANE") return [];
    const { min, max } = extentOf(scope, face, frame);
    const sides = SAMPLES.flatMap((where) => sidesBehind(within(frame, faceNormal(scope, face, where))));
    return AXES.flatMap((axis) => [
      ...(min[axis] < reach.min[axis] + NEAR ? [sideOf({ axis, air: -1 })] : []),
      ...(max[axis] > reach.max[axis] - NEAR ? [sideOf({ axis, air: 1 })] : []),
    ]).filter((side) => sides.includes(side));
  });
}

/** The faces that a tool went through, that are still there, and that it no longer reaches. */
function closedGates(source: readonly Place[], { gates, now }: Outcome): Gate[] {
  const there = new Set(source.map(({ name }) => name));
  const open = new Set(now.opened.map(({ name }) => name));
  return gates.filter(({ crossings, opened: { name } }) => crossings.length && there.has(name) && !open.has(name));
}

/** How many faces are open that weren't. */
function newlyOpened({ before, now }: Outcome): number {
  const known = new Set(before.opened.map(({ name }) => name));
  return new Set(now.opened.map(({ name }) => name).filter((name) => !known.has(name))).size;
}

const BURIED_HOLE = "Odečtené těleso by po změně nedosáhlo na povrch dílu. Uprav jeho polohu nebo délku v jeho kroku.";
const BURIED_BODY = "Přidané těleso by po změně zmizelo uvnitř dílu. Uprav jeho polohu nebo velikost v jeho kroku.";
