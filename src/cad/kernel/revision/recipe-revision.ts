/**
 * Lets an exact part change its mind. The steps of a recipe name edges and faces by where they lie, and a change of an
 * earlier step moves them. So the part is built as it was and as it will be, side by side. `face-names.ts` follows each face
 * through both, so that `step-transfer.ts` finds the edges and faces of the new solid that are the same ones as before, and
 * `placement.ts` the place of whatever is cut out or joined.
 */
import type { TopoDS_Face, TopoDS_Shape } from "replicad-opencascadejs";
import { dot } from "../../../core/geometry/vectors.ts";
import { Refusal } from "../../../core/model/refusal.ts";
import type { RecipeNode } from "../../../core/model/types.ts";
import type { Revision } from "../../cad-interface.ts";
import { inputOf, withInput } from "../../history/history-steps.ts";
import { forgetful } from "../../recipe-frames.ts";
import { ifPossible, type KernelScope, kernelRefusal, readable } from "../kernel.ts";
import { buildShape } from "../recipe-build.ts";
import { faceNormal, surfaceType } from "../topology.ts";
import { effectOf, FaceNames, FacePlaces, type Place } from "./face-names.ts";
import { placed } from "./placement.ts";
import { isCut, isReplaced, isToolStep, type ToolStep, toolPlace } from "./step-tool.ts";
import { movedStep, type StepChange } from "./step-transfer.ts";
import { predecessor } from "./succession.ts";
import { EarlierTools } from "./surroundings.ts";

interface BuiltStep {
  readonly node: RecipeNode;
  /** What the step worked on; a base shape works on nothing. */
  readonly source: TopoDS_Shape | undefined;
  readonly shape: TopoDS_Shape;
}

interface Revised {
  /** The recipe with its references moved along. Its solid is known to the scope. */
  readonly root: RecipeNode;
  /** For each face of a solid that was made from it, the index that the face had before. */
  earlierFaces(shape: TopoDS_Shape): (number | undefined)[];
}

export function revised(
  scope: KernelScope,
  root: RecipeNode,
  { before, removed = Infinity, bound = [] }: Revision,
): Revised {
  const names = new FaceNames(scope);
  scope.watcher = names;
  const [sidesBefore, sides] = [before, root].map(sidesOfBase);
  const isSide = (face: TopoDS_Face) => Math.abs(faceNormal(scope, face)[1]) < 1e-6;
  const built = (node: RecipeNode, step: number) => {
    names.begin(`${step}`);
    const shape = buildShape(scope, node);
    // None of six sides is the same as one of seven.
    names.settle(shape, step === 0 && sides !== sidesBefore ? isSide : undefined);
    return { node, shape };
  };
  const old = new Map<number, BuiltStep>();
  // A part that can't be built as it was may be repaired just now: its steps are followed as far as they lead.
  const earlier = ifPossible(() =>
    grown(scope, before, {
      build(node, source, step) {
        const { shape } = built(node, step);
        old.set(step, { node, source, shape });
        return { node, shape };
      },
    }),
  );
  const places = new FacePlaces(scope, names);
  const isHole = (name: string) => {
    const maker = old.get(Number(names.makerOf(name)))?.node;
    return !!maker && isToolStep(maker) && isCut(maker);
  };
  const deleted = old.get(removed);
  const beneath = deleted?.source
    ? facesBeneath(scope, places.of(deleted.source), places.of(deleted.shape))
    : new Map<string, string>();
  const tools = new EarlierTools(names);
  function rebuilt(node: RecipeNode, source: TopoDS_Shape | undefined, index: number, step: number): Step {
    const was = old.get(step);
    if (!source || !was?.source) return built(node, step);
    const isBound = (path: string) => bound.includes(`${index}|${path}`);
    const change: StepChange = {
      scope,
      names,
      places,
      before: { ...was, source: was.source },
      source,
      isHole,
      beneath: (name) => beneath.get(name),
      isBound,
    };
    if (!isToolStep(was.node) || !isToolStep(node)) {
      return built(was.source === source ? node : movedStep(node, change), step);
    }
    const isMeant = isReplaced(was.node, node);
    const isSame = was.source === source && !isMeant;
    const { went, ...next } = isSame
      ? { ...built(node, step), went: undefined }
      : placed(isMeant ? forgetful(node) : node, change, tools, (tried) => built(tried, step));
    if (isSame && isCut(node)) return next;
    const [before, now] = [was.node, next.node as ToolStep].map((each) => toolPlace(scope, each));
    tools.add(step, before!, now!, { isCut: isCut(node), went });
    return next;
  }
  const later = grown(scope, root, {
    build(node, source, index) {
      // A deleted step leaves its number free.
      const step = index < removed ? index : index + 1;
      const work = () => rebuilt(node, source, index, step);
      // Who adds a step knows which one is refused.
      return old.has(step) ? namingStep(scope, step, work) : work();
    },
    move: (by) => tools.move(by),
  });
  return {
    root: later.node,
    earlierFaces(shape) {
      const [were, are] = [earlier ? places.of(earlier.shape) : [], places.of(shape)];
      return are.map((face) => {
        const was = predecessor(face, are, were);
        return was && were.indexOf(was);
      });
    },
  };
}

/** Whoever has changed a part of many steps learns which of them stands in the way. */
function namingStep<Result>(scope: KernelScope, step: number, work: () => Result): Result {
  try {
    return work();
  } catch (thrown) {
    if (thrown instanceof WebAssembly.RuntimeError) throw thrown;
    const { message, reason } = kernelRefusal(readable(scope.oc, thrown));
    throw new Refusal(`krok ${step + 1}: ${message}`, { reason, step: step + 1 });
  }
}

/** What a person has chosen of how many sides the base shape has. */
function sidesOfBase(root: RecipeNode): string {
  const input = inputOf(root);
  if (input) return sidesOfBase(input.node);
  return root.kind === "preset" ? `${root.params.points} ${root.params.sides}` : "";
}

/** The floor of a pocket lies in place of the face that it was cut into, and the top of a block in place of what that stands on. */
function facesBeneath(scope: KernelScope, before: readonly Place[], after: readonly Place[]): Map<string, string> {
  const { opened, marks } = effectOf(before, after);
  const flat = ({ face }: Place) => surfaceType(scope, face) === "PLANE";
  const under = opened.filter(flat).toSorted((a, b) => b.area - a.area);
  const pairs = marks.filter(flat).flatMap(({ name, face }) => {
    const normal = faceNormal(scope, face);
    const found = under.find((each) => dot(faceNormal(scope, each.face), normal) > 0.99999);
    return found ? [[name, found.name] as const] : [];
  });
  return new Map(pairs);
}

type Step = Pick<BuiltStep, "node" | "shape">;

interface Builder {
  build(node: RecipeNode, source: TopoDS_Shape | undefined, step: number): Step;
  /** Is told that the part as it is so far is moved. */
  move?(by: Extract<RecipeNode, { kind: "transform" }>): void;
}

/** Follows a recipe from its base up. */
function grown(scope: KernelScope, node: RecipeNode, builder: Builder): Step & { readonly steps: number } {
  const input = inputOf(node);
  if (!input) return { ...builder.build(node, undefined, 0), steps: 1 };
  const inner = grown(scope, input.node, builder);
  const whole = inner.node === input.node ? node : withInput(node, inner.node);
  if (whole.kind === "transform") {
    builder.move?.(whole);
    return { node: whole, shape: buildShape(scope, whole), steps: inner.steps };
  }
  return { ...builder.build(whole, inner.shape, inner.steps), steps: inner.steps + 1 };
}
