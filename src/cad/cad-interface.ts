/** What other rooms may know of exact CAD: types only. The composition root hands them the functions. */
import type { CadResult, RecipeNode, Vec2, Vec3 } from "../core/model/types.ts";

export type CadStatus = "loading" | "working" | "ready" | "error" | "idle";

export interface AnalyzeOptions {
  /** Centre the solid on the origin and refuse what doesn't fit a project; the result then fits a part as it is. */
  readonly normalizeResult?: boolean;
  /** The recipe is a changed one: its later steps follow the edges and faces that the change has moved. */
  readonly revises?: Revision | undefined;
  /** The solid is mirrored across X = 0, and the answer holds its mirrored recipe. */
  readonly mirrors?: boolean;
}

export interface Revision {
  /** The recipe as it was. */
  readonly before: RecipeNode;
  /** The number of the step that was deleted. */
  readonly removed?: number | undefined;
  /** The numbers that are bound to expressions, such as "2|radius": they stay as they are. */
  readonly bound?: readonly string[] | undefined;
}

/** Exact solids. All clients share one kernel, which the first request starts; what one of them cancels is only its own. */
export interface CadClient {
  /** Fetches the kernel, for which every first request has to wait otherwise. */
  load(): Promise<void>;
  /** The solid as a STEP file. */
  analyze(root: RecipeNode, options: AnalyzeOptions & { readonly exportStep: true }): Promise<Blob>;
  analyze(root: RecipeNode, options?: AnalyzeOptions): Promise<CadResult>;
  /** The volume alone, without meshes and lists. A union of parts that lie apart is measured too. */
  volume(root: RecipeNode): Promise<number>;
  /** Ends what this client has asked for. */
  cancel(message?: string): void;
}

/** While the kernel comes for the first time, `percent` says how much of it is there. */
export type ShowCadStatus = (status: CadStatus, percent?: number) => void;

export type CreateCadClient = (options?: { status?: ShowCadStatus }) => CadClient;

export interface StepImportOptions {
  /** How far a triangle may lie off the true surface, in the file's unit. */
  readonly tolerance?: number;
  /** How far two neighbouring triangles of a curved face may turn, in radians. */
  readonly angularTolerance?: number;
}

export interface StepPart {
  /** Nine numbers for each triangle. */
  readonly positions: Float32Array<ArrayBuffer>;
  readonly triangles: number;
  /** Whether it encloses a solid: a face may be missing. */
  readonly isClosed: boolean;
  readonly min: Vec3;
  readonly max: Vec3;
}

export interface StepImportResult {
  readonly parts: readonly StepPart[];
  readonly totalTriangles: number;
  readonly rawMin: Vec3;
  readonly rawMax: Vec3;
  readonly rawSize: Vec3;
  /** Solids and shells beyond the greatest number of parts, which are left out. */
  readonly leftOut: number;
  /** Solids that the file names and that couldn't be read. */
  readonly unread: number;
  /** Lines and flat faces that belong to no solid, which are left out, too. */
  readonly loose: number;
}

/** Reads a STEP file, which is handed over, as triangle meshes. */
export type ImportStep = (
  file: ArrayBuffer,
  options: StepImportOptions,
  signal: AbortSignal,
) => Promise<StepImportResult>;

export type CadQuestion =
  | {
      readonly type: "analyze";
      readonly root: RecipeNode;
      readonly options: AnalyzeOptions & { readonly exportStep?: boolean };
    }
  | { readonly type: "volume"; readonly root: RecipeNode }
  | { readonly type: "import-step"; readonly root: ArrayBuffer; readonly options?: StepImportOptions };

/** What the CAD worker is asked; it starts its kernel from the compiled file. */
export type CadRequest = CadQuestion & { readonly kernel: WebAssembly.Module };

/** What the fast mesh worker is asked: previews of primitives, presets and their unions and cuts. */
export interface CsgRequest {
  readonly root: RecipeNode;
  readonly options?: AnalyzeOptions;
}

/** A preview. `root` is the request's own and doesn't hold the move to `origin`, so no part can be made from it. */
export interface CsgResult {
  readonly root: RecipeNode;
  readonly origin: Vec3;
  readonly size: Vec3;
  readonly volume: number;
  readonly solidCount: 1;
  readonly mesh: { readonly vertices: Float32Array<ArrayBuffer>; readonly triangles: Uint32Array<ArrayBuffer> };
}

/** A text as closed loops in millimetres around its centre, filled by the even-odd rule. */
export interface TextOutline {
  readonly text: string;
  readonly loops: readonly (readonly Vec2[])[];
  readonly width: number;
  readonly height: number;
}
