/** Tilts the flat sides of a solid that stand on one of its faces. */
import type { TopoDS_Face, TopoDS_Shape } from "replicad-opencascadejs";
import { dot, subtract } from "../../core/geometry/vectors.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2, Vec3 } from "../../core/model/types.ts";
import { ifPossible, type KernelScope } from "./kernel.ts";
import { isOfLetters, type Lettering } from "./lettering.ts";
import { isSound, volumeOf } from "./measures.ts";
import { drafted } from "./operations.ts";
import { ShapeMap } from "./shape-map.ts";
import { edgesOf, faceCentre, faceNormal, facesOf, surfaceType, wiresOf } from "./topology.ts";

export function tilted(
  scope: KernelScope,
  shape: TopoDS_Shape,
  from: TopoDS_Face,
  degrees: number,
  letters: readonly Lettering[],
): TopoDS_Shape {
  const neutral = { origin: faceCentre(scope, from), pull: faceNormal(scope, from) };
  const isLetter = (face: TopoDS_Face) =>
    letters.some((each) => isOfLetters(each, faceCentre(scope, face), faceNormal(scope, face)));
  const sides = sidesOn(scope, shape, neutral.pull).filter((side) => !isLetter(side));
  if (!sides.length) throw new Refusal("Kolem vybrané plochy není žádný rovný bok k naklonění. Vyber jinou plochu.");

  const tiltedBy = (angle: number) => {
    const solid = ifPossible(() => drafted(scope, shape, sides, angle, neutral));
    return solid && volumeOf(scope, solid) > 0 && isSound(scope, solid) ? solid : undefined;
  };
  const solid = tiltedBy(degrees);
  if (solid) return solid;
  throw new Refusal(
    tiltedBy(Math.sign(degrees) * SLIGHT)
      ? "Úkos se nepovedl. Zkus menší úhel."
      : "Boky tu přecházejí do zaoblení, a tak je naklonit nejde. Nejdřív je nakloň a teprve pak zaobli.",
  );
}

/** When even so few degrees are too many, it isn't the angle. */
const SLIGHT = 0.1;

/**
 * The flat walls across the pull, and the round ones that they run into smoothly. A hole that is round somewhere stays
 * upright, for whatever goes into it.
 */
function sidesOn(scope: KernelScope, shape: TopoDS_Shape, pull: Vec3): TopoDS_Face[] {
  const faces = facesOf(scope, shape);
  const isFlat = (face: TopoDS_Face) => surfaceType(scope, face) === "PLANE";
  const isLevel = (face: TopoDS_Face) => isFlat(face) && Math.abs(dot(faceNormal(scope, face), pull)) > 1 - 1e-9;
  const walls = faces.filter((face) => Math.abs(dot(faceNormal(scope, face), pull)) < 1e-6);
  const holes = faces.filter(isLevel).flatMap((level) => holesIn(scope, level, walls));
  const upright = holes.filter((hole) => !hole.every(isFlat)).flat();
  const outside = walls.filter((wall) => !upright.includes(wall));
  const flat = outside.filter(isFlat);
  return outside.filter((wall) => flat.includes(wall) || flat.some((side) => goesOn(scope, side, wall)));
}

/** The walls of each hole that opens on a flat face; what stands on the face has a rim there too. */
function holesIn(scope: KernelScope, face: TopoDS_Face, walls: readonly TopoDS_Face[]): TopoDS_Face[][] {
  const [centre, normal] = [faceCentre(scope, face), faceNormal(scope, face)];
  const outline = scope.keep(scope.oc.BRepTools.OuterWire(face));
  const below = walls.filter((wall) => dot(subtract(faceCentre(scope, wall), centre), normal) < 0);
  const rims = wiresOf(scope, face).filter((rim) => !rim.IsSame(outline));
  return rims.map((rim) => below.filter((wall) => haveCommonEdge(scope, rim, wall)));
}

function haveCommonEdge(scope: KernelScope, one: TopoDS_Shape, other: TopoDS_Shape): boolean {
  const edges = new ShapeMap<true>(scope);
  for (const edge of edgesOf(scope, one)) edges.add(edge, true);
  return edgesOf(scope, other).some((edge) => edges.get(edge));
}

/** Whether a round wall continues a flat one without an edge to be seen. */
function goesOn(scope: KernelScope, flat: TopoDS_Face, round: TopoDS_Face): boolean {
  const normal = faceNormal(scope, flat);
  const ends: Vec2[] = [
    [0, 0.5],
    [1, 0.5],
  ];
  return (
    ends.some((end) => dot(faceNormal(scope, round, end), normal) > 1 - 1e-6) && haveCommonEdge(scope, flat, round)
  );
}
