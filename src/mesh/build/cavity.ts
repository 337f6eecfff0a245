/** The inner surface of a hollow part: everywhere as far below the outer one as the wall is thick. */
import { BufferAttribute, BufferGeometry, DoubleSide, Ray, Vector3 } from "three";
import { MeshBVH } from "three-mesh-bvh";
import { coordinatesOf, extentOf } from "../../core/geometry/surface.ts";
import { add, cross, dot, length, mean, scaled, subtract, sum, unit } from "../../core/geometry/vectors.ts";
import { mapped } from "../../core/model/axes.ts";
import type { Vec3 } from "../../core/model/types.ts";

export type Triangle = readonly [number, number, number];

/** The surface that stays outside, without the lid of an open top. */
interface OuterSurface {
  readonly points: readonly Vec3[];
  readonly triangles: readonly Triangle[];
  /** The unit normals of the triangles; zero where one has no area. */
  readonly normals: readonly Vec3[];
  /** The vertices around the opening. */
  readonly rim: ReadonlySet<number>;
}

/** A plane that the inner surface has to keep its height over, measured from the vertex that it belongs to. */
interface Side {
  readonly normal: Vec3;
  readonly height: number;
  /** Where the face that makes it lies, seen from the vertex; only its own faces have that. */
  readonly toward?: Vec3;
}

/** Sides that lean less than this from one another (cosine) count once. */
const ONE_SIDE = 0.9999;
/** The rim stays level where the wall below it is steeper than this. */
const STEEP = 0.7;
/** The inner surface is flat between its corners, which takes more of the wall around an edge that points inwards. */
const BETWEEN = 0.6;
/** The sides of a notch (cosine between their normals) that meet too far away, and how far its corner goes instead. */
const [SHARP, LONGEST_CORNER] = [-0.5, 2];
/** Vertices that went further than so many walls are looked at again: they may have left the part. */
const FAR = 2;
/** How many other sides of the part may push a vertex away from them. */
const MOST_PUSHES = 6;
/** How thin a wall may come out, as a part of what was asked for: facets and the dents of a rough surface take some. */
const [USUAL, THINNEST, ROUGH] = [0.97, 0.8, 0.4];

/**
 * For every vertex its place on the inner surface; undefined when the part has no room for two walls somewhere: there
 * the sides of the cavity would pass through each other.
 */
export function innerSurface({ points, triangles, normals, rim }: OuterSurface, wall: number): Vec3[] | undefined {
  const sides = points.map((): Side[] => []);
  triangles.forEach((triangle, i) => {
    const middle = mean(triangle.map((vertex) => points[vertex]!));
    for (const vertex of triangle) {
      addSide(sides[vertex]!, { normal: normals[i]!, height: -wall, toward: subtract(middle, points[vertex]!) });
    }
  });
  for (const vertex of rim) {
    const own = sides[vertex]!;
    if (own.every(({ normal }) => Math.abs(normal[1]) < STEEP)) own.push({ normal: [0, 1, 0], height: 0 });
  }
  const search = searchOf(points, triangles, normals);
  const inner = points.map((point, vertex) => innerCorner(point, sides[vertex]!, wall, search));
  const used = new Set(triangles.flat());
  const keepsWalls = (places: readonly Vec3[], thinnest: number) =>
    places.every((place, vertex) => {
      if (!used.has(vertex)) return true;
      const hasLeft = length(subtract(place, points[vertex]!)) >= FAR * wall && !search.isInside(place);
      return !hasLeft && !search.near(place, thinnest * wall);
    }) &&
    triangles.every(([a, b, c]) => {
      const middle = mean([places[a]!, places[b]!, places[c]!]);
      // Close to its corners, the middle is as far away as they are.
      const reach = length(subtract(middle, places[a]!)) + BETWEEN * thinnest * wall;
      return reach < thinnest * wall || !search.near(middle, BETWEEN * thinnest * wall);
    });
  if (keepsWalls(inner, THINNEST)) return inner;
  // Rough surfaces have no sides to keep away from; there a smaller copy does as well.
  const smaller = smallerCopy(points, rim, wall);
  return keepsWalls(smaller, ROUGH) ? smaller : undefined;
}

/** Below its own faces by a wall, and then away from all others that come too near. */
function innerCorner(point: Vec3, faces: readonly Side[], wall: number, search: SurfaceSearch): Vec3 {
  const sides = withBevel(faces, wall);
  let place = add(point, meetingPoint(sides));
  for (let push = 0; faces.length && push < MOST_PUSHES; push++) {
    const near = search.near(place, USUAL * wall);
    if (!near) return place;
    const height = dot(near.normal, subtract(near.point, point)) - wall;
    if (!addSide(sides, { normal: near.normal, height })) break;
    place = add(point, meetingPoint(sides));
  }
  return search.near(place, THINNEST * wall) ? add(point, below(sides, subtract(place, point))) : place;
}

/** Shrunk towards the middle by a wall on every side; an open rim stays where it is high. */
function smallerCopy(points: readonly Vec3[], rim: ReadonlySet<number>, wall: number): Vec3[] {
  const { center, size } = extentOf(points.flat());
  const isOpen = rim.size > 0;
  const share = mapped(size, (length, axis) => (length - (isOpen && axis === 1 ? 1 : 2) * wall) / length);
  const raise = isOpen ? wall / 2 : 0;
  return points.map((point, vertex) => {
    const [x, y, z] = mapped(point, (value, axis) => center[axis] + (value - center[axis]) * share[axis]);
    return [x, rim.has(vertex) ? point[1] : y + raise, z];
  });
}

/**
 * In a sharp notch the two sides of the inner surface would meet far away, or never: there they are cut off by a third
 * one between them.
 */
function withBevel(sides: readonly Side[], wall: number): Side[] {
  const facing = sides.flatMap((one) =>
    sides.filter((other) => dot(one.normal, other.normal) < SHARP && other.toward && dot(one.normal, other.toward) > 0),
  );
  if (!facing.length) return [...sides];
  const between = unit(sum(facing.map(({ normal }) => normal)));
  return [...sides.filter((side) => !facing.includes(side)), { normal: between, height: -LONGEST_CORNER * wall }];
}

function addSide(sides: Side[], side: Side): boolean {
  const isNew = dot(side.normal, side.normal) > 0 && !sides.some(({ normal }) => dot(normal, side.normal) > ONE_SIDE);
  if (isNew) sides.push(side);
  return isNew;
}

/** Small enough not to move a corner, large enough to hold a vertex where nearly parallel sides meet anywhere. */
const HOLD = 0.01;

/**
 * The nearest point to the vertex that has the given height over all sides, or nearly so where they are too many. The
 * hold pulls it towards the vertex; each round takes back what that changes at a true corner.
 */
function meetingPoint(sides: readonly Side[]): Vec3 {
  const row = (axis: 0 | 1 | 2, start: Vec3) =>
    sides.reduce((sum, { normal }) => add(sum, scaled(normal, normal[axis])), start);
  const [a, b, c] = [row(0, [HOLD, 0, 0]), row(1, [0, HOLD, 0]), row(2, [0, 0, HOLD])];
  const columns = [cross(b, c), cross(c, a), cross(a, b)] as const;
  const size = dot(a, columns[0]);
  let at: Vec3 = [0, 0, 0];
  for (let round = 0; round < 4; round++) {
    let missing: Vec3 = [0, 0, 0];
    for (const { normal, height } of sides) missing = add(missing, scaled(normal, height - dot(normal, at)));
    for (const [axis, column] of columns.entries()) at = add(at, scaled(column, missing[axis]! / size));
  }
  return at;
}

/** At a tip with many sides that don't meet in one point, the place moves on until it lies below them all. */
function below(sides: readonly Side[], start: Vec3): Vec3 {
  let at = start;
  for (let round = 0; round < 200; round++) {
    let most = { excess: 0.001, normal: at };
    for (const { normal, height } of sides) {
      const excess = dot(normal, at) - height;
      if (excess > most.excess) most = { excess, normal };
    }
    if (most.excess === 0.001) break;
    at = subtract(at, scaled(most.normal, most.excess));
  }
  return at;
}

interface Near {
  readonly point: Vec3;
  readonly normal: Vec3;
}

interface SurfaceSearch {
  /** Where the surface comes nearer to a place than allowed. */
  near(place: Vec3, least: number): Near | undefined;
  isInside(place: Vec3): boolean;
}

function searchOf(points: readonly Vec3[], triangles: readonly Triangle[], normals: readonly Vec3[]): SurfaceSearch {
  const corners = coordinatesOf(points, triangles.flat());
  const surface = new BufferGeometry().setAttribute("position", new BufferAttribute(corners, 3));
  const search = new MeshBVH(surface, { indirect: true });
  const at = new Vector3();
  const found = { point: new Vector3(), distance: 0, faceIndex: 0 };
  const near = (place: Vec3, least: number): Near | undefined => {
    const nearest = search.closestPointToPoint(at.set(...place), found, 0, least);
    if (!nearest || nearest.distance >= least) return undefined;
    return { point: nearest.point.toArray(), normal: normals[nearest.faceIndex]! };
  };
  // Down, where no part is open, and a little aslant, so as not to run along a wall.
  const down = new Ray(at, new Vector3(0.031, -1, 0.017).normalize());
  const isInside = (place: Vec3): boolean => {
    at.set(...place);
    const hit = search.raycastFirst(down, DoubleSide);
    return !!hit && dot(normals[hit.faceIndex!]!, down.direction.toArray()) > 0;
  };
  return { near, isInside };
}
