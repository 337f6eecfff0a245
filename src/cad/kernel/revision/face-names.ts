/**
 * Names that faces keep while the sizes of their part change. The kernel tells of every operation which face became which;
 * a face is called after the step that made it, and an edge after the faces that meet there. By the names it is known what a
 * step has done to its part.
 */
import type {
  BRepBuilderAPI_MakeShape,
  NCollection_List_TopoDS_Shape,
  TopoDS_Edge,
  TopoDS_Face,
  TopoDS_Shape,
} from "replicad-opencascadejs";
import { add, scaled, subtract } from "../../../core/geometry/vectors.ts";
import type { Vec3 } from "../../../core/model/types.ts";
import type { FaceWatcher, KernelScope } from "../kernel.ts";
import { ShapeMap } from "../shape-map.ts";
import { edgesOf, faceArea, faceCentre, facesOf } from "../topology.ts";
import type { Named } from "./succession.ts";

interface NamedEdge {
  readonly edge: TopoDS_Edge;
  readonly name: string;
}

export class FaceNames implements FaceWatcher {
  readonly #scope: KernelScope;
  readonly #names: ShapeMap<string>;
  /** Names are made of names: written out, those of many roundings in a row would be endless. */
  readonly #short = new Map<string, string>();
  readonly #makers = new Map<string, string>();
  #step = "";
  #count = 0;

  constructor(scope: KernelScope) {
    this.#scope = scope;
    this.#names = new ShapeMap(scope);
  }

  /** What turns up without a name from now on was made by this step. */
  begin(step: string): void {
    this.#step = step;
    this.#count = 0;
  }

  /** To be called when the step is done. New faces that `areAlike` share one name. */
  settle(shape: TopoDS_Shape, areAlike: (face: TopoDS_Face) => boolean = () => false): void {
    const faces = facesOf(this.#scope, shape);
    for (const face of faces.filter(areAlike)) this.of(face, "alike");
    for (const face of faces) this.of(face);
  }

  of(face: TopoDS_Shape, as?: string): string {
    const known = this.#names.get(face);
    if (known !== undefined) return known;
    const name = this.#called(`${this.#step}#${as ?? this.#count++}`);
    this.#names.add(face, name);
    this.#makers.set(name, this.#step);
    return name;
  }

  /** The step whose tool or base shape a face comes from; unknown of what a step has made out of other faces. */
  makerOf(name: string): string | undefined {
    return this.#makers.get(name);
  }

  edgesOf(shape: TopoDS_Shape): NamedEdge[] {
    const beside = new ShapeMap<string[]>(this.#scope);
    for (const face of facesOf(this.#scope, shape)) {
      const name = this.of(face);
      for (const edge of edgesOf(this.#scope, face)) if (!beside.add(edge, [name])) beside.get(edge)?.push(name);
    }
    return edgesOf(this.#scope, shape).map((edge) => ({ edge, name: `${beside.get(edge)?.sort().join("|")}` }));
  }

  follow(operation: BRepBuilderAPI_MakeShape, inputs: readonly TopoDS_Shape[], generates = false): void {
    for (const input of inputs) {
      for (const face of facesOf(this.#scope, input)) {
        const name = this.of(face);
        this.#name(operation.Modified(face), name);
        if (generates) this.#name(operation.Generated(face), this.#called(`${this.#step}(${name})`));
      }
      if (!generates) continue;
      for (const { edge, name } of this.edgesOf(input)) {
        this.#name(operation.Generated(edge), this.#called(`${this.#step}(${name})`));
      }
    }
  }

  derive(made: TopoDS_Shape, from: TopoDS_Shape): void {
    this.#names.add(made, this.#called(`${this.#step}(${this.of(from)})`));
  }

  carry(from: TopoDS_Shape, to: TopoDS_Shape): void {
    const faces: TopoDS_Face[] = facesOf(this.#scope, to);
    for (const [index, face] of facesOf(this.#scope, from).entries()) {
      if (faces[index]) this.#names.add(faces[index], this.of(face));
    }
  }

  #called(text: string): string {
    const name = this.#short.get(text) ?? `f${this.#short.size}`;
    this.#short.set(text, name);
    return name;
  }

  #name(made: NCollection_List_TopoDS_Shape, name: string): void {
    const { keep, oc } = this.#scope;
    for (keep(made); made.Size(); made.RemoveFirst()) {
      const shape = keep(made.First());
      if (shape.ShapeType() === oc.TopAbs_ShapeEnum.TopAbs_FACE) this.#names.add(shape, name);
    }
  }
}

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
