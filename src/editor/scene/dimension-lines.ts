import { Box3, type BufferGeometry, type Camera, Vector3 } from "three";
import { AXES, type Axis } from "../../core/model/axes.ts";
import type { Vec3 } from "../../core/model/types.ts";
import type { Size } from "./cameras.ts";
import type { BodyMesh } from "./displayed-part.ts";

type Point = readonly [x: number, y: number];

interface DimensionLine {
  /** The line with a tick across each end, as an SVG path in pixels of the view. */
  readonly path: string;
  readonly middle: Point;
}

/** Where each axis's line begins on the part's box, 0 at its low and 1 at its high end; the front is +Z. */
const CORNERS: readonly Vec3[] = [
  [0, 0, 1],
  [0, 0, 1],
  [1, 0, 0],
];
/** How far beside the box it runs, in shares of the box's size. */
const MARGINS: readonly Vec3[] = [
  [0, -0.12, 0.12],
  [-0.14, 0, 0.1],
  [0.12, -0.12, 0],
];
const SHORTEST = 20;
const TICK = 5;

/** The line along one side of a part; none when it is too short to say anything, or out of sight. */
export function dimensionLine(axis: Axis, mesh: BodyMesh, camera: Camera, view: Size): DimensionLine | undefined {
  const [from, to] = endsBeside(axis, mesh).map((end) => projected(end, camera, view));
  if (!from || !to) return undefined;
  const [across, along] = [to[0] - from[0], to[1] - from[1]];
  const length = Math.hypot(across, along);
  const middle: Point = [from[0] + across / 2, from[1] + along / 2];
  const isSeen = middle[0] >= 0 && middle[0] <= view.width && middle[1] >= 0 && middle[1] <= view.height;
  if (length < SHORTEST || !isSeen) return undefined;
  const [x, y] = [(-along / length) * TICK, (across / length) * TICK];
  const tick = ([endX, endY]: Point) => `M${endX - x} ${endY - y}L${endX + x} ${endY + y}`;
  return { path: `M${from}L${to}${tick(from)}${tick(to)}`, middle };
}

function endsBeside(axis: Axis, { geometry, matrixWorld, userData }: BodyMesh): [Vector3, Vector3] {
  const { min, max } = userData.result ? boxOf(geometry) : UNIT;
  const low = min.toArray();
  const high = max.toArray();
  const start = AXES.map((i) => {
    const corner = CORNERS[axis]?.[i] ? high[i]! : low[i]!;
    return corner + (high[i]! - low[i]!) * (MARGINS[axis]?.[i] ?? 0);
  });
  const inWorld = (point: number[]) => new Vector3().fromArray(point).applyMatrix4(matrixWorld);
  return [inWorld(start), inWorld(start.with(axis, high[axis]!))];
}

/** What `size` scales. Copies, twists and the like reach beyond it, and the lines would measure more than they say. */
const UNIT = new Box3(new Vector3().setScalar(-0.5), new Vector3().setScalar(0.5));

function boxOf(geometry: BufferGeometry): Box3 {
  if (!geometry.boundingBox) geometry.computeBoundingBox();
  return geometry.boundingBox ?? UNIT;
}

/** Where a point of the world stands in the view; nowhere when it lies behind the camera. */
function projected(point: Vector3, camera: Camera, { width, height }: Size): Point | undefined {
  const { x, y, z } = point.project(camera);
  return Math.abs(z) > 1 ? undefined : [((x + 1) * width) / 2, ((1 - y) * height) / 2];
}
