import { inside, signedArea } from "../core/model/photo-outline.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { Vec2 } from "../core/model/types.ts";

type Loop = readonly Vec2[];

interface Region {
  readonly outer: Loop;
  readonly holes: readonly Loop[];
}

/** Sorts the loops of a text into filled regions by the even-odd rule: an island in a hole is a region of its own. */
export function nestLoops(loops: readonly Loop[]): Region[] {
  const containers = new Map(
    loops.map((loop) => [loop, loops.filter((other) => other !== loop && inside(loop[0]!, other))]),
  );
  const isOuter = (loop: Loop) => containers.get(loop)!.length % 2 === 0;
  const size = (loop: Loop) => Math.abs(signedArea(loop));
  const homes = new Map(
    loops
      .filter((loop) => !isOuter(loop))
      .map((hole) => [
        hole,
        containers
          .get(hole)!
          .filter(isOuter)
          .sort((a, b) => size(a) - size(b))[0],
      ]),
  );
  const outers = loops.filter(isOuter);
  if (!outers.length) throw new Refusal("Text nemá žádný obrys.");
  return outers.map((outer) => ({ outer, holes: loops.filter((loop) => homes.get(loop) === outer) }));
}
