/**
 * The last check of every shape tool: a mesh that enters the model is a solid that can be printed. It stands where the
 * model changes, so that no tool can report success over a broken part.
 */
import { MathUtils } from "three";
import { geometry } from "../../core/geometry/display-geometry.ts";
import { enclosureOf } from "../../core/geometry/enclosure.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { decodePositions, validMesh } from "../../core/model/mesh-data.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Bodies, Body, MeshBody } from "../../core/model/types.ts";

/** Refuses a list with a part that an edit has broken: a bent one, or a new mesh. What was broken before may stay so. */
export function refuseBroken(next: Bodies, before: Bodies): void {
  refuseKnot(next, before);
  for (const part of newMeshes(next, before)) {
    const { isClosed, volume } = enclosureOf(cornersOfMesh(part));
    if (isClosed && volume > 0) continue;
    const source = before.find(({ id }) => id === part.id);
    if (source && !isSolid(source)) continue;
    throw new Refusal(
      isClosed
        ? "Výsledek by byl obrácený naruby a nešel by vytisknout. Díl zůstal, jak byl."
        : "Výsledek by nebyl uzavřené těleso a nešel by vytisknout. Díl zůstal, jak byl.",
    );
  }
}

/** A bent part may also have become taller or thinner. */
function refuseKnot(next: Bodies, before: Bodies): void {
  for (const part of next.filter(isBentThroughItself)) {
    const source = before.find(({ id }) => id === part.id);
    if (source && isBentThroughItself(source)) continue;
    throw new Refusal("Tak silně ohnutý díl by procházel sám sebou. Zmenši úhel nebo výšku dílu.");
  }
}

/** The inner side of the arc has room for half the height only as long as that is less than the radius. */
const isBentThroughItself = ({ size: [width, height], mods }: Body): boolean =>
  (height / 2) * MathUtils.degToRad(Math.abs(mods?.bend ?? 0)) > width;

/** An invalid one is refused by the model itself. */
function newMeshes(next: Bodies, before: Bodies): MeshBody[] {
  const known = new Set(before.map((body) => body.type === "mesh" && body.mesh));
  return next.filter((body) => body.type === "mesh").filter(({ mesh }) => !known.has(mesh) && validMesh(mesh));
}

const cornersOfMesh = ({ mesh, size }: MeshBody) => decodePositions(mesh).map((value, i) => value * size[i % 3]!);

function isSolid(body: Body): boolean {
  if (body.type === "cad") return true;
  const { isClosed, volume } = enclosureOf(cornersOf(geometry(body), body.size));
  return isClosed && volume > 0;
}
