/** The equal sides of a circle are one measure: whoever changes one of them doesn't want an oval. */
import type { RecipeNode } from "../../core/model/types.ts";
import { valueAt } from "./history-steps.ts";

/** The other numbers of a step that say the same as the one at `path`. */
export function sameMeasure(step: RecipeNode, path: string): string[] {
  const sides = roundSides(step).find((group) => group.includes(path)) ?? [];
  return sides.filter((other) => other !== path && valueAt(step, other) === valueAt(step, path));
}

/** The changed numbers of a step, and those that go with them. What has a value or an expression of its own keeps it. */
export function withSameMeasures(
  step: RecipeNode,
  values: Readonly<Record<string, number>>,
  hasOwn: (path: string) => boolean = () => false,
): Record<string, number> {
  const following = Object.entries(values).flatMap(([path, value]) =>
    sameMeasure(step, path).flatMap((other) => (hasOwn(other) ? [] : [[other, value] as const])),
  );
  return { ...Object.fromEntries(following), ...values };
}

function roundSides(node: RecipeNode): string[][] {
  switch (node.kind) {
    case "primitive":
      if (node.type === "sphere") return [["size.0", "size.1", "size.2"]];
      return node.type === "box" || node.profile === "rectangle" ? [] : [["size.0", "size.2"]];
    case "preset":
      return ROUND_PRESETS[node.shape] ?? [];
    case "loft":
      return (["bottom", "top"] as const)
        .filter((end) => node[end].shape === "circle")
        .map((end) => [`${end}.w`, `${end}.d`]);
    case "boolean":
      return pathsUnder("right", node.right);
    case "transform":
      return pathsUnder("source", node.source);
    default:
      return [];
  }
}

const pathsUnder = (key: string, node: RecipeNode): string[][] =>
  roundSides(node).map((group) => group.map((path) => `${key}.${path}`));

const ROUND_PRESETS: Readonly<Record<string, string[][]>> = {
  tube: [["size.0", "size.2"]],
  prow: [["size.0", "size.1"]],
  torus: [
    ["size.0", "size.2"],
    ["size.1", "params.tube"],
  ],
};
