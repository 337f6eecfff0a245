import type { SurfaceSource } from "../editor/tools-interface.ts";

interface Opened extends Pick<SurfaceSource, "source" | "scale"> {
  readonly body: { readonly id: string };
  readonly newPart?: boolean;
}

/** What Escape has left: one press too many must not cost the work. It waits until the same surface is opened again. */
export function unfinishedWork<Work>() {
  let left: { readonly part: Opened; readonly work: Work } | undefined;
  return {
    leave(part: Opened, work: Work): void {
      left = { part, work };
    },
    /** Gives it back once; whoever leaves it by "Zrušit" then has given it up. */
    take(part: Opened): Work | undefined {
      if (!left || !isSame(left.part, part)) return undefined;
      const { work } = left;
      left = undefined;
      return work;
    },
  };
}

/** A new part has a new id each time, and always the same shape. */
const isSame = (a: Opened, b: Opened): boolean =>
  a.newPart || b.newPart
    ? a.newPart === b.newPart
    : a.body.id === b.body.id && sameNumbers(a.scale, b.scale) && sameNumbers(cornersOf(a), cornersOf(b));

/** The surface itself is built anew when its project is opened again. */
const cornersOf = ({ source }: Opened) => source.getAttribute("position").array;

function sameNumbers(a: ArrayLike<number>, b: ArrayLike<number>): boolean {
  if (a === b) return true;
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}
