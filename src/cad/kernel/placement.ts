/**
 * Puts the tool of a cut, of a join or of a sketch on a face where it belongs on a part that has changed under it, and checks
 * that it does there what it did before.
 */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import { dot, subtract } from "../../core/geometry/vectors.ts";
import { AXES } from "../../core/model/axes.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { RecipeNode, ToolSide, Vec3 } from "../../core/model/types.ts";
import { isNear } from "../recipe-frames.ts";
import { type Effect, effectOf, type Gate, gatesOf, type Opened, type Place, SAMPLES } from "./crossings.ts";
import { extentOf, within } from "./frames.ts";
import type { KernelScope } from "./kernel.ts";
import type { Pieces } from "./pieces.ts";
import {
  type Crossing,
  type Ground,
  growing,
  type Hidden,
  holds,
  isMoved,
  lengthened,
  NEAR,
  placement,
  type Surroundings,
  sideOf,
  spanned,
} from "./placement-rule.ts";
import { withTypedPlace } from "./sketch-place.ts";
import {
  isCut,
  isReplaced,
  isTyped,
  lengthenedAlong,
  lengthenedTool,
  movedTool,
  placeOf,
  SHOWN,
  type ToolPlace,
  type ToolStep,
  toolPlace,
} from "./step-tool.ts";
import { movedFace, type StepChange } from "./step-transfer.ts";
import { atHome, changedHome, homeOf, homeWith, knownHome } from "./tool-home.ts";
import { faceNormal, surfaceType } from "./topology.ts";

interface Built {
  readonly node: RecipeNode;
  readonly shape: TopoDS_Shape;
}

/** The ways to treat an end out of sight, the gentlest first. */
const WAYS: readonly Hidden[] = ["stays", "follows", "ends soon"];

interface Placed extends Built {
  /** How far the person has put the tool elsewhere, apart from making it larger or smaller. */
  readonly went?: Vec3;
}

/** The step, built at its new place. `pieces` are the tools of earlier steps. */
export function placed(step: ToolStep, change: StepChange, pieces: Pieces, build: (node: RecipeNode) => Built): Placed {
  const { scope, places, before, source, isBound } = change;
  const old = before.node as ToolStep;
  const effect = effectOf(places.of(before.source), places.of(before.shape));
  const tool = toolPlace(scope, old);
  const faces = { before: places.of(before.source), now: places.of(source), beneath: change.beneath };
  const all = gatesOf(scope, effect.opened, faces, tool);
  const opens = old.opens ?? [...new Set(all.flatMap(({ crossings }) => crossings.map(sideOf)))];
  const gates = meantGates(all, opens);
  const around = {
    ...surroundings(change, old, tool, { gates, effect, pieces }),
    spans: old.opens && (old.spans ?? []),
  };
  const spans = around.spans ?? spanned(around);
  const isMeant = isReplaced(old, step);
  const known = knownHome(old);
  const grows = growing(around, known?.grows);
  const memory = { ...(!isMeant && { opens, ...(spans.length && { spans }) }) };
  const face = step.kind === "feature" ? movedFace(step.face, change, { isSketch: true })?.reference : undefined;
  const isFree = (path: string) => !isBound(path) && !isTyped(old, step, path);
  const grown = lengthenedTool(old, step, {
    frame: tool.frame,
    isFree,
    ends: (axis, by) => lengthened(around, grows, axis, by),
    isCrossed: (axis) => around.crossings.some((crossing) => crossing.axis === axis),
  });
  const put = within(tool.frame, subtract(placeOf(step), placeOf(old)));
  const isPut = AXES.filter((axis) => Math.abs(put[axis]) > SHOWN);
  const byLength = subtract(placeOf(grown), placeOf(step));
  const home = isPut.length ? undefined : changedHome({ ...(known ?? homeOf(old, grows)), grows }, old, step, byLength);
  /** A typed place is a new home. How the tool grows along other directions stays known. */
  const grownThere = grows.filter((side) => !isPut.some((axis) => side.endsWith("xyz"[axis]!)));
  const finished = (moved: ToolStep): Placed => {
    const next =
      moved.kind === "feature" && step.kind === "feature" && face
        ? withTypedPlace(scope, source, moved, step, isBound)
        : moved;
    const built = build({ ...next, ...memory, home: home ? homeWith(home, next) : homeOf(next, grownThere) });
    return isMeant ? { ...built, went: subtract(subtract(placeOf(next), placeOf(old)), byLength) } : built;
  };
  const back = home && atHome(home, old, step, { isFree, face });
  if (back) return finished(back);

  // Only measured here: a solid that the scope knows wouldn't be built as this step's own.
  const { reach } = isMeant ? toolPlace(scope, structuredClone(grown)) : tool;
  const longer = lengthenedAlong(old, step, tool.frame);
  /** What the person has put elsewhere may end there in the part; what was only made shorter may not. */
  const mayEnd = (crossing: Crossing) =>
    isMeant && (!longer.includes(crossing.axis) || isPut.includes(crossing.axis) || grows.includes(sideOf(crossing)));
  const tries = [];
  let refusal: Refusal | undefined;
  for (const hidden of WAYS) {
    const ends = placement({ ...around, longer }, hidden, reach);
    const moved = movedTool(grown, { ends, frame: tool.frame, isFree, face });
    const built = unlessRefused(() => finished(moved));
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

interface Before {
  readonly gates: readonly Gate[];
  readonly effect: Effect;
  readonly pieces: Pieces;
}

function surroundings(
  { scope, cutBehind, names }: StepChange,
  step: ToolStep,
  tool: ToolPlace,
  { gates, effect, pieces }: Before,
): Surroundings {
  const own = gates.find(({ opened }) => isDrawnOn(scope, step, opened));
  /** Another hole beside the tool that was put elsewhere, and hasn't only become larger. */
  const isLoose = ({ opened, ground }: Gate) => {
    const cut = holds(ground, tool.reach) ? undefined : cutBehind(opened.name);
    return (
      !!cut?.isPutElsewhere && isMoved({ was: toolPlace(scope, cut.was).reach, is: toolPlace(scope, cut.is).reach })
    );
  };
  const loose = gates.filter(isLoose);
  const firm = gates.filter((gate) => !loose.includes(gate));
  const onGate = ({ opened, ground }: Gate): Ground => ({
    ...ground,
    went: pieces.went(Number(names.makerOf(opened.name)), tool.frame),
  });
  return {
    tool: tool.reach,
    isCut: isCut(step),
    crossings: gates.flatMap((gate) =>
      gate.crossings.map((crossing) => ({ ...crossing, isOwn: gate === own, isLoose: loose.includes(gate) })),
    ),
    seen: effect.marks.flatMap((mark) => seenEnd(scope, mark, tool)),
    grounds: grounds(step, tool, { own: own && onGate(own), all: firm.map(onGate), pieces }),
  };
}

const isDrawnOn = (scope: KernelScope, step: ToolStep, { face, at }: Opened): boolean =>
  step.kind === "feature" && isNear(at, step.face.center) && dot(faceNormal(scope, face), step.face.normal) > 0.99999;

interface Around {
  readonly own: Ground | undefined;
  readonly all: readonly Ground[];
  readonly pieces: Pieces;
}

/** A sketch lies on its own face, and on what that is the top of. */
function grounds(step: ToolStep, tool: ToolPlace, { own, all, pieces }: Around): readonly Ground[] {
  const around = pieces.around(tool);
  if (step.kind === "boolean") return [...all, ...around];
  const [, , level] = within(tool.frame, step.face.center);
  return [...(own ? [own] : []), ...around.filter(({ was }) => Math.abs(was.max[2] - level) < NEAR)];
}

/** The side on which a tool has left its own end in the part. */
function seenEnd(scope: KernelScope, { face, at }: Place, { frame, reach }: ToolPlace): ToolSide[] {
  if (surfaceType(scope, face) !== "PLANE") return [];
  const normal = within(frame, faceNormal(scope, face));
  const middle = within(frame, at);
  const axis = AXES.find((each) => Math.abs(normal[each]) > 0.999);
  if (axis === undefined) return [];
  const isAt = (side: "min" | "max") => Math.abs(middle[axis] - reach[side][axis]) < NEAR;
  return [...(isAt("min") ? [sideOf({ axis, air: -1 })] : []), ...(isAt("max") ? [sideOf({ axis, air: 1 })] : [])];
}

interface Outcome {
  readonly gates: readonly Gate[];
  readonly opens: readonly ToolSide[];
  /** The step as it was and as it is. */
  readonly tools: readonly [ToolStep, ToolStep];
  readonly before: Effect;
  readonly now: Effect;
}

/** Compares what a tool does now with what it did before. */
function judged({ scope, places, source, before: { node }, cutBehind }: StepChange, outcome: Outcome) {
  const { before, now } = outcome;
  const closed = closedGates(places.of(source), outcome);
  const shown = isCut(node as ToolStep) ? shownEnds(scope, outcome, closed.length > 0) : [];
  // Another hole that this one came out into may well have gone.
  const shut = closed.filter(({ opened }) => !cutBehind(opened.name)).flatMap(({ crossings }) => crossings);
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
