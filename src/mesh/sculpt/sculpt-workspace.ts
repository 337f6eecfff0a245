/** One opening of the sculpting dialog: the surface, its strokes, and the way back. */
import { type BufferGeometry, Vector3 } from "three";
import { sculptMeshBody } from "../../core/geometry/mesh-body.ts";
import { createSculptBrushState } from "../../core/geometry/sculpt-brush-state.ts";
import type { GrabOptions } from "../../core/geometry/sculpt-brushes.ts";
import {
  createSculptGeometry,
  refreshSculptGeometry,
  sculptArrays,
  subdivideSculptGeometry,
} from "../../core/geometry/sculpt-geometry.ts";
import type { Body } from "../../core/model/types.ts";
import { byId } from "../../core/platform/elements.ts";
import type { SculptHost, SculptTool } from "../../editor/tools-interface.ts";
import { setupSculptHand } from "./sculpt-hand.ts";
import { createSculptView } from "./sculpt-view.ts";
import type { Sculpture, Shape } from "./sculpture.ts";
import { createStrokeMarks } from "./stroke-marks.ts";
import { createStrokeUndo } from "./stroke-undo.ts";
import { brushCircle, startStroke } from "./strokes.ts";

type SculptPart = NonNullable<ReturnType<SculptHost["getPart"]>>;
/** The tools that a hand can hold. */
export type HandTool = Exclude<SculptTool, "settings" | "starter">;

interface WorkspaceHost {
  /** The size, strength and symmetry that are set now. */
  options(): GrabOptions;
  hasFreeOrbit(): boolean;
  /** What can be done has changed. */
  refresh(): void;
}

export interface SculptWorkspace {
  /** The longest side of the part as it was opened, in millimetres. */
  readonly extent: number;
  /** A running stroke refuses everything else. */
  isSculpting(): boolean;
  /** Breaks that stroke off as if nothing had happened; returns whether there was one. */
  drop(): boolean;
  canUndo(): boolean;
  canRedo(): boolean;
  hasEdits(): boolean;
  triangles(): number;
  showAll(): void;
  setTool(tool: HandTool): void;
  setLook(look: string): void;
  undo(): void;
  redo(): void;
  /** Splits every triangle into four; that cannot be undone. */
  refine(): void;
  /** The part with its new surface. */
  result(): Body;
  /** What another opening can go on with. */
  sculpture(): Sculpture;
  dispose(): void;
}

export function createSculptWorkspace(part: SculptPart, host: WorkspaceHost, left?: Sculpture): SculptWorkspace {
  let geometry = left?.geometry ?? createSculptGeometry(part.source, part.scale);
  let brush = createSculptBrushState(geometry);
  const size = geometry.boundingBox!.getSize(new Vector3());
  const view = createSculptView(byId("sculpt-viewport"), geometry, part.body.color);
  const marks = createStrokeMarks(view.canvas);
  const strokes = left?.strokes ?? createStrokeUndo<Shape>();
  const ending = new AbortController();
  let tool: HandTool = "raise";
  /** The surface as the running stroke found it, and whether it is another one now. */
  let before = shapeNow();
  let isChanged = false;

  const hand = setupSculptHand(
    {
      view,
      isViewTool: () => tool === "view",
      hasFreeOrbit: host.hasFreeOrbit,
      refresh: host.refresh,
      begin(sample) {
        if (tool === "view") return undefined;
        before = shapeNow();
        isChanged = false;
        const options = host.options();
        return startStroke(tool, sample, {
          ...{ geometry, brush, view, options, changed, showCut: marks.showCut },
          replace(next) {
            show(next);
            changed();
          },
        });
      },
      end(finished) {
        marks.hideCut();
        if (!isChanged) return;
        if (finished) strokes.add(before);
        else restore(before);
      },
      showCursor(at) {
        const hasCursor = at && tool !== "view" && tool !== "trim";
        marks.showCursor(at, hasCursor ? brushCircle({ view, brush }, at, host.options().radius) : undefined);
      },
    },
    ending.signal,
  );

  function shapeNow(): Shape {
    return { geometry, positions: sculptArrays(geometry).position.slice() };
  }
  /** The old surface only leaves the graphics card: an undo may show it again. */
  function show(next: BufferGeometry) {
    geometry.dispose();
    geometry = next;
    brush = createSculptBrushState(geometry);
    view.showSurface(geometry);
  }
  function changed() {
    isChanged = true;
    view.redraw();
  }
  function restore(earlier: Shape) {
    if (earlier.geometry !== geometry) show(earlier.geometry);
    sculptArrays(geometry).position.set(earlier.positions);
    refreshSculptGeometry(geometry);
    view.redraw();
  }
  function travel(step: "undo" | "redo") {
    const next = strokes[step](shapeNow());
    if (next) restore(next);
  }

  let frame = requestAnimationFrame(function next() {
    frame = requestAnimationFrame(next);
    hand.advance();
    view.drawFrame();
  });

  return {
    extent: Math.max(size.x, size.y, size.z),
    isSculpting: hand.isSculpting,
    drop: hand.drop,
    canUndo: strokes.canUndo,
    canRedo: strokes.canRedo,
    hasEdits: strokes.hasEdits,
    triangles: () => sculptArrays(geometry).index.length / 3,
    showAll: view.showAll,
    setTool(next) {
      tool = next;
      view.canvas.style.cursor = tool === "view" ? "grab" : "crosshair";
      marks.showCursor();
      marks.hideCut();
    },
    setLook: view.setLook,
    undo: () => travel("undo"),
    redo: () => travel("redo"),
    refine() {
      show(subdivideSculptGeometry(geometry));
      strokes.restart();
    },
    result: () => sculptMeshBody(sculptArrays(geometry), part.body),
    sculpture: () => ({ geometry, strokes }),
    dispose() {
      cancelAnimationFrame(frame);
      ending.abort();
      view.dispose();
      geometry.dispose();
    },
  };
}
