import { Refusal } from "../model/refusal.ts";
import { type Edge, type EdgeKey, edgeKey, edgeMap, endsOfKey, type Face, type PolyMesh } from "./poly-mesh.ts";
import { between } from "./vectors.ts";

/** A quad that the cut crosses, turned so that the cut enters over its first side and leaves over its third. */
interface RingQuad {
  readonly face: number;
  readonly corners: readonly [number, number, number, number];
}

/** Cuts the ring of quads that an edge belongs to in two. Gives the new edges along the cut back. */
export function loopCut(mesh: PolyMesh, edge: EdgeKey, t = 0.5): EdgeKey[] {
  const edges = edgeMap(mesh);
  const ring = quadRing(mesh, edges, edge);
  if (!ring.length) throw new Refusal("Smyčkový řez potřebuje čtyřúhelníky vedle vybrané hrany.");

  const splits = new Map<EdgeKey, number>();
  const split = (from: number, to: number): number => {
    const key = edgeKey(from, to);
    const [a, b] = endsOfKey(key);
    const vertex = splits.get(key) ?? mesh.verts.push(between(mesh.verts[a]!, mesh.verts[b]!, t)) - 1;
    splits.set(key, vertex);
    return vertex;
  };
  const cut: EdgeKey[] = [];
  const farHalves: Face[] = [];
  for (const { face, corners } of ring) {
    const [a, b, c, d] = corners;
    const entry = split(a, b);
    const exit = split(c, d);
    mesh.faces[face] = [a, entry, exit, d];
    farHalves.push([entry, b, c, exit]);
    cut.push(edgeKey(entry, exit));
  }
  // Faces beside the ring take the new vertices into their outline. So do the halves themselves: a ring that crosses
  // itself splits the other two sides of the quad where it does.
  mesh.faces = [...mesh.faces, ...farHalves].map((face) => withSplits(face, splits));
  return cut;
}

function withSplits(face: Face, splits: ReadonlyMap<EdgeKey, number>): Face {
  return face.flatMap((corner, i) => {
    const split = splits.get(edgeKey(corner, face[(i + 1) % face.length]!));
    return split === undefined ? corner : [corner, split];
  });
}

/** Walks from the edge through quads to both sides, until a border, another kind of face or its own trace stops it. */
function quadRing(mesh: PolyMesh, edges: ReadonlyMap<EdgeKey, Edge>, start: EdgeKey): RingQuad[] {
  const beside = edges.get(start)?.faces;
  if (!beside) throw new Refusal("Hrana neexistuje.");
  const ring = new Map<number, RingQuad>();
  for (const side of beside.slice(0, 2)) {
    let entry = start;
    let face: number | undefined = side;
    while (face !== undefined && !ring.has(face) && mesh.faces[face]!.length === 4) {
      const current: number = face;
      const corners = enteredOver(mesh.faces[current]!, entry);
      ring.set(current, { face: current, corners });
      entry = edgeKey(corners[2], corners[3]);
      face = edges.get(entry)!.faces.find((other) => other !== current);
    }
  }
  return [...ring.values()];
}

function enteredOver(quad: Face, entry: EdgeKey): RingQuad["corners"] {
  const first = quad.findIndex((corner, i) => edgeKey(corner, quad[(i + 1) % 4]!) === entry);
  return [quad[first]!, quad[(first + 1) % 4]!, quad[(first + 2) % 4]!, quad[(first + 3) % 4]!];
}
