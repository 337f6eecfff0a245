/** The part of the tool that runs in the browser. */
import { createCADClient } from "../../src/cad/cad-client.ts";
import { startMeshCsgWorker } from "../../src/cad/mesh-csg-client.ts";
import { solidLibrary } from "../../src/core/platform/solid-library.ts";
import { boxRecipes } from "../../src/designers/box-recipes.ts";
import { type DesignPart, type DesignTemplate, initialValues } from "../../src/designers/design-template.ts";
import { createDesignView } from "../../src/designers/design-view.ts";
import { electricalDesigns } from "../../src/designers/electrical-designs.ts";
import { householdDesigns } from "../../src/designers/household-designs.ts";
import { createPartAnalysis } from "../../src/designers/part-analysis.ts";
import { planterDesign } from "../../src/designers/planter-design.ts";
import { qrMatrix } from "../../src/designers/qr/qr-matrix.ts";
import { buildQrModel } from "../../src/designers/qr/qr-model.ts";
import { coloredParts } from "../../src/designers/qr/studio-values.ts";
import type { ShownPart } from "../../src/designers/shown-part.ts";
import { threadDesign } from "../../src/designers/thread-design.ts";

/** The largest size of a picture, for screens with two pixels in place of one. */
const WIDTH = 480;
const HEIGHT = 260;

/** Each picture as a data address, by the name of its tile. */
export async function pictures(): Promise<Record<string, string>> {
  const { analyzePart } = createPartAnalysis(startMeshCsgWorker, createCADClient);
  const drawn = (parts: readonly DesignPart[]) => Promise.all(parts.map(analyzePart)).then(picture);
  const usual = (template: DesignTemplate | undefined) => drawn(template?.build(initialValues(template)) ?? []);
  return {
    boxes: await drawn(boxRecipes({ width: 90, depth: 60, height: 35, wall: 2, dividers: 2, lidType: "snap" })),
    technical: await usual(threadDesign),
    hook: await usual(householdDesigns.hook),
    household: await usual(householdDesigns.clip),
    planters: await usual(planterDesign),
    electrical: await usual(electricalDesigns.wago),
    qr: picture(await qrStand()),
  };
}

async function qrStand(): Promise<ShownPart[]> {
  const { parts } = buildQrModel(await solidLibrary(), { matrix: qrMatrix("Zelvorn"), style: "stand-one" });
  return coloredParts(parts, {});
}

/** The parts as the configurator shows them, as large as fits, on nothing. */
function picture(parts: readonly ShownPart[]): string {
  const stage = document.createElement("canvas");
  Object.assign(stage.style, { position: "fixed", width: `${4 * WIDTH}px`, height: `${4 * HEIGHT}px` });
  document.body.append(stage);
  createDesignView(stage).show(parts);
  const sheet = canvas(stage.width, stage.height);
  sheet.drawImage(stage, 0, 0);
  stage.remove();

  const { left, top, width, height } = drawnArea(sheet.getImageData(0, 0, stage.width, stage.height));
  const scale = Math.min(WIDTH / width, HEIGHT / height);
  const fitted = canvas(Math.round(width * scale), Math.round(height * scale));
  fitted.imageSmoothingQuality = "high";
  fitted.drawImage(sheet.canvas, left, top, width, height, 0, 0, fitted.canvas.width, fitted.canvas.height);
  return fitted.canvas.toDataURL("image/webp", 0.85);
}

function canvas(width: number, height: number): CanvasRenderingContext2D {
  const element = Object.assign(document.createElement("canvas"), { width, height });
  return element.getContext("2d") as CanvasRenderingContext2D;
}

function drawnArea({ data, width, height }: ImageData) {
  const isDrawn = (x: number, y: number) => data[4 * (y * width + x) + 3] !== 0;
  const columns = [...Array(width).keys()].filter((x) => [...Array(height).keys()].some((y) => isDrawn(x, y)));
  const rows = [...Array(height).keys()].filter((y) => [...Array(width).keys()].some((x) => isDrawn(x, y)));
  const [left = 0, top = 0] = [columns[0], rows[0]];
  return { left, top, width: (columns.at(-1) ?? 0) - left + 1, height: (rows.at(-1) ?? 0) - top + 1 };
}
