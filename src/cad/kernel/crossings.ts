/** What a step does to the faces of its part, and how far those that its tool goes through have moved there. */
import type { TopoDS_Face, TopoDS_Shape } from "replicad-opencascadejs";
import { add, dot, scaled, subtract } from "../../core/geometry/vectors.ts";
import { AXES, type Axis, perAxis, withAxis } from "../../core/model/axes.ts";
import type { Vec2, Vec3 } from "../../core/model/types.ts";
import type { FaceNames } from "./face-names.ts";
import { extentOf, type Frame, outOf, within } from "./frames.ts";
import type { KernelScope } from "./kernel.ts";
import { gapTo, metOnWay } from "./measures.ts";
import { type Crossing, type Ground, NEAR } from "./placement-rule.ts";
import { ShapeMap } from "./shape-map.ts";
import type { ToolPlace } from "./step-tool.ts";
import { type Beneath, heirs, type Named } from "./succession.ts";
import { compound, faceArea, faceCentre, faceMiddle, faceNormal, facesOf, surfaceType } from "./topology.ts";

export interface Place extends Named {
  readonly face: TopoDS_Face;
  readonly area: number;
}

/** The faces of the solids of a history. Most of them pass from step to step, and are measured once. */
export class FacePlaces {
  readonly #scope: KernelScope;
  readonly #names: FaceNames;
  readonly #places: ShapeMap<Place>;
  readonly #solids = new Map<TopoDS_Shape, readonly Place[]>();

  constructor(scope: KernelScope, names: FaceNames) {
    this.#scope = scope;
    this.#names = names;
    this.#places = new ShapeMap(scope);
  }

  of(solid: TopoDS_Shape): readonly Place[] {
    const places = this.#solids.get(solid) ?? facesOf(this.#scope, solid).map((face) => this.#measured(face));
    this.#solids.set(solid, places);
    return places;
  }

  #measured(face: TopoDS_Face): Place {
    const known = this.#places.get(face);
    if (known) return known;
    const [at, area] = [faceCentre(this.#scope, face), faceArea(this.#scope, face)];
    const place = { face, name: this.#names.of(face), at, area };
    this.#places.add(face, place);
    return place;
  }
}

/** What a step has taken of a face, or built over. */
export interface Opened extends Place {
  /** The middle of what it took. */
  readonly middle: Vec3;
}

export interface Effect {
  readonly opened: readonly Opened[];
  /** The faces that the tool has left in the part. */
  readonly marks: readonly Place[];
}

export function effectOf(before: readonly Place[], after: readonly Place[]): Effect {
  const left = new Set(after);
  const [were, are] = [byName(before), byName(after)];
  const opened = before.flatMap((place) => {
    if (left.has(place)) return [];
    const [was, is] = [momentOf(were.get(place.name)), momentOf(are.get(place.name))];
    const area = was.area - is.area;
    if (area <= 1e-9 * was.area) return [];
    return { ...place, area, middle: scaled(subtract(was.moment, is.moment), 1 / area) };
  });
  return { opened, marks: after.filter(({ name }) => !were.has(name)) };
}

function byName(places: readonly Place[]): Map<string, Place[]> {
  const groups = new Map<string, Place[]>();
  for (const place of places) groups.set(place.name, [...(groups.get(place.name) ?? []), place]);
  return groups;
}

const momentOf = (places: readonly Place[] = []) => ({
  area: places.reduce((sum, { area }) => sum + area, 0),
  moment: places.reduce((sum: Vec3, { area, at }) => add(sum, scaled(at, area)), [0, 0, 0]),
});

/** A face that a tool goes through, as it was and as it is. */
export interface Gate {
  readonly opened: Opened;
  readonly ground: Ground;
  readonly crossings: readonly Crossing[];
}

/** What has vanished with the change, and has left nothing in its place, tells nothing. */
export function gatesOf(
  scope: KernelScope,
  opened: readonly Opened[],
  { before, now, beneath }: Record<"before" | "now", readonly Place[]> & { readonly beneath: Beneath },
  tool: ToolPlace,
): Gate[] {
  const extent = (places: readonly Place[]) => extentOf(scope, together(scope, places), tool.frame);
  return opened.flatMap((face) => {
    const [were, are] = heirs(before.find((place) => place.face === face.face)!, before, now, beneath);
    if (!are.length) return [];
    const ground = { was: extent(were), is: extent(are) };
    const isFlat = surfaceType(scope, face.face) === "PLANE";
    const crossings = (isFlat ? flatCrossing : curvedCrossings)(scope, { face, are, ground }, tool);
    return { opened: face, ground, crossings };
  });
}

const together = (scope: KernelScope, places: readonly Place[]) =>
  compound(
    scope,
    places.map(({ face }) => face),
  );

interface Met {
  readonly face: Opened;
  readonly are: readonly Place[];
  readonly ground: Ground;
}

function flatCrossing(scope: KernelScope, { face, are, ground }: Met, { frame, drill }: ToolPlace): Crossing[] {
  const [next] = are;
  const along = within(frame, faceNormal(scope, face.face));
  const axis = drilledAxis(along, drill, frame) ?? mainAxis(along);
  const normal = faceNormal(scope, next!.face);
  const isLevel = Math.abs(along[axis]) > 0.99999;
  const by =
    (isLevel ? undefined : moveOf(ground, axis)) ??
    dot(subtract(next!.at, face.middle), normal) / dot(normal, frame[axis]);
  return [{ axis, at: within(frame, face.middle)[axis], by, air: along[axis] > 0 ? 1 : -1 }];
}

/** However steep a face is, a hole comes out of it and not beside it. */
function drilledAxis(normal: Vec3, drill: Vec3 | undefined, frame: Frame): Axis | undefined {
  const drilled = drill && within(frame, drill);
  return AXES.find((axis) => drilled && Math.abs(drilled[axis]) > 0.999 && Math.abs(normal[axis]) > 0.1);
}

/** The direction that a face looks along most. */
const mainAxis = (normal: Vec3): Axis =>
  AXES.reduce((best, axis) => (Math.abs(normal[axis]) > Math.abs(normal[best]) ? axis : best));

/** How far something has moved along a direction; undefined when it has become longer or shorter. */
function moveOf({ was, is }: Ground, axis: Axis): number | undefined {
  const [low, high] = [is.min[axis] - was.min[axis], is.max[axis] - was.max[axis]];
  return Math.abs(high - low) < 1e-6 ? low : undefined;
}

/** Where to look which way a curved face turns. */
export const SAMPLES = [0.1, 0.3, 0.5, 0.7, 0.9].flatMap((u) => [0.1, 0.5, 0.9].map((v): Vec2 => [u, v]));

/** A curved face is met at the ends of its extent. */
function curvedCrossings(
  scope: KernelScope,
  { face, are, ground }: Met,
  { frame, reach, drill }: ToolPlace,
): Crossing[] {
  const { was, is } = ground;
  const samples = SAMPLES.map((where) => faceMiddle(scope, face.face, where));
  const taken = within(frame, face.middle);
  const isBeside = drill && samples.every(({ normal }) => Math.abs(dot(normal, drill)) < 1e-6);
  // A surface that was only cut off elsewhere has another extent, but lies where it was.
  const isStill =
    AXES.some((axis) => moveOf(ground, axis) === undefined) &&
    samples.some(({ at }) => gapTo(scope, at, together(scope, are)) < NEAR);
  const middle = perAxis((axis) => (reach.min[axis] + reach.max[axis]) / 2);
  /** How far the face has moved on the middle line of the tool: beside its own middle a wider rod moves farther out. */
  const bulge = (axis: Axis, end: 1 | -1): number | undefined => {
    const [before, after] = [[face] as const, are].map((places, index) => {
      const { min, max } = index ? is : was;
      const along = [(min[axis] + max[axis]) / 2, end > 0 ? max[axis] + 1 : min[axis] - 1];
      const [from, to] = along.map((value) => outOf(frame, withAxis(middle, axis, value)));
      return metOnWay(scope, from!, to!, together(scope, places));
    });
    return before && after && dot(subtract(after, before), frame[axis]);
  };
  const crossing = (axis: Axis, end: 1 | -1): Crossing[] => {
    const side = end > 0 ? "max" : "min";
    const height = (at: Vec3) => end * dot(at, frame[axis]);
    const farthest = samples.reduce((best, each) => (height(each.at) > height(best.at) ? each : best));
    const air = dot(farthest.normal, frame[axis]);
    if (Math.abs(air) < 0.5) return [];
    // The wall of another hole is no face that this one comes out of when it only lies beside a drilled one, or within a pocket.
    const isAround = reach.min[axis] < was.min[axis] - NEAR && reach.max[axis] > was.max[axis] + NEAR;
    if (air * end < 0 && (isBeside || isAround)) return [];
    const quarter = (was.max[axis] - was.min[axis]) / 4;
    const isReached = end * (reach[side][axis] - was[side][axis]) > -NEAR;
    if (!isReached && end * (taken[axis] - was[side][axis]) < -quarter) return [];
    const extended = () => (isStill ? 0 : is[side][axis] - was[side][axis]);
    const by = moveOf(ground, axis) ?? bulge(axis, end) ?? extended();
    return [{ axis, at: was[side][axis], by, air: air > 0 ? 1 : -1 }];
  };
  return AXES.flatMap((axis) => [...crossing(axis, -1), ...crossing(axis, 1)]);
}
