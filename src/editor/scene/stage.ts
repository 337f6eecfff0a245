import { type Camera, Group, PCFShadowMap, Scene, Vector2, type WebGLRenderer } from "three";
import { Refusal } from "../../core/model/refusal.ts";
import { createRenderer, hasLostGraphics, NO_PICTURE, setSharpness } from "../../core/platform/renderer.ts";
import { needTruePixels } from "../../core/platform/true-pixels.ts";
import type { ViewOptions } from "../editor-interface.ts";
import { type Bed, furnish } from "./bed.ts";
import { forgetStudio, studioEnvironment } from "./studio-light.ts";

/** The renderer with its canvas, and the scene that everything shown stands in. */
export interface Stage {
  readonly renderer: WebGLRenderer;
  readonly canvas: HTMLCanvasElement;
  readonly scene: Scene;
  readonly bed: Bed;
  /** Holds the displayed bodies and nothing else. */
  readonly parts: Group;
  /** Light and shadow for these options. */
  light(view: ViewOptions, lowPower: boolean): void;
  setLowPower(lowPower: boolean): void;
  /** True when the size is another one: the canvas is empty then until something is drawn. */
  setSize(width: number, height: number): boolean;
  render(camera: Camera): void;
  /** The view as a JPEG data URL; the canvas keeps no picture between frames, so it is drawn for this. */
  photograph(camera: Camera): string;
}

/** Throws when the browser offers no WebGL. */
export function createStage(): Stage {
  const renderer = createRenderer({});
  renderer.shadowMap.enabled = true;
  renderer.shadowMap.type = PCFShadowMap;
  const scene = new Scene();
  const bed = furnish(scene);
  const parts = new Group();
  scene.add(parts);
  const canvas = renderer.domElement;
  canvas.addEventListener("webglcontextrestored", () => forgetStudio(renderer));
  let isSaving = false;
  function render(camera: Camera) {
    setSharpness(renderer, isSaving ? Math.min(devicePixelRatio, 1) * 0.75 : Math.min(devicePixelRatio, 2));
    renderer.render(scene, camera);
  }

  return {
    renderer,
    canvas,
    scene,
    bed,
    parts,
    light(view, lowPower) {
      const shadows = view.shadows && !lowPower;
      scene.environment = view.shading === "material" ? studioEnvironment(renderer) : null;
      bed.sun.castShadow = shadows;
      bed.floor.visible = shadows;
    },
    setLowPower(lowPower) {
      isSaving = lowPower;
    },
    setSize(width, height) {
      const old = renderer.getSize(new Vector2());
      if (old.x === width && old.y === height) return false;
      renderer.setSize(width, height);
      return true;
    },
    render,
    photograph(camera) {
      needTruePixels();
      if (hasLostGraphics(renderer)) throw new Refusal(NO_PICTURE);
      render(camera);
      return canvas.toDataURL("image/jpeg", 0.82);
    },
  };
}

/** Whether this device would rather not be asked for shadows and fine pixels. */
export function suggestsLowPower(renderer: WebGLRenderer): boolean {
  try {
    const { deviceMemory } = navigator as { deviceMemory?: number };
    if (deviceMemory !== undefined && deviceMemory <= 2) return true;
    const gl = renderer.getContext();
    const names = gl.getExtension("WEBGL_debug_renderer_info");
    return !!names && /llvmpipe|swiftshader|software/i.test(String(gl.getParameter(names.UNMASKED_RENDERER_WEBGL)));
  } catch {
    return false;
  }
}
