import { raise } from "./page-events.ts";

declare module "./page-events.ts" {
  interface PageEvents {
    /** The window has come to a screen with finer or coarser pixels, or somebody has zoomed: pictures are drawn anew. */
    "zelvorn:sharpness": undefined;
  }
}

/** The window itself may keep its size meanwhile, and then nothing else tells of it. */
export function followSharpness(): void {
  const screen = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
  const follow = () => {
    followSharpness();
    raise("zelvorn:sharpness");
  };
  screen.addEventListener("change", follow, { once: true });
}
