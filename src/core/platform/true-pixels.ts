import { Refusal } from "../model/refusal.ts";

const HIDDEN =
  "Prohlížeč kvůli ochraně soukromí nevydává obrázky. Povol téhle stránce čtení plátna (canvas) a zkus to znovu.";
const DRAWN = [64, 96, 128, 255] as const;
/** Some browsers change each level a little, which harms no picture. */
const NOISE = 16;

/** To be called before a picture is read or kept: browsers that hide their person hand out stripes in its place. */
export function needTruePixels(): void {
  let levels: readonly number[] = [];
  try {
    const pen = document.createElement("canvas").getContext("2d") as CanvasRenderingContext2D;
    pen.fillStyle = `rgb(${DRAWN.slice(0, 3)})`;
    pen.fillRect(0, 0, 4, 4);
    levels = [...pen.getImageData(0, 0, 4, 4).data];
  } catch {
    // Others refuse.
  }
  const isTrue = levels.length && levels.every((level, at) => Math.abs(level - DRAWN[at % 4]!) < NOISE);
  if (!isTrue) throw new Refusal(HIDDEN);
}
