/**
 * Lets an exact part change its mind. The steps of a recipe name edges and faces by where they lie, and a change of an
 * earlier step moves them. So the part is built as it was and as it will be, side by side, and each later step is given the
 * edges and faces of the new solid that are the same ones as before.
 */
import type { TopoDS_Shape } from "replicad-opencascadejs";
import type { RecipeNode } from "../../core/model/types.ts";
import type { Revision } from "../cad-interface.ts";
import { inputOf, withInput } from "../history/history-steps.ts";
import { FaceNames } from "./face-names.ts";
import { ifPossible, type KernelScope } from "./kernel.ts";
import { buildShape } from "./recipe-build.ts";
import { movedStep, predecessor, type StepChange } from "./step-transfer.ts";
import { checkedOpening } from "./tool-transfer.ts";
import { faceCentre, facesOf } from "./topology.ts";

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
  const built = (node: RecipeNode, step: number) => {
    names.begin(`${step}`);
    const shape = buildShape(scope, node);
    names.settle(shape);
    return { node, shape };
  };
  const old = new Map<number, BuiltStep>();
  // A part that can't be built as it was may be repaired just now: its steps are followed as far as they lead.
  const earlier = ifPossible(() =>
    grown(before, (node, source, step) => {
      const { shape } = built(node, step);
      old.set(step, { node, source, shape });
      return { node, shape };
    }),
  );
  const later = grown(root, (node, source, index) => {
    // A deleted step leaves its number free.
    const step = index < removed ? index : index + 1;
    const was = old.get(step);
    if (!source || !was?.source || was.source === source) return built(node, step);
    const isBound = (path: string) => bound.includes(`${index}|${path}`);
    const change: StepChange = {
      scope,
      names,
      before: { ...was, source: was.source },
      wanted: node,
      source,
      isBound,
    };
    return checkedOpening(built(movedStep(node, change), step), change, (next) => built(next, step));
  });
  return {
    root: later.node,
    earlierFaces(shape) {
      const placesOf = (solid: TopoDS_Shape) =>
        facesOf(scope, solid).map((face, index) => ({ index, name: names.of(face), at: faceCentre(scope, face) }));
      const [were, are] = [earlier ? placesOf(earlier.shape) : [], placesOf(shape)];
      return are.map((face) => predecessor(face, are, were)?.index);
    },
  };

  /** Follows a recipe from its base up, with `build` for each step. */
  function grown(
    node: RecipeNode,
    build: (node: RecipeNode, source: TopoDS_Shape | undefined, step: number) => Pick<BuiltStep, "node" | "shape">,
  ): Pick<BuiltStep, "node" | "shape"> & { readonly steps: number } {
    const input = inputOf(node);
    if (!input) return { ...build(node, undefined, 0), steps: 1 };
    const inner = grown(input.node, build);
    const whole = inner.node === input.node ? node : withInput(node, inner.node);
    if (whole.kind === "transform") return { node: whole, shape: buildShape(scope, whole), steps: inner.steps };
    return { ...build(whole, inner.shape, inner.steps), steps: inner.steps + 1 };
  }
}
