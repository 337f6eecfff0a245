/** The records that every tool shares. Lengths are millimetres, angles degrees, Y points up, the print bed is Y = 0. */

export type Vec2 = readonly [number, number];
export type Vec3 = readonly [number, number, number];

export type FlatProfile = "rectangle" | "circle";

/** A vertical through hole, in the body's own frame. */
export interface Hole {
  readonly x: number;
  readonly z: number;
  readonly diameter: number;
}

export interface Material {
  readonly metalness?: number;
  readonly roughness?: number;
  readonly emissive?: number;
}

export interface ArrayModifier {
  readonly count: number;
  readonly dx?: number;
  readonly dy?: number;
  readonly dz?: number;
}

/** Non-destructive shape changes; an absent field is off. */
export interface LiveMods {
  readonly subdiv?: number;
  readonly twist?: number;
  readonly bend?: number;
  readonly noise?: number;
  readonly array?: ArrayModifier;
}

/** An unindexed triangle list in the unit box, packed as base64 of little-endian 32-bit floats. */
export interface EncodedMesh {
  readonly encoding: "float32-le";
  readonly triangles: number;
  readonly positions: string;
}

export type PresetParams = Readonly<Record<string, number>>;

interface PresetChoice {
  readonly shape: string;
  readonly params: PresetParams;
}

interface CadRecipe {
  readonly version: 1;
  readonly engine: string;
  readonly root: RecipeNode;
}

/** What every part has, and may have, whatever its type. */
interface AnyBody {
  readonly id: string;
  readonly name: string;
  readonly color: string;
  readonly size: Vec3;
  readonly pos: Vec3;
  readonly rot: Vec3;
  readonly reference?: boolean;
  readonly hidden?: boolean;
  readonly locked?: boolean;
  readonly mirrorX?: boolean;
  readonly smooth?: boolean;
  readonly mods?: LiveMods;
  readonly taper?: number;
  readonly material?: Material;
  readonly faceColors?: Readonly<Record<string, string>>;
}

interface RoundedBody extends AnyBody {
  readonly type: "sphere" | "cone";
}

/** The same outline at every height, so that through holes can be kept beside it. */
interface StraightBody extends AnyBody {
  readonly type: "box" | "cylinder";
  readonly holes?: readonly Hole[];
}

interface ExtrusionBody extends AnyBody {
  readonly type: "extrusion";
  readonly profile: FlatProfile;
  readonly holes?: readonly Hole[];
}

export interface PresetBody extends AnyBody {
  readonly type: "preset";
  readonly preset: PresetChoice;
}

export interface MeshBody extends AnyBody {
  readonly type: "mesh";
  readonly mesh: EncodedMesh;
  /** Shown with soft edges all over. */
  readonly sculpted?: boolean;
}

export interface CadBody extends AnyBody {
  readonly type: "cad";
  readonly cad: CadRecipe;
  /** Expressions behind the numbers of the recipe's steps. */
  readonly bindings?: Bindings;
}

export type Bindings = Readonly<Record<string, string>>;

/** A part that takes through holes. */
export type ProfiledBody = StraightBody | ExtrusionBody;

/**
 * One part of a project; its `type` tells what else it has. Every body but a `cad` one is a unit shape: scaled by `size`,
 * turned about Z, Y and X (in that order, about fixed axes), then moved so that its centre lies at `pos`.
 */
export type Body = RoundedBody | ProfiledBody | PresetBody | MeshBody | CadBody;
export type BodyType = Body["type"];

type FieldOf<Each> = Each extends unknown ? keyof Each : never;
/** The fields of all types together. */
export type BodyField = FieldOf<Body>;
/** What gives a part its surface, before `size` scales it. */
export const SHAPE_FIELDS: readonly BodyField[] = [
  ...(["type", "profile", "holes", "preset", "mesh", "cad"] as const),
  ...(["taper", "mods"] as const),
];

export type Bodies = readonly Body[];

export interface FaceReference {
  /** The centre of mass, by which the face is found again. Sketches are stored by their distance from it. */
  readonly center: Vec3;
  readonly normal: Vec3;
  /** The middle of the outline, from which a person measures: holes in the face don't move it. */
  readonly middle?: Vec3;
}

export interface EdgeReference {
  readonly type: string;
  readonly start: Vec3;
  readonly end: Vec3;
  readonly mid: Vec3;
  readonly length: number;
}

export interface SketchSegment {
  readonly t: "L" | "A";
  readonly p: Vec2;
  readonly m?: Vec2;
  readonly r?: number;
}

export interface SketchProfile {
  readonly start: Vec2;
  readonly startR?: number;
  readonly segs: readonly SketchSegment[];
}

export interface LoftSection {
  readonly shape: "circle" | "rect" | "polygon";
  readonly w: number;
  readonly d?: number;
  readonly n?: number;
}

export type PrimitiveType = "box" | "cylinder" | "sphere" | "cone" | "extrusion";

/** A side of a part, along the directions of its base shape or of the sketch. */
export type ToolSide = `${"+" | "-"}${"x" | "y" | "z"}`;

/** Where a tool was on a part that is another one now. */
export interface ToolStay {
  /** A hash of the numbers that the part was made by. */
  readonly on: string;
  readonly at: Vec3;
  /** In the order of its directions. */
  readonly lengths: readonly number[];
}

/** What a step knows of its tool since a person has put that there. */
export interface ToolHome {
  /** The latest first. */
  readonly stays: readonly ToolStay[];
  /** The ends that grow when a length is typed: those of a blind hole stay the same when it has come to go through. */
  readonly grows: readonly ToolSide[];
  /** A hash of the tool's own numbers. Earlier versions of the app change them without knowing of this. */
  readonly of: string;
}

/** What a recipe remembers of a tool since it was placed: geometry can't tell it once the part has become too thin for it. */
export interface ToolMemory {
  readonly home?: ToolHome;
  /** The sides on which it comes out of the part: a hole that isn't meant to go through has one. */
  readonly opens?: readonly ToolSide[];
  /** The directions in which it reaches from end to end of what holds it, as a wall along a plate does. */
  readonly spans?: readonly (0 | 1 | 2)[];
}

interface FeatureBase extends ToolMemory {
  readonly kind: "feature";
  readonly source: RecipeNode;
  readonly mode: "add" | "cut";
  readonly face: FaceReference;
  readonly width: number;
  readonly depth: number;
  readonly height: number;
  readonly u: number;
  readonly v: number;
}

export type FeatureNode =
  | (FeatureBase & { readonly profile: "rectangle" | "circle" })
  | (FeatureBase & { readonly profile: "text"; readonly text: string; readonly loops: readonly (readonly Vec2[])[] });

/** A node of the tree that says how an exact solid is built. */
export type RecipeNode =
  | { readonly kind: "preset"; readonly shape: string; readonly size: Vec3; readonly params: PresetParams }
  | {
      readonly kind: "photo-profile";
      readonly points: readonly Vec2[];
      readonly height: number;
      readonly holes?: readonly Hole[];
      readonly offset?: number;
    }
  | {
      readonly kind: "primitive";
      readonly type: PrimitiveType;
      readonly size: Vec3;
      readonly profile?: FlatProfile;
      readonly holes?: readonly Hole[];
    }
  | { readonly kind: "transform"; readonly source: RecipeNode; readonly pos: Vec3; readonly rot: Vec3 }
  | ({
      readonly kind: "boolean";
      readonly op: "union" | "cut";
      readonly left: RecipeNode;
      readonly right: RecipeNode;
    } & ToolMemory)
  | {
      readonly kind: "fillet" | "chamfer";
      readonly source: RecipeNode;
      readonly radius: number;
      readonly edges: readonly EdgeReference[];
    }
  | { readonly kind: "sketch"; readonly profile: SketchProfile; readonly height: number; readonly taper?: number }
  | { readonly kind: "revolve"; readonly profile: SketchProfile; readonly angle: number }
  | { readonly kind: "loft"; readonly bottom: LoftSection; readonly top: LoftSection; readonly height: number }
  | { readonly kind: "draft"; readonly source: RecipeNode; readonly angle: number; readonly face: FaceReference }
  | { readonly kind: "shell"; readonly source: RecipeNode; readonly thickness: number; readonly face: FaceReference }
  | FeatureNode;

export interface CadFace {
  readonly index: number;
  readonly id: number;
  readonly type: string;
  readonly center: Vec3;
  /** Only planar faces have a normal, the two directions of the face's own plane and the middle of their outline. */
  readonly normal?: Vec3;
  readonly middle?: Vec3;
  readonly u?: Vec3;
  readonly v?: Vec3;
}

export interface CadEdge extends EdgeReference {
  readonly index: number;
  readonly id: number;
}

/** The only form in which exact geometry leaves the CAD worker. */
export interface CadResult {
  readonly root: RecipeNode;
  readonly origin: Vec3;
  readonly size: Vec3;
  readonly volume: number;
  readonly solidCount: number;
  readonly mesh: {
    readonly triangles: Uint32Array;
    readonly vertices: Float32Array;
    readonly normals: Float32Array;
    readonly faceGroups: readonly { readonly start: number; readonly count: number; readonly faceId: number }[];
  };
  readonly edgeMesh: {
    readonly lines: Float32Array;
    readonly edgeGroups: readonly { readonly start: number; readonly count: number; readonly edgeId: number }[];
  };
  readonly faces: readonly CadFace[];
  readonly edges: readonly CadEdge[];
  /** For each face the index that it had before the change, as far as it was there; only when that was asked for. */
  readonly earlierFaces?: readonly (number | undefined)[];
}

export interface PhotoRegion {
  readonly x: number;
  readonly y: number;
  readonly w: number;
  readonly h: number;
}

/** What the photo-to-part screen remembers of a traced photograph. */
export interface PhotoDraft {
  readonly intent: "copy" | "mate" | "holder";
  readonly notes: string;
  readonly width: number;
  readonly depth: number;
  readonly height: number;
  readonly clearance: number;
  readonly image?: string | null;
  readonly region?: PhotoRegion | null;
  readonly outline?: readonly Vec2[] | null;
  readonly shape?: "rectangle" | "rounded" | "circle" | "custom";
  readonly holes?: readonly Hole[];
  readonly wall?: number;
  readonly floor?: number;
  readonly step?: number;
  readonly calibration?: { readonly points: readonly Vec2[]; readonly known: number; readonly applied: boolean } | null;
  readonly generatedBodyId?: string | null;
}

/** A reference photo lying on the print bed. */
export interface Underlay {
  readonly image: string;
  readonly visible: boolean;
  readonly width: number;
  readonly depth: number;
  readonly x: number;
  readonly z: number;
  readonly angle: number;
  readonly opacity: number;
}

export interface ProjectParameter {
  readonly name: string;
  readonly value: number;
}

export interface ModelComment {
  readonly id: string;
  readonly pos: Vec3;
  readonly text: string;
  readonly author?: string;
  /** By this the account that wrote it knows it again outside its own devices; nobody else can read anything from it. */
  readonly by?: string;
  readonly at?: number;
  readonly done?: boolean;
}

export interface ProjectDocument {
  readonly bodies: Bodies;
  readonly photoDraft?: PhotoDraft | null;
  readonly underlay?: Underlay | null;
  readonly parameters?: readonly ProjectParameter[];
  readonly comments?: readonly ModelComment[];
}

export interface RecoverySnapshot {
  readonly savedAt: string;
  readonly document: ProjectDocument;
  /** Set when the version lost a merge with another device. */
  readonly source?: "sync";
  /** Set when it holds an edit made here that no other device has seen; true until the project has outlived a deletion by it. */
  readonly unsent?: boolean;
  /** Set when it was in common with the account: from the newest one it is seen later who has changed what. */
  readonly isAgreed?: boolean;
  /** The project's hash then: what didn't reach the server after all is no longer among the common records. */
  readonly hash?: string | undefined;
}

/**
 * A project. Its fields may change in place after a save, so that "the same record" means "the same open project"; the
 * document and everything in it never change.
 */
export interface ProjectRecord {
  id: string;
  name: string;
  parentId: string | null;
  createdAt: string;
  updatedAt: string;
  revision: number;
  document: ProjectDocument;
  thumbnail: string | null;
  thumbnailVersion: number;
}

/** As the database keeps it. */
export interface StoredProject extends ProjectRecord {
  /** Earlier versions of the app keep the saved versions here. */
  recovery?: readonly RecoverySnapshot[];
}

export interface LibraryItem {
  readonly id: string;
  readonly name: string;
  readonly tags: readonly string[];
  readonly document: ProjectDocument;
  readonly thumbnail?: string | null;
  readonly thumbnailVersion?: number;
  readonly savedAt: string;
  readonly updatedAt?: string;
}

/** An entry of a list. The model itself, maybe megabytes of it, is read when it is needed. */
type Listed<Entry> = Omit<Entry, "document"> & { readonly bodyCount: number };
export type ListedProject = Listed<ProjectRecord>;
export type ListedItem = Listed<LibraryItem>;
/** Its place among the others tells it from one of the same moment. */
export type ListedVersion = Listed<RecoverySnapshot> & { readonly place: number };
