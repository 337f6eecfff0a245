/**
 * How the modelling tools of other rooms meet the editor. A tool never holds the project's bodies: it reads the selected
 * one through the host it is given and hands its result back to `commit`, which checks once more and writes one undo step.
 * Every refusal is an error whose message the tool shows.
 */
import type { BufferGeometry } from "three";
import type { SurfaceBrush } from "../core/geometry/sculpt-brushes.ts";
import type { Preferences } from "../core/model/preferences.ts";
import type { Bodies, Body, CadResult, FlatProfile, RecipeNode, Vec3 } from "../core/model/types.ts";

export type PickMode = "body" | "face" | "edge";

/** What the exact kernel knows of the bodies, and what is picked on the selected one. */
export interface ExactGeometry {
  isBusy(): boolean;
  /**
   * Begins what is missing, and waits until the kernel has nothing more to do or the signal is aborted. Returns whether there
   * was anything to wait for.
   */
  whenReady(signal?: AbortSignal): Promise<boolean>;
  mode(): PickMode;
  /** While a person waits for faces or edges to pick: settles when they can be picked, or never will. */
  preparing(): Promise<void> | undefined;
  /** The finished exact result of the body's recipe; never starts a computation. */
  dataFor(body: Body): CadResult | undefined;
  faceIndex(): number | undefined;
  edgeIndices(): ReadonlySet<number>;
  pickFace(body: Body, faceId: number): void;
  pickEdge(body: Body, edgeId: number): void;
  /** Forgets what is picked; called after every edit and selection. */
  bodySelected(): void;
  /** Also ends whatever is being computed; called when another project is shown. */
  reset(): void;
  /** Redraws the kernel's panel and raises "trelmo:selection". */
  refresh(): void;
  /** Finds in the background every exact result that is missing. */
  hydrate(): void;
  /** Makes the selected body's exact faces pickable. */
  ensureFaces(): Promise<void>;
  /** The colours that the faces of a body have when its shape becomes that of `next`; undefined when it isn't painted. */
  colorsFor(body: Body, next: Body): Promise<Body["faceColors"]>;
  /**
   * The mirrored copy of a body with its exact shape and its painted faces mirrored too. Undefined when there is no kernel,
   * or when another project is shown meanwhile.
   */
  mirrored(body: Body, copy: Body): Promise<Body | undefined>;
  cutHole(body: Body, hole: HoleRequest, signal?: AbortSignal): Promise<boolean>;
  shellSelected(thickness: number): Promise<boolean>;
  draftSelected(angle: number): Promise<boolean>;
  /**
   * What the body becomes with a changed recipe; `removed` is the number of the step that was deleted from it. Undefined when
   * the body is gone, or the kernel could not take it on.
   */
  rebuilt(body: Body, root: RecipeNode, removed?: number): Promise<Body | undefined>;
  /** Puts such parts in the places of what they were, all in one undo step. */
  putRebuilt(parts: Bodies): void;
}

/** A vertical hole in the body's own frame; with `depth` and `top` a blind one. */
export interface HoleRequest {
  readonly x: number;
  readonly z: number;
  readonly diameter: number;
  readonly depth?: number;
  readonly top?: number;
}

export interface SelectionState {
  readonly mode: PickMode;
  readonly edges: number;
  readonly face: boolean;
  readonly body: boolean;
  readonly busy: boolean;
  readonly mesh: boolean;
  readonly params: boolean;
  readonly exact: boolean;
  readonly resizable: boolean;
  readonly parametric: boolean;
}

declare module "../core/platform/page-events.ts" {
  interface PageEvents {
    /** What is selected and picked; raised on every refresh of the editor. */
    "trelmo:selection": SelectionState;
    /** `isAgreed` when the person knows already that the part becomes a mesh. */
    "trelmo:mesh-edit": { mode?: MeshPickMode; isAgreed?: boolean } | undefined;
    "trelmo:cut-plane": undefined;
  }
}

interface ToolHost {
  current(): Body | undefined;
  toast(text: string): void;
}

type Ask = (title: string, text: string, button: string) => Promise<boolean>;

export interface ExactHost extends ToolHost {
  ask: Ask;
  getBodies(): Bodies;
  /** Whether the boxes around two parts meet, as far as both are shown. */
  touch(one: Body, other: Body): boolean;
  /** Redraws the scene, when a result has arrived or something was picked. */
  render(): void;
  /** With `staysOnBed` what stood on the bed goes on standing there, whatever its height has become. */
  commit(next: Bodies, how?: { staysOnBed?: boolean }): void;
  /** Shows the result of an edge operation in place of the bodies until it is called without one. */
  onPreview(result: CadResult | undefined, how?: { restore: boolean }): void;
}

export interface HistoryHost extends ToolHost {
  readonly container: HTMLElement;
  rebuild(body: Body, root: RecipeNode, removed?: number): Promise<void>;
  ask: Ask;
}

/** A rectangle or circle drawn on the bed; a circle's width is its diameter. */
export interface QuickSketch {
  readonly profile: FlatProfile;
  readonly width: number;
  readonly depth: number;
  readonly height: number;
  readonly x: number;
  readonly z: number;
}

/** The uppermost material on a vertical line through a body, in the body's own frame. */
export interface HoleSection {
  readonly top: number;
  readonly thickness: number;
}

/** A part as it is shown, with its live modifiers: nine numbers a triangle, in its own millimetres. */
export interface DrilledPart {
  readonly body: Body;
  readonly positions: Float32Array<ArrayBuffer>;
  /** How many times the part stands there in a row, one after the other in `positions`. */
  readonly copies: number;
}

export interface SketchHost extends ToolHost {
  getSettings(): Preferences;
  /** False when the sketch was refused; the person has been told why. */
  create(sketch: QuickSketch): boolean;
  /** False when the body is no longer the selected one, or the kernel is busy. */
  cut(hole: HoleRequest, body: Body, signal?: AbortSignal): Promise<boolean>;
  /** The body seen from above, in its own millimetres; undefined while its surface is being computed. */
  holeOutline(body: Body): Path2D | undefined;
  sectionAt(body: Body, x: number, z: number): HoleSection | undefined;
}

export interface PatternHost extends ToolHost {
  getBodies(): Bodies;
  isBusy(): boolean;
  commit(next: Bodies, lastCopyId: string): void;
}

/**
 * The displayed surface of a body, to be read and not changed: `scale` turns it into the body's own millimetres. With
 * live modifiers and taper, without colours.
 */
export interface SurfaceSource {
  readonly body: Body;
  readonly source: BufferGeometry;
  readonly scale: Vec3;
}

export type SculptTool = SurfaceBrush | "grab" | "trim" | "view" | "settings" | "starter";

/** What a new body starts from: all that `sculptMeshBody` reads. */
type SculptBase = Pick<Body, "id" | "name" | "color" | "pos" | "rot"> & Partial<Body>;

export interface SculptHost {
  toast(text: string): void;
  getSettings(): Preferences;
  /** The selected part, or the start of a new one when none is selected or a `starter` is asked for. */
  getPart(starter: boolean): (Omit<SurfaceSource, "body"> & { body: SculptBase; newPart: boolean }) | undefined;
  /** False when the person would rather keep the part as it is. */
  commit(sculpted: Body, how: { newPart: boolean }): Promise<boolean>;
}

type MeshPickMode = "vert" | "edge" | "face";

export interface MeshEditHost {
  toast(text: string): void;
  getPart(): SurfaceSource | undefined;
  /** With `asGiven` the person wants the part although its surface is open. False when they would rather keep it as it is. */
  commit(edited: Body, how: { asGiven: boolean; isAgreed: boolean }): Promise<boolean>;
}

export interface PlaneCutHost {
  toast(text: string): void;
  current(): Body | undefined;
  /** Undefined while the body is hidden or its surface is still being computed. */
  sourceMesh(body: Body): SurfaceSource | undefined;
  /**
   * Puts the parts in the place of the body that was cut; `standing` are the same ones where they were cut, `isWhole` when
   * they still fill its place. False when the person would rather keep the body as it is.
   */
  commit(cut: Body, parts: Bodies, how: { isWhole: boolean; standing: Bodies }): Promise<boolean>;
}

/** Each sets its tool up once. */
export interface ModellingTools {
  setupCADTools(host: ExactHost): ExactGeometry;
  setupHistory(host: HistoryHost): { render(): void };
  setupPatternTools(host: PatternHost): { close(): void };
  setupSketch(host: SketchHost): void;
  /** The part with the hole cut into it, as a mesh. */
  cutMeshHole(part: DrilledPart, hole: HoleRequest, signal?: AbortSignal): Promise<Body>;
  /** Returns what opens the dialog, and refuses without a displayed part. */
  setupPlaneCut(host: PlaneCutHost): () => void;
  /** `starter` begins a new part whatever is selected. */
  setupSculpt(host: SculptHost): { open(starter: boolean, tool?: SculptTool): void };
  setupMeshEdit(host: MeshEditHost): { open(mode?: MeshPickMode, isAgreed?: boolean): void };
  /** A hollow part in the place of the body. The surface is in the unit frame, as the body's `size` scales it. */
  buildShellMeshBody(body: Body, surface: BufferGeometry, options: { wall: number; openTop: boolean }): Promise<Body>;
  /** A tube along a smooth curve through the points, lying on the bed; without a `wall` it is a solid rod. */
  buildTubeMeshBody(
    points: readonly { x: number; y: number; z: number }[],
    options: { name: string; radius: number; wall: number; closed: boolean },
  ): Body;
}
