/**
 * The tool of a cut or a join stands in the frame of the part, not on a face. When the faces move that it went through, it
 * moves with them: a hole keeps its depth, and one that went through the whole part still does.
 */
import type { TopoDS_Face, TopoDS_Shape } from "replicad-opencascadejs";
import { add, dot, length, scaled, subtract, turned } from "../../core/geometry/vectors.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { RecipeNode, Vec2, Vec3 } from "../../core/model/types.ts";
import { valueAt, withValues } from "../history/history-steps.ts";
import type { FaceNames } from "./face-names.ts";
import type { KernelScope } from "./kernel.ts";
import { boundsOf } from "./measures.ts";
import type { StepChange } from "./step-transfer.ts";
import { faceArea, faceCentre, faceNormal, facesOf, surfaceType } from "./topology.ts";

/** A join or a cut. */
type Join = Extract<RecipeNode, { kind: "boolean" }>;

interface Surface {
  readonly faces: readonly TopoDS_Face[];
  readonly area: number;
}

/** Each direction of a tool asks for the same ones. */
const known = new WeakMap<TopoDS_Shape, Map<string, Surface>>();

function surfacesOf(scope: KernelScope, names: FaceNames, shape: TopoDS_Shape): Map<string, Surface> {
  const surfaces = known.get(shape) ?? new Map<string, Surface>();
  if (known.has(shape)) return surfaces;
  known.set(shape, surfaces);
  for (const face of facesOf(scope, shape)) {
    const name = names.of(face);
    const { faces, area } = surfaces.get(name) ?? { faces: [], area: 0 };
    surfaces.set(name, { faces: [...faces, face], area: area + faceArea(scope, face) });
  }
  return surfaces;
}

/** The faces of a solid that a step has opened or built over. */
function touched({ scope, names }: StepChange, source: TopoDS_Shape, shape: TopoDS_Shape): Map<string, Surface> {
  const left = surfacesOf(scope, names, shape);
  const isTouched = ([name, { area }]: [string, Surface]) => area - (left.get(name)?.area ?? 0) > 1e-6 * (1 + area);
  return new Map([...surfacesOf(scope, names, source)].filter(isTouched));
}

/** One direction of a tool. */
interface ToolAxis {
  readonly along: Vec3;
  /** From where to where the tool reaches along it; unknown of what isn't a plain shape. */
  readonly reach: readonly [number, number] | undefined;
  /** Whether a drill would be wide, and not long, along it. */
  readonly isAcross: boolean;
  /** Where the recipe holds the length, if it can grow without changing what the hole looks like. */
  readonly size: string | undefined;
}

const AXES: readonly Vec3[] = [
  [1, 0, 0],
  [0, 1, 0],
  [0, 0, 1],
];

function axesOf(tool: RecipeNode): ToolAxis[] {
  const moves: Extract<RecipeNode, { kind: "transform" }>[] = [];
  let path = "right";
  let node = tool;
  for (; node.kind === "transform"; node = node.source) {
    moves.unshift(node);
    path += ".source";
  }
  const middle = moves.reduce((at: Vec3, { pos, rot }) => add(turned(at, rot), pos), [0, 0, 0]);
  return AXES.map((axis, index) => {
    const along = moves.reduce((direction, { rot }) => turned(direction, rot), axis);
    if (node.kind !== "primitive") return { along, reach: undefined, isAcross: false, size: undefined };
    const [at, half] = [dot(middle, along), node.size[index]! / 2];
    const isStraight = node.type === "box" || node.profile === "rectangle";
    const canGrow = isStraight || (index === 1 && (node.type === "cylinder" || node.type === "extrusion"));
    const isAcross = !isStraight && node.type !== "sphere" && index !== 1;
    return { along, reach: [at - half, at + half], isAcross, size: canGrow ? `${path}.size.${index}` : undefined };
  });
}

/** How far the faces have moved that the tool went through: those at its far end, and those at its near end. */
interface Travel {
  ahead?: number;
  behind?: number;
}

/** Where to look which way a curved face turns. */
const SAMPLES = [0.1, 0.3, 0.5, 0.7, 0.9].flatMap((u) => [0.1, 0.5, 0.9].map((v): Vec2 => [u, v]));

function travelAlong(axis: ToolAxis, axes: readonly ToolAxis[], change: StepChange): Travel {
  const { along, reach } = axis;
  const { scope, names, before, source } = change;
  const drill = drillOf(before.node);
  if (drill && axis.isAcross) return sideways(along, drill, change);
  const now = surfacesOf(scope, names, source);
  const travel: Travel = {};
  let [highest, lowest] = [-Infinity, Infinity];
  for (const [name, { faces }] of touched(change, before.source, before.shape)) {
    const [old, next] = [faces[0]!, now.get(name)?.faces[0]];
    if (!next) continue;
    const [was, is] = [endsOf(scope, old, along), endsOf(scope, next, along)];
    if (surfaceType(scope, old) === "PLANE") {
      const normal = faceNormal(scope, old);
      const slope = dot(normal, along);
      // A face belongs to the direction that it looks along most.
      if (axes.some((other) => Math.abs(dot(normal, other.along)) > Math.abs(slope) + 1e-6)) continue;
      const at = dot(faceCentre(scope, old), along);
      const by = dot(subtract(faceCentre(scope, next), faceCentre(scope, old)), normal) / slope;
      if (slope > 0 && at > highest) [highest, travel.ahead] = [at, by];
      if (slope < 0 && at < lowest) [lowest, travel.behind] = [at, by];
    } else if (reach && was && is) {
      const looks = SAMPLES.map((at) => dot(faceNormal(scope, old, at), along));
      const [isAhead, isBehind] = [Math.max(...looks) > 0.5, Math.min(...looks) < -0.5];
      if (isAhead && reach[1] > was[1] - 1e-3 && was[1] > highest) [highest, travel.ahead] = [was[1], is[1] - was[1]];
      if (isBehind && reach[0] < was[0] + 1e-3 && was[0] < lowest) [lowest, travel.behind] = [was[0], is[0] - was[0]];
    }
  }
  return travel;
}

/**
 * Sideways a drilled hole goes with the faces that it opens on when they have moved as a whole. How much of the part lies
 * beside it, or which other holes it cuts into, doesn't matter.
 */
function sideways(along: Vec3, drill: Vec3, change: StepChange): Travel {
  const { scope, names, before, source } = change;
  const now = surfacesOf(scope, names, source);
  const moves = [...touched(change, before.source, before.shape)].flatMap(([name, { faces }]) => {
    const [old, next] = [faces[0]!, now.get(name)?.faces[0]];
    if (!next || surfaceType(scope, old) !== "PLANE" || isBeside(scope, old, drill)) return [];
    const [was, is] = [endsOf(scope, old, along), endsOf(scope, next, along)];
    const isWhole = was && is && Math.abs(is[1] - is[0] - (was[1] - was[0])) < 1e-6;
    return isWhole ? is[0] - was[0] : 0;
  });
  const [by = 0] = moves;
  return moves.every((move) => Math.abs(move - by) < 1e-6) ? { ahead: by, behind: by } : {};
}

/** The direction of a drilled hole; other steps have none. */
function drillOf(step: RecipeNode): Vec3 | undefined {
  const axes = step.kind === "boolean" && step.op === "cut" ? axesOf(step.right) : [];
  return axes.some(({ isAcross }) => isAcross) ? axes.find(({ isAcross }) => !isAcross)?.along : undefined;
}

/** Whether a hole runs along a side or the wall of another hole, and doesn't open on it. */
const isBeside = (scope: KernelScope, face: TopoDS_Face, drill: Vec3): boolean =>
  SAMPLES.every((at) => Math.abs(dot(faceNormal(scope, face, at), drill)) < 1e-6);

/** From where to where a face reaches along one of the three axes. */
function endsOf(scope: KernelScope, face: TopoDS_Face, along: Vec3): [number, number] | undefined {
  const axis = along.findIndex((value) => Math.abs(value) > 1 - 1e-9);
  if (axis < 0) return undefined;
  const { min, max } = boundsOf(scope, face);
  return along[axis]! > 0 ? [min[axis]!, max[axis]!] : [0 - max[axis]!, 0 - min[axis]!];
}

export function movedTool(step: Join, change: StepChange): RecipeNode {
  const { before, isBound } = change;
  /** What the person has typed, or bound to an expression, is meant as it is. */
  const isFree = (path: string) => !isBound(path) && valueAt(before.node, path) === valueAt(step, path);
  const values: Record<string, number> = {};
  let by: Vec3 = [0, 0, 0];
  const axes = axesOf(before.node.kind === "boolean" ? before.node.right : step.right);
  for (const axis of axes) {
    const { ahead, behind } = travelAlong(axis, axes, change);
    const moves = [ahead ?? behind ?? 0, behind ?? ahead ?? 0] as const;
    // What is joined through a wall stays with the side of it that stays.
    const isHeld = step.op === "union" && moves.some((move) => Math.abs(move) < 1e-6);
    if (!isHeld) by = add(by, scaled(axis.along, (moves[0] + moves[1]) / 2));
    const growth = step.op === "cut" && ahead !== undefined && behind !== undefined ? ahead - behind : 0;
    const old = axis.size && isFree(axis.size) ? valueAt(step, axis.size) : undefined;
    if (axis.size && typeof old === "number" && Math.abs(growth) > 1e-6) {
      values[axis.size] = Math.min(1000, Math.max(1, old + growth));
    }
  }
  if (length(by) > 1e-6 && step.right.kind === "transform") {
    for (const [axis, old] of step.right.pos.entries()) {
      const path = `right.pos.${axis}`;
      if (isFree(path)) values[path] = old + by[axis]!;
    }
  }
  return (withValues(step, [], values) as Join).right;
}

interface Built {
  readonly node: RecipeNode;
  readonly shape: TopoDS_Shape;
}

/**
 * Refuses a hole that has become a cavity nobody sees, and a boss that has sunk into its part. A cut into a face that went
 * through the whole part is made deep enough to do so again.
 */
export function checkedOpening(built: Built, change: StepChange, rebuild: (node: RecipeNode) => Built): Built {
  const { node } = built;
  if (node.kind !== "boolean" && node.kind !== "feature") return built;
  const { scope, before, source } = change;
  const drill = drillOf(before.node);
  // Near the edge, or near another hole, a hole may break through the side or not.
  const wanted = [...touched(change, before.source, before.shape)].filter(
    ([, { faces }]) => !drill || !isBeside(scope, faces[0]!, drill),
  );
  const there = surfacesOf(scope, change.names, source);
  const misses = ({ shape }: Built) => {
    const opened = touched(change, source, shape);
    return wanted.map(([name]) => name).filter((name) => there.has(name) && !opened.has(name));
  };
  const missing = misses(built);
  if (!missing.length) return built;
  if (node.kind === "feature") {
    if (node.mode === "add" || change.isBound("height") || valueAt(before.node, "height") !== node.height) return built;
    const { min, max } = boundsOf(scope, source);
    const deeper = rebuild({ ...node, height: 2 * length(subtract(max, min)) + 2 });
    return misses(deeper).length ? built : deeper;
  }
  const isSame = JSON.stringify(valueAt(before.node, "right")) === JSON.stringify(valueAt(change.wanted, "right"));
  if (!isSame && missing.length < wanted.length) return built;
  throw new Refusal(
    node.op === "cut"
      ? "Odečtené těleso by po změně nedosáhlo na povrch dílu. Uprav jeho polohu nebo délku v jeho kroku."
      : "Přidané těleso by po změně zmizelo uvnitř dílu. Uprav jeho polohu nebo velikost v jeho kroku.",
  );
}
