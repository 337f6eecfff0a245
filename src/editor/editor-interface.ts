/** What the editor offers to the rest of the app: types only, so that any room may read them. */
import type { CreateCadClient } from "../cad/cad-interface.ts";
import type { Preferences } from "../core/model/preferences.ts";
import type { Bodies, Body, RecipeNode, Underlay, Vec3 } from "../core/model/types.ts";
import type { FileWriters, GlbOptions } from "../exchange/exchange-interface.ts";
import type {
  NeedsSupports,
  SliceInWorker,
  SliceOptions,
  SliceResult,
  SliceWatch,
} from "../printing/printing-interface.ts";
import type { Renewed } from "./state/body-store.ts";
import type { ModellingTools, SculptTool, SelectionState } from "./tools-interface.ts";

export interface EditorHost {
  /** Called after every edit with the whole body list. */
  onChange(bodies: Bodies): void;
  toast(text: string): void;
  getSettings(): Preferences;
  readonly createCADClient: CreateCadClient;
  readonly writers: FileWriters & { readonly slice: SliceInWorker };
  readonly needsSupports?: NeedsSupports;
  /** The modelling tools of the other rooms. */
  readonly tools: ModellingTools;
}

/** A body id, or the empty text for the whole model. Reference and hidden bodies are in no scope. */
export type Scope = string;

/** Always there. Test `available` before using anything else: without WebGL there is no more than this. */
interface EditorBase {
  setUnderlay(underlay: Underlay | null | undefined): void;
  /** Shows another project's bodies; neither an edit nor an undo step. */
  load(bodies: Bodies): void;
  /** Takes over what another device or window has made of the shown bodies. Selection and view stay, and undo spares it. */
  takeOver(bodies: Bodies, renewed?: Renewed): void;
  /** Whether the editor's screen is shown; nothing is drawn while it isn't. */
  setVisible(visible: boolean): void;
  /** Takes over the preferences that the 3D view starts with. */
  setSettings(): void;
  inspect(scope?: Scope): InspectReport;
  state(): EditorState;
  /** Calls `draw` whenever a part of the state has changed. */
  follow(draw: (state: EditorState) => void): void;
}

/** What the mouse does with the selected part; to `select`, the gizmo is put away. */
export type GizmoTool = "select" | "translate" | "rotate" | "scale";

export interface GizmoState {
  readonly tool: GizmoTool;
  /** The step that it keeps to, in millimetres or degrees; 0 is off. */
  readonly snap: number;
  /** Whose axes it follows: those of the room or the part's own. */
  readonly axes: Preferences["gizmoSpace"];
}

/** What is true in the editor now. Whoever shows it or decides by it asks here, and reads nothing off the page. */
export interface EditorState extends Omit<SelectionState, "body">, GizmoState {
  /** The selected part. */
  readonly body: Body | undefined;
  readonly bodyCount: number;
  /** The selected part's size in the chosen unit, such as "4 × 4 × 2 cm"; empty without a part. */
  readonly size: string;
  readonly unit: Preferences["unit"];
  /** What has the taps on the model, when they don't select. */
  readonly surfaceTool: "measure" | "paint" | undefined;
  /** What a measurement says in a few words; empty while nobody measures. */
  readonly measured: string;
  /** Whether the 3D view is in sight; in the plan alone parts are only selected. */
  readonly is3D: boolean;
  readonly view: ViewState;
}

export interface ReducedEditor extends EditorBase {
  readonly available: false;
  thumbnail(bodies: Bodies): null;
  exportSTL(scope?: Scope): undefined;
}

export interface FullEditor extends EditorBase, ModelReadings, ModelExports, ModelInserts, BodyPoses, ExactOperations {
  readonly available: true;
  /** A small picture of the bodies as a JPEG data URL; none of an empty list. */
  thumbnail(bodies: Bodies): Promise<string | null>;
  /** An exact computation runs, or the dialog of an edge operation is open. */
  isBusy(): boolean;
  /**
   * Waits until every exact surface is there that the kernel can compute, or until the signal is aborted. Whoever needs the
   * model's triangles asks for this first. Returns whether there was anything to wait for.
   */
  whenReady(signal?: AbortSignal): Promise<boolean>;
  selectedId(): string | undefined;
  /** The body list as it stands now. */
  bodiesSnapshot(): Bodies;
  openSculpt(tool: SculptTool): void;
}

export type Editor = FullEditor | ReducedEditor;

/** Readings of the displayed model, in world millimetres with Y up. */
export interface ModelReadings {
  /** The point of the model under the pointer, given in window pixels. */
  pickPoint(clientX: number, clientY: number): Vec3 | undefined;
  /** Where a point of the world stands on the 3D canvas, in pixels from its top left corner. */
  toScreen(point: Vec3): ScreenPoint;
}

export type SpriteMode = "top" | "sheet360";

/** The displayed model as data. Each refuses, with the message to show, while an exact surface is being computed. */
export interface ModelExports {
  /** `name` is the model's name within the file. */
  export3MF(name: string, scope?: Scope): Promise<Uint8Array<ArrayBuffer>>;
  exportSTL(scope?: Scope): Uint8Array<ArrayBuffer>;
  /** G-code of the offline slicer, with its layers. */
  slice(scope?: Scope, options?: SliceOptions, watch?: SliceWatch): Promise<SliceResult>;
  exportGLB(scope?: Scope, options?: GlbOptions): Uint8Array<ArrayBuffer>;
  /** A transparent PNG: one picture, or a sheet of the model from 32 sides. */
  exportGameSprite(options?: { mode?: SpriteMode; id?: Scope }): Promise<Uint8Array<ArrayBuffer>>;
  /** Nine numbers for each triangle, in world millimetres with Y up. */
  printTriangles(scope?: Scope): Float32Array<ArrayBuffer>;
  /** The same, part by part; a live mirror image counts as one, too. */
  printedParts(scope?: Scope): PrintedPart[];
  drawingParts(scope?: Scope): DrawingPart[];
}

export interface PrintedPart {
  /** Of its body. */
  readonly id: string;
  readonly name: string;
  readonly corners: Float64Array<ArrayBuffer>;
}

/** One undo step each; a refusal is an error with the message to show, and changes nothing. */
export interface ModelInserts {
  /** Adds copies of the bodies under new ids. */
  insertParts(bodies: Bodies): void;
  insertMesh(body: Body): void;
  /** Replaces the body with the same id, or adds it. */
  upsertPhotoBody(body: Body): Promise<void>;
}

/** Rotations are Euler angles in degrees, order X, Y, Z. */
export interface BodyPoses {
  /** Moves what is displayed; the model stays as it is. */
  previewPose(id: string, pos: Vec3, rot: Vec3): void;
  endPreview(id: string): void;
  setPose(id: string, pos: Vec3, rot: Vec3): void;
  /** Puts these bodies on the bed, all in one undo step. */
  standOnBed(ids: readonly string[]): void;
}

/** Operations of the exact kernel on the selected body; true when the result was taken over. */
export interface ExactOperations {
  shellSelected(thickness: number): Promise<boolean>;
  draftSelected(angle: number): Promise<boolean>;
  /** The index of the picked exact face. */
  cadFaceIndex(): number | undefined;
  /** What the body becomes with a changed recipe; undefined when it is gone, or the kernel could not take it on. */
  rebuilt(body: Body, root: RecipeNode): Promise<Body | undefined>;
  /** Puts such parts in their places, all in one undo step. */
  putRebuilt(parts: Bodies): void;
}

export interface InspectReport {
  /** Displayed meshes, mirrored twins included; absent without a 3D view. */
  readonly count?: number;
  /** Reasons not to print or export. */
  readonly errors: readonly string[];
  readonly warnings: readonly string[];
  readonly dimensions: Vec3;
  readonly triangles: number;
}

/** A displayed part for the technical drawing. */
export interface DrawingPart {
  /** Nine numbers for each triangle. */
  readonly corners: Float64Array<ArrayBuffer>;
  /** The edges of an exact part, six numbers each; those of any other have to be found. */
  readonly edges?: Float64Array<ArrayBuffer>;
}

interface ScreenPoint {
  readonly x: number;
  readonly y: number;
  readonly visible: boolean;
}

/** How the parts are drawn. Texts outside the tables are kept and drawn like the default. */
export interface ViewOptions {
  readonly shading: string;
  readonly xray: boolean;
  readonly shadows: boolean;
  readonly edges: boolean;
  readonly colorBy: string;
  readonly texture: string;
  /** Layer height of the texture "layers", in mm. */
  readonly layer: number;
}

export interface ViewState extends ViewOptions {
  readonly lowPower: boolean;
  readonly overhang: boolean;
  readonly grid: boolean;
  readonly ortho: boolean;
  readonly symmetry: boolean;
  readonly solo: boolean;
}

/** A part's position, rotation or size. */
export type TransformMode = "pos" | "rot" | "size";

type SheetPanel = "create" | "select" | "objects" | "edit" | "tools";

declare module "../core/platform/page-events.ts" {
  interface PageEvents {
    /** The phone's sheet should turn to a panel, open or closed. */
    "trelmo:mobile-panel": { panel?: SheetPanel; open?: boolean };
    /** The size along this axis of the selected body should be edited. */
    "trelmo:edit-dimension": 0 | 1 | 2;
    /** The panel for exact values should change this of the selected part. */
    "trelmo:transform-mode": TransformMode;
    /** Selects the part that is seen at this place of the window, or picks its face while faces are picked. */
    "trelmo:pick-front": { readonly clientX: number; readonly clientY: number };
    /** Changes the view; everything absent stays. Answered by "trelmo:view-state". */
    "trelmo:view-set": Partial<Omit<ViewState, "solo">>;
    "trelmo:view-request": undefined;
    "trelmo:view-state": ViewState;
    /** The editor puts a JPEG data URL of the 3D view into `image`, within the call. */
    "trelmo:screenshot": { image?: string };
  }
}
