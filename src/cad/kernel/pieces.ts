/** The tools of earlier steps. What one has added, such as an ear, takes along whatever lies in it, even where no edge is seen. */
import { add, turned } from "../../core/geometry/vectors.ts";
import { AXES, perAxis } from "../../core/model/axes.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { type Frame, outOf, within } from "./frames.ts";
import { type Extent, type Ground, NEAR } from "./placement-rule.ts";
import type { ToolPlace } from "./step-tool.ts";

/** The corners around one of them, as it was and as it is. */
interface Piece {
  readonly was: readonly Vec3[];
  readonly is: readonly Vec3[];
  readonly step: number;
  readonly isCut: boolean;
  /** How far a person has put it elsewhere, apart from making it larger or smaller. */
  readonly went: Vec3 | undefined;
}

export class Pieces {
  #pieces: readonly Piece[] = [];

  add(was: ToolPlace, is: ToolPlace, made: Omit<Piece, "was" | "is">): void {
    this.#pieces = [...this.#pieces, { ...made, was: cornersOf(was), is: cornersOf(is) }];
  }

  /** How far the tool of a step was put elsewhere. */
  went(step: number, frame: Frame): Vec3 | undefined {
    const went = this.#pieces.find((piece) => piece.step === step)?.went;
    return went && within(frame, went);
  }

  /** To be called when the whole part is moved. */
  move({ pos, rot }: { readonly pos: Vec3; readonly rot: Vec3 }): void {
    const moved = (corners: readonly Vec3[]) => corners.map((corner) => add(turned(corner, rot), pos));
    this.#pieces = this.#pieces.map(({ was, is, went, ...made }) => ({
      ...made,
      was: moved(was),
      is: moved(is),
      went: went && turned(went, rot),
    }));
  }

  /** Those that a tool reaches into. */
  around({ frame, reach }: ToolPlace): Ground[] {
    const isReached = ({ was }: Ground) =>
      AXES.every((axis) => was.min[axis] < reach.max[axis] - NEAR && was.max[axis] > reach.min[axis] + NEAR);
    return this.#pieces
      .filter(({ isCut }) => !isCut)
      .map(({ was, is, went }) => ({
        was: extentAround(was, frame),
        is: extentAround(is, frame),
        went: went && within(frame, went),
      }))
      .filter(isReached);
  }
}

function cornersOf({ reach: { min, max }, frame }: ToolPlace): Vec3[] {
  const ends = [min, max];
  return ends.flatMap(([x]) => ends.flatMap(([, y]) => ends.map(([, , z]) => outOf(frame, [x, y, z]))));
}

function extentAround(corners: readonly Vec3[], frame: Frame): Extent {
  const places = corners.map((corner) => within(frame, corner));
  const farthest = (pick: (...values: number[]) => number) => perAxis((axis) => pick(...places.map((at) => at[axis])));
  return { min: farthest(Math.min), max: farthest(Math.max) };
}
