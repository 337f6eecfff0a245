import { type Camera, Color, type Scene, SRGBColorSpace, type WebGLRenderer, WebGLRenderTarget } from "three";
import { Refusal } from "../../core/model/refusal.ts";
import { NO_PICTURE } from "../../core/platform/renderer.ts";

/** Pictures of one size that are drawn beside the canvas by its own renderer: nothing on the screen changes. */
interface Snapshots {
  /** Where the scene has no background, the picture is transparent. Refuses when nothing could be drawn. */
  take(scene: Scene, camera: Camera): ImageData;
  release(): void;
}

/** No picture is all of this: a transparent one is all zero, and without graphics nothing is read at all. */
const UNREAD = 1;

export function createSnapshots(renderer: WebGLRenderer, width: number, height: number, samples: number): Snapshots {
  const target = new WebGLRenderTarget(width, height, { samples, colorSpace: SRGBColorSpace });
  const pixels = new Uint8Array(width * height * 4);
  const clearColor = new Color();

  return {
    take(scene, camera) {
      const target3D = renderer.getRenderTarget();
      const clearAlpha = renderer.getClearAlpha();
      renderer.getClearColor(clearColor);
      try {
        renderer.setClearColor("#000000", scene.background ? 1 : 0);
        renderer.setRenderTarget(target);
        renderer.render(scene, camera);
        pixels.fill(UNREAD);
        renderer.readRenderTargetPixels(target, 0, 0, width, height, pixels);
      } finally {
        renderer.setRenderTarget(target3D);
        renderer.setClearColor(clearColor, clearAlpha);
      }
      // A browser that has just lost its graphics says so only later.
      if (pixels.every((level) => level === UNREAD)) throw new Refusal(NO_PICTURE);
      // The renderer begins with the lowest row.
      const picture = new ImageData(width, height);
      const row = width * 4;
      for (let y = 0; y < height; y++)
        picture.data.set(pixels.subarray(y * row, (y + 1) * row), (height - 1 - y) * row);
      unmixTransparent(picture.data);
      return picture;
    },
    release: () => target.dispose(),
  };
}

/** The renderer mixes see-through pixels with black; a picture keeps their full colour. */
function unmixTransparent(pixels: Uint8ClampedArray): void {
  const color = new Color();
  const rgb = { r: 0, g: 0, b: 0 };
  for (let at = 0; at < pixels.length; at += 4) {
    const alpha = pixels[at + 3]!;
    if (alpha === 0 || alpha === 255) continue;
    color.setRGB(pixels[at]! / 255, pixels[at + 1]! / 255, pixels[at + 2]! / 255, SRGBColorSpace);
    color.multiplyScalar(255 / alpha).getRGB(rgb, SRGBColorSpace);
    pixels[at] = rgb.r * 255;
    pixels[at + 1] = rgb.g * 255;
    pixels[at + 2] = rgb.b * 255;
  }
}
