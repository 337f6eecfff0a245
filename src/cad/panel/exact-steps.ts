/** The steps that the exact tools add to a part's recipe, as plain records, and the part that comes of them. */
import { cadBody, validRecipe } from "../../core/model/cad-schema.ts";
import type { Body, CadBody, CadEdge, CadResult, EdgeReference, RecipeNode, Vec3 } from "../../core/model/types.ts";
import type { HoleRequest } from "../../editor/tools-interface.ts";
import { mirroredBindings } from "../mirrored-recipe.ts";
import { mergedMoves } from "../recipe-frames.ts";

/** What a recipe remembers of an edge. */
export const edgeReference = ({ type, start, end, mid, length }: CadEdge): EdgeReference => ({
  type,
  start,
  end,
  mid,
  length,
});

/**
 * The size that the rounding of a box's single edge must stay below: the shorter of the two sides that meet there. Other
 * shapes have no limit that could be told beforehand.
 */
export function edgeLimit(source: RecipeNode, edges: readonly EdgeReference[]): number | undefined {
  const [edge] = edges;
  const isPlainBox = source.kind === "primitive" && source.type === "box" && !source.holes?.length;
  if (!isPlainBox || !edge || edges.length > 1 || edge.type !== "LINE") return undefined;
  const across = source.size.filter((_, axis) => Math.abs(edge.start[axis]! - edge.end[axis]!) < 0.0001);
  return across.length === 2 ? Math.min(...across) : undefined;
}

/** The longest cylinder that a recipe may hold. */
const LONGEST = 1000;

/** What is taken from a part of this height to drill the hole, in the part's own frame. */
export function holeTool(height: number, { x, z, diameter, depth, top }: HoleRequest): RecipeNode {
  const drill = (length: number, y: number): RecipeNode => ({
    kind: "transform",
    source: { kind: "primitive", type: "cylinder", size: [diameter, length, diameter] },
    pos: [x, y, z],
    rot: [0, 0, 0],
  });
  if (depth !== undefined && top !== undefined) {
    // It ends a hair above the part, so that no skin is left over the hole.
    const length = Math.min(LONGEST, Math.max(1, height / 2 - top + depth + 0.01));
    return drill(length, top - depth + length / 2);
  }
  if (height + 2 <= LONGEST) return drill(height + 2, 0);
  return { kind: "boolean", op: "union", left: drill(LONGEST, -2), right: drill(LONGEST, 2) };
}

/** Deep enough to reach through a part from any of its faces. */
export const throughDepth = ({ size }: Pick<Body, "size">): number => 2 * Math.hypot(...size) + 2;

/**
 * Every computation wraps the tree in moves: to where the part stands, and back to the origin. A tree that would grow
 * over the limits by it has its moves merged, or a part that was edited often could be edited no more.
 */
export function withinLimits(root: RecipeNode): RecipeNode {
  const centred: RecipeNode = { kind: "transform", source: root, pos: NOWHERE, rot: NOWHERE };
  return validRecipe(centred) ? root : mergedMoves(root);
}

const NOWHERE: Vec3 = [0, 0, 0];

/** The colours of the faces that are still there, by their new numbers. */
export function nextColors({ faceColors }: Body, { earlierFaces = [] }: CadResult): Body["faceColors"] {
  const paints = new Map(Object.entries(faceColors ?? {}));
  const painted = earlierFaces.flatMap((earlier, index) => {
    const color = paints.get(`c:${earlier}`);
    return color ? [[`c:${index}`, color]] : [];
  });
  return painted.length ? Object.fromEntries(painted) : undefined;
}

/** The part after an exact step, with its painted faces. */
export function nextBody(body: Body, result: CadResult): CadBody {
  const faceColors = nextColors(body, result);
  return { ...cadBody(body, result), ...(faceColors && { faceColors }) };
}

/** The mirrored copy of a part with the shape and the face colours that the kernel has found for it. */
export function mirroredBody(body: Body, copy: Body, result: CadResult): Body {
  const { faceColors: _, ...plain } = copy;
  const faceColors = nextColors(body, result);
  const image = { ...plain, ...(faceColors && { faceColors }) };
  if (image.type !== "cad") return image;
  const bindings = image.bindings && mirroredBindings(image.cad.root, image.bindings);
  return { ...image, cad: { ...image.cad, root: result.root }, ...(bindings && { bindings }) };
}
