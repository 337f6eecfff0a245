/** Where the photo lies on its stage. Stage positions are layout pixels, photo positions shares of its width and height. */
import { clamped } from "../../../core/model/numbers.ts";
import type { PhotoRegion, Vec2 } from "../../../core/model/types.ts";
import type { PixelSize } from "./photo-draft.ts";

interface View {
  /** Over the size at which the whole photo fits, 1 to 6. */
  readonly zoom: number;
  readonly x: number;
  readonly y: number;
}

export const WHOLE_PHOTO: View = { zoom: 1, x: 0, y: 0 };

export function photoBox(stage: PixelSize, photo: PixelSize, view: View): PhotoRegion {
  const scale = Math.min(stage.width / photo.width, stage.height / photo.height) * view.zoom;
  const [w, h] = [photo.width * scale, photo.height * scale];
  return { x: (stage.width - w) / 2 + view.x, y: (stage.height - h) / 2 + view.y, w, h };
}

const share = (value: number): number => Math.min(1, Math.max(0, value));

/** The nearest point of the photo. */
export const toPhoto = (box: PhotoRegion, [x, y]: Vec2): Vec2 => [
  share((x - box.x) / box.w),
  share((y - box.y) / box.h),
];

export const toStage = (box: PhotoRegion, [x, y]: Vec2): Vec2 => [box.x + x * box.w, box.y + y * box.h];

/** The view in which the point `anchor` of the photo lies at `at` on the stage. */
export function zoomedAt(stage: PixelSize, photo: PixelSize, zoom: number, anchor: Vec2, at: Vec2): View {
  const limited = clamped(zoom, 1, 6);
  const { x, y, w, h } = photoBox(stage, photo, { zoom: limited, x: 0, y: 0 });
  return { zoom: limited, x: at[0] - x - anchor[0] * w, y: at[1] - y - anchor[1] * h };
}

/** The index of the nearest of the points that lie less than `reach` pixels from a place on the stage, or −1. */
export function nearestPoint(box: PhotoRegion, points: readonly Vec2[], at: Vec2, reach: number): number {
  let found = -1;
  let closest = reach;
  for (const [index, point] of points.entries()) {
    const [x, y] = toStage(box, point);
    const away = Math.hypot(x - at[0], y - at[1]);
    if (away < closest) [found, closest] = [index, away];
  }
  return found;
}
