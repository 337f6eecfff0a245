import { WebGLRenderer, type WebGLRendererParameters } from "three";
import { Refusal } from "../model/refusal.ts";

/** For pictures beside the editor's own. A browser that has lost its graphics too often gives no further ones. */
export function createRenderer(parameters: WebGLRendererParameters): WebGLRenderer {
  try {
    return new WebGLRenderer({ antialias: true, ...parameters });
  } catch (cause) {
    throw new Refusal("3D náhled se nepodařilo zobrazit. Načti aplikaci znovu.", { cause });
  }
}

/** To be called before each drawing: the window may have come to a screen with other pixels. */
export function setSharpness(renderer: WebGLRenderer, ratio: number): void {
  // It would empty the canvas.
  if (renderer.getPixelRatio() !== ratio) renderer.setPixelRatio(ratio);
}
