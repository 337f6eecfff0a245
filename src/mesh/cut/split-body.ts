/** Cutting a solid into two printable parts, with pins that join them again. */
import type { Manifold, ManifoldToplevel, Mat4 } from "manifold-3d";
import { meshBody } from "../../core/geometry/mesh-body.ts";
import { type SolidShop, solidOfCopies, trianglesOf, withSolids } from "../../core/geometry/solids.ts";
import { add, cross, scaled, unit } from "../../core/geometry/vectors.ts";
import { MAX_MESH_TRIANGLES } from "../../core/model/limits.ts";
import type { Look } from "../../core/model/look.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, MeshBody, Vec3 } from "../../core/model/types.ts";
import { pinPoints } from "./pin-points.ts";

/** Millimetres as the world has them, measured from the part's position. */
export interface PlaneCutRequest {
  /** Nine numbers a triangle; where the part stands there several times in a row, one copy after the other. */
  readonly positions: Float32Array<ArrayBuffer>;
  readonly copies: number;
  readonly base: Look & Pick<Body, "pos">;
  /** Points to part A. */
  readonly normal: Vec3;
  readonly offset: number;
  readonly keep: "both" | "0" | "1";
  /** Turns the parts onto their cut faces. */
  readonly layFlat: boolean;
  readonly pins: Pins | null;
}

interface Pins {
  readonly count: number;
  readonly diameter: number;
  readonly length: number;
  readonly clearance: number;
  /** What a pin is called behind the part's name. */
  readonly called?: string;
}

const LEAST_VOLUME = 1e-6;
const SEGMENTS = 32;
/** Material between the end of a hole and the outside. */
const COVER = 1;
const SHORTEST_PIN = 4;
const [BESIDE_HALVES, BETWEEN] = [4, 3];

export function splitBody(lib: ManifoldToplevel, request: PlaneCutRequest): MeshBody[] {
  return withSolids(lib, (shop) => {
    const { normal, offset, keep, layFlat, pins } = request;
    const whole = solidOfCopies(shop, request, "Řez vyžaduje uzavřenou síť.");
    const pinned = pins?.count ? withPins(shop, whole, request, pins) : { solid: whole, parts: [] };

    const halves = pinned.solid.splitByPlane(normal, offset).map(shop.keep);
    if (halves.some((half) => half.isEmpty() || half.volume() < LEAST_VOLUME)) {
      throw new Refusal("Rovina musí protínat materiál a vytvořit dvě části.");
    }
    let parts: MeshBody[] = [];
    for (const [side, half] of halves.entries()) {
      if (keep !== "both" && keep !== String(side)) continue;
      parts.push(halfPart(shop, half, request, { side, isFirst: !parts.length }));
    }
    const [first, second] = parts;
    if (layFlat && first && second) {
      const x = first.pos[0] + (first.size[0] + second.size[0]) / 2 + BETWEEN;
      parts = [first, { ...second, pos: [x, second.pos[1], second.pos[2]] }];
    }
    return [...parts, ...inRow(pinned.parts, parts)];
  });
}

function halfPart(
  { keep }: SolidShop,
  half: Manifold,
  { base, normal, layFlat }: PlaneCutRequest,
  { side, isFirst }: { side: number; isFirst: boolean },
): MeshBody {
  if (half.numTri() > MAX_MESH_TRIANGLES) throw new Refusal("Výsledek překračuje limit trojúhelníků pro jeden díl.");
  const up = side ? scaled(normal, -1) : normal;
  const id = isFirst ? base.id : crypto.randomUUID();
  const name = `${base.name.slice(0, 95)} · ${side ? "B" : "A"}`;
  const part = newPart(layFlat ? keep(half.transform(turnUp(up))) : half, { ...base, id, name });
  return layFlat ? { ...part, pos: [part.pos[0], part.size[1] / 2, part.pos[2]] } : part;
}

const newPart = (solid: Manifold, base: PlaneCutRequest["base"]): MeshBody =>
  meshBody(trianglesOf(solid), { ...base, rot: [0, 0, 0] });

/** Drills the holes across the cut, and makes the pins for them. */
function withPins(
  shop: SolidShop,
  whole: Manifold,
  { base, normal, offset }: PlaneCutRequest,
  { count, diameter, length: wanted, clearance, called = "kolík" }: Pins,
) {
  const { lib, keep } = shop;
  const radius = diameter / 2 + clearance;
  const margin = Math.max(1.2, 0.4 * diameter);
  const plane = planeAxes(normal);
  const lying = keep(whole.transform(intoPlane(plane)));
  /** Places where all these heights above the plane have material around a pin. */
  const placesWithin = (heights: readonly number[]) => {
    const sections = heights.map((height) => keep(lying.slice(offset + height)));
    const room = keep(keep(lib.CrossSection.intersection(sections)).offset(-(radius + margin), "Round"));
    return pinPoints(room.toPolygons(), count, 2.5 * diameter);
  };
  const hiddenPlaces = (length: number) => {
    const depth = (length + 1) / 2 + COVER;
    return placesWithin([0, -depth, depth, -depth / 2, depth / 2]);
  };
  // In a thin part shorter pins hold as well; longer ones would stick out.
  let length = wanted;
  let places = hiddenPlaces(length);
  while (!places.length && length > SHORTEST_PIN) {
    length = Math.max(SHORTEST_PIN, length - 0.5);
    places = hiddenPlaces(length);
  }
  if (!places.length) {
    throw new Refusal(
      placesWithin([0]).length
        ? "Díl je na kolíky příliš tenký. Řízni ho jinudy nebo kolíky vypni."
        : "Průřez je na kolíky příliš malý. Zmenši průměr kolíku nebo kolíky vypni.",
    );
  }

  const drill = keep(lib.Manifold.cylinder(length + 1, radius, radius, SEGMENTS, true));
  const holes = places.map(([x, y]) => {
    const center = add(add(scaled(plane[0], x), scaled(plane[1], y)), scaled(normal, offset));
    return keep(drill.transform(outOfPlane(plane, center)));
  });
  const pin = keep(lib.Manifold.cylinder(length, diameter / 2, diameter / 2, SEGMENTS, true));
  const standing = keep(pin.rotate([-90, 0, 0]));
  return {
    solid: keep(lib.Manifold.difference([whole, ...holes])),
    parts: places.map((_, i) => {
      const name = `${base.name.slice(0, 80)} · ${called} ${i + 1}`;
      return newPart(standing, { ...base, id: crypto.randomUUID(), name });
    }),
  };
}

/** The pins stand to the right of the halves, one after the other. */
function inRow(pins: readonly MeshBody[], halves: readonly MeshBody[]): MeshBody[] {
  let x = Math.max(...halves.map(({ pos, size }) => pos[0] + size[0] / 2)) + BESIDE_HALVES;
  const floor = Math.min(...halves.map(({ pos, size }) => pos[1] - size[1] / 2));
  return pins.map((pin) => {
    const pos: Vec3 = [x + pin.size[0] / 2, floor + pin.size[1] / 2, halves[0]!.pos[2]];
    x += pin.size[0] + BETWEEN;
    return { ...pin, pos };
  });
}

type Axes = readonly [u: Vec3, v: Vec3, normal: Vec3];

function planeAxes(normal: Vec3): Axes {
  const u = unit(cross(Math.abs(normal[1]) < 0.9 ? [0, 1, 0] : [1, 0, 0], normal));
  return [u, cross(normal, u), normal];
}

/** The library keeps its matrices column after column. */
const matrix = (x: Vec3, y: Vec3, z: Vec3, move: Vec3 = [0, 0, 0]): Mat4 => [...x, 0, ...y, 0, ...z, 0, ...move, 1];
const outOfPlane = ([u, v, n]: Axes, center: Vec3) => matrix(u, v, n, center);
const intoPlane = ([u, v, n]: Axes) => matrix([u[0], v[0], n[0]], [u[1], v[1], n[1]], [u[2], v[2], n[2]]);

/** The shortest turn after which a direction points up. */
function turnUp([x, y, z]: Vec3): Mat4 {
  if (y < -0.999999) return matrix([1, 0, 0], [0, -1, 0], [0, 0, -1]);
  const k = 1 / (1 + y);
  return matrix([1 - x * x * k, x, -x * z * k], [-x, y, -z], [-x * z * k, z, 1 - z * z * k]);
}
