/*
 * Lays a smooth curve through given points and samples it at equal distances. Equal steps of the
 * parameter are not equal lengths, so smoothCurve first adds up short chords into a table of
 * distances, then looks up the parameter for each wanted distance. Both passes get their places
 * from hermite, which blends one span between two neighbouring points. At least two points and one
 * segment are needed.
 */
import { add, length, scaled, subtract, unit } from "../../core/geometry/vectors.ts";
import type { Vec3 } from "../../core/model/types.ts";

export interface CurvePoint {
  readonly point: Vec3;
  readonly tangent: Vec3;
}

/**
 * The slope at a point is this share of the way between its neighbours; 0.5 would be the usual
 * Catmull-Rom curve.
 */
const TENSION = 0.45;
/** Straight pieces by which a span is measured. */
const PIECES = 200;

/** A smooth curve through all points, sampled at `segments` + 1 places with equal lengths between them. */
export function smoothCurve(points: readonly Vec3[], closed: boolean, segments: number): CurvePoint[] {
  const spans = closed ? points.length : points.length - 1;
  // The very end belongs to the last span: with three open points, parameter 2 is span 1 at t = 1.
  const at = (parameter: number) => hermite(points, closed, Math.min(spans - 1, Math.floor(parameter)), parameter);

  const pieces = spans * PIECES;
  const travelled = [0];
  let before = at(0).point;
  for (let piece = 1; piece <= pieces; piece++) {
    const { point } = at(piece / PIECES);
    travelled.push(travelled[piece - 1]! + length(subtract(point, before)));
    before = point;
  }

  const whole = travelled[pieces]!;
  // Kept from sample to sample, as the wanted distance only grows.
  let piece = 0;
  let direction = unit(subtract(points[1]!, points[0]!));
  return Array.from({ length: segments + 1 }, (_, i) => {
    const wanted = (whole * i) / segments;
    while (piece < pieces - 1 && travelled[piece + 1]! < wanted) piece++;
    const [from, to] = [travelled[piece]!, travelled[piece + 1]!];
    // If piece 3 runs from 1.2 to 1.6, a wanted 1.5 gives (3 + 0.75) / 200. A piece without length
    // would divide by zero.
    const { point, slope } = at((piece + (to > from ? Math.min(1, (wanted - from) / (to - from)) : 0)) / PIECES);
    // Where the curve turns back on itself it has no direction of its own.
    if (length(slope) > 1e-9) direction = unit(slope);
    return { point, tangent: direction };
  });
}

function hermite(points: readonly Vec3[], closed: boolean, span: number, parameter: number) {
  const count = points.length;
  const pointAt = (i: number): Vec3 => {
    if (closed) return points[(i + count) % count]!;
    // Beyond its ends an open curve goes on straight.
    if (i < 0) return subtract(scaled(points[0]!, 2), points[1]!);
    return i < count ? points[i]! : subtract(scaled(points[count - 1]!, 2), points[count - 2]!);
  };
  const [from, to] = [pointAt(span), pointAt(span + 1)];
  // The next span leaves with the slope this one arrives with, so the curve has no kink at a
  // point.
  const leaving = scaled(subtract(to, pointAt(span - 1)), TENSION);
  const arriving = scaled(subtract(pointAt(span + 2), from), TENSION);
  const t = parameter - span;
  const blend = (a: number, b: number, c: number, d: number) =>
    add(add(scaled(from, a), scaled(to, b)), add(scaled(leaving, c), scaled(arriving, d)));
  return {
    point: blend(2 * t ** 3 - 3 * t ** 2 + 1, 3 * t ** 2 - 2 * t ** 3, t ** 3 - 2 * t ** 2 + t, t ** 3 - t ** 2),
    slope: blend(6 * t ** 2 - 6 * t, 6 * t - 6 * t ** 2, 3 * t ** 2 - 4 * t + 1, 3 * t ** 2 - 2 * t),
  };
}
