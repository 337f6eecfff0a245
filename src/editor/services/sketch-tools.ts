/** What the quick sketch and the hole dialog ask of the editor. */
import { Box3, DoubleSide, Mesh, MeshBasicMaterial, Raycaster, Vector3 } from "three";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { isReshaped } from "../../core/model/exact-surface.ts";
import { copiesShown } from "../../core/model/mods-schema.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { holesOf, isProfiled } from "../../core/model/through-holes.ts";
import type { Body } from "../../core/model/types.ts";
import type { EditorContext } from "../editor-context.ts";
import { replacePart } from "../scene/replaced-part.ts";
import { editHoles } from "../state/edit-holes.ts";
import { withSketch } from "../state/new-bodies.ts";
import type { DrilledPart, HoleSection, ModellingTools, QuickSketch, SketchHost } from "../tools-interface.ts";
import { footprintStrips } from "./footprint.ts";

export const sketchHost = (ctx: EditorContext, cutMeshHole: ModellingTools["cutMeshHole"]): SketchHost => ({
  current: ctx.store.current,
  toast: ctx.toast,
  getSettings: ctx.settings,
  create: (sketch) => createFromSketch(ctx, sketch),
  holeOutline: (body) => footprint(ctx, body),
  sectionAt: (body, x, z) => sectionAt(ctx, body, x, z),
  async cut(hole, body, signal) {
    if (ctx.store.current() !== body || ctx.exact().isBusy()) return false;
    // Smoothing rounds a block with a hole far less than one without: it would grow under the drill.
    const isSmoothed = Boolean(body.mods?.subdiv);
    if (isProfiled(body) && hole.depth === undefined && !isSmoothed) {
      const { x, z, diameter } = hole;
      if (!(await editHoles(ctx, body, [...holesOf(body), { x, z, diameter }]))) return false;
    } else if (body.type !== "mesh" && !isReshaped(body)) {
      if (!(await ctx.exact().cutHole(body, hole, signal))) return false;
    } else {
      const drilled = await cutMeshHole(shownPart(ctx, body), hole, signal);
      if (!ctx.store.stillCurrent(body)) return false;
      const invalid = "Díra by překročila limity projektu.";
      if (!(await replacePart(ctx, body, [drilled], { invalid, within: hole.diameter }))) return false;
    }
    ctx.toast(hole.depth === undefined ? "Průchozí díra vytvořena" : "Díra do hloubky vytvořena");
    return true;
  },
});

/** Raises a sketch from the bed; false when the project is full, so that its dialog stays open. */
function createFromSketch(ctx: EditorContext, sketch: QuickSketch): boolean {
  const end = { select: "added", frame: true, openPanel: true } as const;
  const done = ctx.attempt(() => void ctx.edit((bodies) => withSketch(bodies, sketch), end));
  if (done) ctx.toast("Skica vytažena do 3D");
  return done;
}

/** The exact solid of a part knows neither its taper nor its live modifiers, so these parts are drilled as they are shown. */
function shownPart(ctx: EditorContext, body: Body): DrilledPart {
  const surface = surfaceOf(ctx, body);
  if (!surface) throw new Refusal("Počkej na načtení povrchu dílu.");
  const positions = Float32Array.from(cornersOf(surface.geometry, surface.scale.toArray()));
  return { body, positions, copies: copiesShown(body) };
}

/** The body's surface in its own millimetres, neither turned nor moved. */
function surfaceOf(ctx: EditorContext, body: Body): Mesh | undefined {
  const shown = ctx.meshOf(body.id);
  if (!shown || shown.userData.pending) return undefined;
  const surface = new Mesh(shown.userData.surface, new MeshBasicMaterial({ side: DoubleSide }));
  surface.scale.copy(shown.scale);
  surface.updateMatrixWorld();
  return surface;
}

/** All that can be seen of the body from above, x to the right and z down. */
function footprint(ctx: EditorContext, body: Body): Path2D | undefined {
  const surface = surfaceOf(ctx, body);
  if (!surface) return undefined;
  const { geometry, scale } = surface;
  const positions = geometry.getAttribute("position").array;
  const path = new Path2D();
  for (const [x, z, width, height] of footprintStrips({ positions, index: geometry.index?.array })) {
    path.rect(x * scale.x, z * scale.z, width * scale.x, height * scale.z);
  }
  return path;
}

const DOWN = new Vector3(0, -1, 0);

/** The topmost piece of material on the vertical line through (x, z). */
function sectionAt(ctx: EditorContext, body: Body, x: number, z: number): HoleSection | undefined {
  const surface = surfaceOf(ctx, body);
  if (!surface) return undefined;
  const highest = new Box3().setFromObject(surface).max.y;
  const ray = new Raycaster(new Vector3(x, highest + 1, z), DOWN);
  const heights = ray.intersectObject(surface, false).map(({ point }) => point.y);
  const [top] = heights;
  // Two triangles that share an edge are both hit there.
  const bottom = heights.find((height) => height < top! - 0.00001);
  return top === undefined || bottom === undefined ? undefined : { top, thickness: top - bottom };
}
