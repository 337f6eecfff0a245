/** Which parts of an assembly overlap. What two solids share is what their union lacks of both volumes. */
import { length, subtract } from "../../core/geometry/vectors.ts";
import { isMeshLike, worldRecipe } from "../../core/model/cad-schema.ts";
import { isReshaped } from "../../core/model/exact-surface.ts";
import { isPrinted } from "../../core/model/for-others.ts";
import type { Bodies, Body, RecipeNode } from "../../core/model/types.ts";
import { mergedMoves, unmoved } from "../recipe-frames.ts";

/** Less is a touch, or the kernel's rounding. In mm³. */
const MIN_OVERLAP = 0.05;

type MeasureVolume = (recipe: RecipeNode) => Promise<number>;

export interface Collision {
  readonly a: Body;
  readonly b: Body;
  /** In mm³. */
  readonly overlap: number;
}

interface CollisionSearch {
  /** Only what this part touches. */
  readonly with?: Body;
  readonly signal?: AbortSignal;
  progress?(done: number, count: number): void;
}

export interface CollisionResult {
  readonly hits: readonly Collision[];
  /** How many pairs stand close enough to be measured. */
  readonly checked: number;
}

/** Whether there is an exact solid of the part as it is shown. */
export const isMeasured = (body: Body): boolean => isPrinted(body) && !isMeshLike(body) && !isReshaped(body);

/** The parts about which nothing can be said, or nothing about their live mirror image. */
export const unmeasured = (bodies: Bodies): number =>
  bodies.filter((body) => isPrinted(body) && (!isMeasured(body) || body.mirrorX)).length;

const areNear = (a: Body, b: Body): boolean => length(subtract(a.pos, b.pos)) < (length(a.size) + length(b.size)) / 2;

/** With its moves merged a long history still has room for the union. */
const solidOf = (body: Body): RecipeNode => mergedMoves(worldRecipe(body));

export async function findCollisions(
  bodies: Bodies,
  volumeOf: MeasureVolume,
  { with: moving, signal, progress }: CollisionSearch = {},
): Promise<CollisionResult> {
  const parts = bodies.filter(isMeasured);
  const pairs = parts.flatMap((a, i) =>
    parts
      .slice(i + 1)
      .flatMap((b) => (areNear(a, b) && (!moving || a === moving || b === moving) ? [[a, b] as const] : [])),
  );
  const volume: MeasureVolume = async (recipe) => {
    signal?.throwIfAborted();
    return volumeOf(recipe);
  };
  const hits: Collision[] = [];
  for (const [done, [a, b]] of pairs.entries()) {
    const [left, right] = [solidOf(a), solidOf(b)];
    const apart = (await volume(unmoved(left))) + (await volume(unmoved(right)));
    const overlap = apart - (await volume({ kind: "boolean", op: "union", left, right }));
    if (overlap > MIN_OVERLAP) hits.push({ a, b, overlap });
    progress?.(done + 1, pairs.length);
  }
  return { hits, checked: pairs.length };
}

const KEPT = 400;

/** Most parts stand still between two checks, so that most volumes are known already. */
export function rememberingVolumes(measure: MeasureVolume): MeasureVolume {
  const volumes = new Map<string, number>();
  return async (recipe) => {
    const key = JSON.stringify(recipe);
    const volume = volumes.get(key) ?? (await measure(recipe));
    volumes.set(key, volume);
    if (volumes.size > KEPT) volumes.delete(volumes.keys().next().value!);
    return volume;
  };
}
