import { WebGLRenderer, type WebGLRendererParameters } from "three";
import { Refusal } from "../model/refusal.ts";
import { make } from "./elements.ts";

export const NO_PICTURE = "3D náhled se nepodařilo zobrazit. Načti aplikaci znovu.";

/** Most browsers give lost graphics back within a second; after repeated failures only a reload does. */
const PATIENCE_MS = 4000;

/** For every 3D view. A browser that has lost its graphics too often gives no further ones. */
export function createRenderer(parameters: WebGLRendererParameters): WebGLRenderer {
  try {
    const renderer = new WebGLRenderer({ antialias: true, ...parameters });
    sayWhenLost(renderer);
    return renderer;
  } catch (cause) {
    throw new Refusal(NO_PICTURE, { cause });
  }
}

/** Stands in the place of the view for as long as that has no graphics. */
function sayWhenLost(renderer: WebGLRenderer): void {
  const canvas = renderer.domElement;
  const note = Object.assign(make("p", "lost-view", NO_PICTURE), { role: "alert" });
  let waiting = 0;
  canvas.addEventListener("webglcontextlost", () =>
    // No frame comes while nobody looks, and some browsers give nothing back until then.
    requestAnimationFrame(() => {
      waiting = window.setTimeout(() => hasLostGraphics(renderer) && canvas.before(note), PATIENCE_MS);
    }),
  );
  canvas.addEventListener("webglcontextrestored", () => {
    clearTimeout(waiting);
    note.remove();
  });
}

/** Whatever is drawn meanwhile stays empty. */
export const hasLostGraphics = (renderer: WebGLRenderer): boolean => renderer.getContext().isContextLost();

/** To be called before each drawing: the window may have come to a screen with other pixels. */
export function setSharpness(renderer: WebGLRenderer, ratio: number): void {
  // It would empty the canvas.
  if (renderer.getPixelRatio() !== ratio) renderer.setPixelRatio(ratio);
}
