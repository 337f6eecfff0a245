/** Finds the outer outline of one part on a photo. */
import type { OpenCV } from "@opencvjs/web";
import { outlineError, signedArea } from "../../../core/model/photo-outline.ts";
import { Refusal } from "../../../core/model/refusal.ts";
import { type Keep, released } from "../../../core/model/released.ts";
import type { PhotoRegion, Vec2 } from "../../../core/model/types.ts";
import {
  type ContourRequest,
  type ContourResult,
  colorAround,
  firstGuess,
  isShaded,
  PART,
  pixelRegion,
  refuseFlat,
} from "./contour-request.ts";

import { evenlyLit } from "./even-light.ts";

type ImageLibrary = typeof OpenCV;

const ROUNDS = 4;
const SEED = 17;
/** How far the outline may lie off the found edge, in pixels; the first that leaves few enough points is taken. */
const TOLERANCES = [0.5, 0.75, 1, 1.25, 1.5, 1.75, 2];
const MAX_POINTS = 64;
const LARGEST_CHANGE = 0.025;

export function findOutline(cv: ImageLibrary, photo: ContourRequest): ContourResult {
  const region = pixelRegion(photo);
  refuseFlat(photo, region);
  const request = evenlyLit(photo, region);
  return released((keep) => {
    const separate = (isShadeTable: boolean) =>
      separatePart(cv, request, region, firstGuess(request, region, isShadeTable), keep);
    // A part of the table's colour in less light looks like a shadow, until nothing is left without it.
    const covered = separate(true) ?? separate(false);
    if (!covered) throw new Refusal("Díl se nepodařilo oddělit od pozadí. Označ díl zeleně a pozadí červeně.");
    const { part, area, holes } = largestPart(cv, covered.mask, keep);
    refuseTouching(cv.boundingRect(part), region);
    const points = simplified(cv, part, area, keep);
    return {
      points: points.map(([x, y]) => [x / request.width, y / request.height]),
      areaRatio: area / (request.width * request.height),
      warnings: warningsOf(covered, area, holes),
    };
  });
}

type Mat = InstanceType<ImageLibrary["Mat"]>;

/** White where the part is; undefined when nothing is left of it, or of the background. */
function separatePart(cv: ImageLibrary, photo: ContourRequest, region: PhotoRegion, guess: Uint8Array, keep: Keep) {
  const { width, height, pixels } = photo;
  const source = keep(new cv.Mat(height, width, cv.CV_8UC4));
  source.data.set(pixels);
  const colors = keep(new cv.Mat());
  cv.cvtColor(source, colors, cv.COLOR_RGBA2RGB);
  const mask = keep(new cv.Mat(height, width, cv.CV_8UC1));
  mask.data.set(guess);
  const { x, y, w, h } = region;
  // The same photo and marks always give the same outline.
  cv.setRNGSeed(SEED);
  const models = [keep(new cv.Mat()), keep(new cv.Mat())] as const;
  cv.grabCut(colors, mask, new cv.Rect(x, y, w, h), ...models, ROUNDS, cv.GC_INIT_WITH_MASK);

  // The values for the part, sure and probable, are the odd ones.
  mask.data.set(mask.data.map((value: number) => (value & PART ? 255 : 0)));
  // Threads thinner than three pixels are the rims of shadows, not of parts.
  cv.morphologyEx(mask, mask, cv.MORPH_OPEN, keep(cv.getStructuringElement(cv.MORPH_RECT, new cv.Size(3, 3))));
  const found: Uint8Array = mask.data;
  const count = found.reduce((sum: number, value: number) => sum + (value & 1), 0);
  const share = count / (w * h);
  if (count < 64 || share < 0.005 || share > 0.94) return undefined;
  const table = colorAround(photo, region);
  const shaded = found.reduce((sum: number, value: number, at: number) => {
    const isShadow = value && isShaded([pixels[4 * at]!, pixels[4 * at + 1]!, pixels[4 * at + 2]!], table);
    return sum + (isShadow ? 1 : 0);
  }, 0);
  return { mask, pixels: count, mayBeShadow: shaded > 0.03 * count };
}

function largestPart(cv: ImageLibrary, mask: Mat, keep: Keep) {
  const contours = keep(new cv.MatVector());
  const hierarchy = keep(new cv.Mat());
  cv.findContours(mask, contours, hierarchy, cv.RETR_CCOMP, cv.CHAIN_APPROX_NONE);
  const all = Array.from({ length: contours.size() }, (_, index) => {
    const part = keep(contours.get(index));
    // The fourth number of each contour names the one around it.
    return { part, area: cv.contourArea(part), isHole: hierarchy.data32S[4 * index + 3]! >= 0 };
  });
  const [first, second] = all.filter(({ area, isHole }) => !isHole && area > 32).sort((a, b) => b.area - a.area);
  if (!first) throw new Refusal("Nebyl nalezen uzavřený obrys.");
  if (second && second.area > 0.08 * first.area) {
    throw new Refusal("V oblasti je více výrazných předmětů. Zmenši oblast nebo označ pozadí.");
  }
  return { ...first, holes: all.filter(({ area, isHole }) => isHole && area > 12).length };
}

function refuseTouching(
  box: { x: number; y: number; width: number; height: number },
  { x, y, w, h }: PhotoRegion,
): void {
  const touches = box.x <= x + 1 || box.y <= y + 1 || box.x + box.width >= x + w - 1 || box.y + box.height >= y + h - 1;
  if (touches) throw new Refusal("Díl se dotýká okraje oblasti. Zvětši oblast, aby byl celý uvnitř.");
}

/** The closest outline with few enough points. One that crosses itself is of use only when there is no other. */
function simplified(cv: ImageLibrary, part: Mat, area: number, keep: Keep): readonly Vec2[] {
  const pixels = withoutSpikes(pointsOf(part));
  const edge = keep(cv.matFromArray(pixels.length, 1, cv.CV_32SC2, pixels.flat()));
  const outline = keep(new cv.Mat());
  const found = TOLERANCES.map((tolerance) => {
    cv.approxPolyDP(edge, outline, tolerance, true);
    return { points: pointsOf(outline), area: cv.contourArea(outline) };
  }).filter(({ points }) => points.length >= 3 && points.length <= MAX_POINTS);
  const best = found.find(({ points }) => !outlineError(points)) ?? found[0];
  if (!best) throw new Refusal("Obrys má příliš jemné detaily. Přibliž díl nebo ho obkresli ručně.");
  if (Math.abs(best.area - area) > LARGEST_CHANGE * area) {
    throw new Refusal("Zjednodušení by změnilo tvar dílu. Použij ruční obkreslení.");
  }
  return best.points;
}

const pointsOf = ({ rows, data32S }: Mat): Vec2[] =>
  Array.from({ length: rows }, (_, at) => [data32S[2 * at]!, data32S[2 * at + 1]!]);

/**
 * A line of single pixels that sticks out of the part is walked there and back, which no outline may do. Each time the
 * walk comes to a pixel again it has closed a loop; the part is the largest of them.
 */
export function withoutSpikes(walk: readonly Vec2[]): readonly Vec2[] {
  const path: Vec2[] = [];
  const loops: Vec2[][] = [];
  const places = new Map<string, number>();
  for (const pixel of walk) {
    const met = places.get(String(pixel));
    if (met !== undefined) {
      const loop = path.splice(met);
      for (const left of loop) places.delete(String(left));
      loops.push(loop);
    }
    places.set(String(pixel), path.length);
    path.push(pixel);
  }
  loops.push(path);
  const areas = loops.map((loop) => Math.abs(signedArea(loop)));
  return loops[areas.indexOf(Math.max(...areas))]!;
}

function warningsOf(covered: { pixels: number; mayBeShadow: boolean }, area: number, holes: number): string[] {
  const warnings = ["Automatický návrh není měření; před potvrzením zkontroluj celý okraj."];
  if (covered.mayBeShadow)
    warnings.push("Obrys může zahrnovat stín. Označ ho jako pozadí, nebo vyfoť díl v měkkém světle.");
  if (holes) {
    warnings.push("Uvnitř jsou možné otvory. Tento návrh přebírá pouze vnější obrys; otvory zadej samostatně.");
  }
  if (covered.pixels - area > Math.max(64, 0.06 * covered.pixels)) {
    warnings.push("Pozadí nebo textura mohou ovlivňovat okraj. Ověř ho přiblížením.");
  }
  return warnings;
}
