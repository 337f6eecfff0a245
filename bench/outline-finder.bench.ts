/*
 * Times finding a part's outline with OpenCV on a generated photo.
 */
import { loadOpenCV } from "@opencvjs/web";
import { bench } from "vitest";
import { findOutline } from "../src/exchange/photo/finder/contour.ts";
import { METAL, samplePhoto, TABLE } from "../src/exchange/photo/finder/sample-photo.ts";

const cv = await loadOpenCV();
/**
 * The factor 0.75 is 480 / 640 and makes the disc round; its radius is 128 pixels.
 */
const photo = samplePhoto(640, 480, ([x, y]) => (Math.hypot(x - 0.5, (y - 0.5) * 0.75) < 0.2 ? METAL : TABLE));

bench("find a part on a photo of 640 × 480 pixels", () => {
  findOutline(cv, photo);
});
