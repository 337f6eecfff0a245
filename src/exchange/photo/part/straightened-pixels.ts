/** Corrects the perspective of one flat rectangular surface. */
import { cross, dot } from "../../../core/geometry/vectors.ts";
import { perAxis } from "../../../core/model/axes.ts";
import { distance, homography } from "../../../core/model/photo-outline.ts";
import type { Vec2, Vec3 } from "../../../core/model/types.ts";
import type { PixelSize } from "./photo-draft.ts";

export interface Pixels extends PixelSize {
  /** Red, green, blue and opacity of each pixel, row by row. */
  readonly data: Uint8ClampedArray;
}

const LONGEST_SIDE = 1200;
const SHORTEST_SIDE = 32;

/** How large the surface becomes, from its four corners in shares of the photo: as wide as there, and in its true shape. */
export function straightenedSize(corners: readonly Vec2[], photo: PixelSize): PixelSize {
  const [a, b, c, d] = corners.map(([x, y]): Vec2 => [x * photo.width, y * photo.height]) as [Vec2, Vec2, Vec2, Vec2];
  const mean = (one: number, other: number) => Math.max(SHORTEST_SIDE, Math.round((one + other) / 2));
  const width = mean(distance(a, b), distance(c, d));
  const seen = mean(distance(a, d), distance(b, c));
  const shape = trueShape([a, b, c, d], photo);
  const height = shape ? Math.max(SHORTEST_SIDE, Math.round(width * shape)) : seen;
  const scale = Math.min(1, LONGEST_SIDE / width, LONGEST_SIDE / height);
  return { width: Math.max(1, Math.round(width * scale)), height: Math.max(1, Math.round(height * scale)) };
}

/** Of the lens in lengths of the photo's longer side: that of nearly every phone, within a few per cent. */
const FOCAL_LENGTH = 0.75;

/**
 * Height by width of a flat rectangle seen at an angle. Its sides are shortened by the tilt, so their lengths on the photo
 * don't tell; where the opposite sides would meet does, once the lens is known.
 */
function trueShape(corners: readonly [Vec2, Vec2, Vec2, Vec2], { width, height }: PixelSize): number | undefined {
  const focal = FOCAL_LENGTH * Math.max(width, height);
  // Directions in which the camera sees the corners.
  const [a, b, c, d] = corners.map(([x, y]): Vec3 => [(x - width / 2) / focal, (y - height / 2) / focal, 1]) as [
    Vec3,
    Vec3,
    Vec3,
    Vec3,
  ];
  // How far away b and d are, with a at the distance 1.
  const awayB = dot(cross(a, c), d) / dot(cross(b, c), d);
  const awayD = dot(cross(a, c), b) / dot(cross(d, c), b);
  const along = (away: number, corner: Vec3) => Math.hypot(...perAxis((axis) => away * corner[axis] - a[axis]));
  const shape = along(awayD, d) / along(awayB, b);
  return shape > 0.05 && shape < 20 ? shape : undefined;
}

/** Fills `result` with the surface between the corners as it looks from straight above. */
export function straighten(photo: Pixels, corners: readonly Vec2[], result: Pixels): void {
  const onPhoto = homography(corners);
  for (let row = 0, at = 0; row < result.height; row++) {
    for (let column = 0; column < result.width; column++, at += 4) {
      const [x, y] = onPhoto(column / (result.width - 1 || 1), row / (result.height - 1 || 1));
      blend(photo, x * (photo.width - 1), y * (photo.height - 1), result.data, at);
    }
  }
}

/** The colour between four neighbouring pixels. */
function blend({ data, width, height }: Pixels, x: number, y: number, into: Uint8ClampedArray, at: number): void {
  const [px, py] = [Math.min(width - 1, Math.max(0, x)), Math.min(height - 1, Math.max(0, y))];
  const [left, top] = [Math.floor(px), Math.floor(py)];
  const [right, bottom] = [Math.min(width - 1, left + 1), Math.min(height - 1, top + 1)];
  const [u, v] = [px - left, py - top];
  for (let channel = 0; channel < 3; channel++) {
    const value = (column: number, row: number) => data[4 * (row * width + column) + channel]!;
    const upper = value(left, top) * (1 - u) + value(right, top) * u;
    const lower = value(left, bottom) * (1 - u) + value(right, bottom) * u;
    into[at + channel] = upper * (1 - v) + lower * v;
  }
  into[at + 3] = 255;
}
