/** What the quick sketch and the hole dialog ask of the editor. */
import { DoubleSide, Mesh, MeshBasicMaterial, Raycaster, Vector3 } from "three";
import { Refusal } from "../../core/model/refusal.ts";
import { holeError, holesOf, isProfiled } from "../../core/model/through-holes.ts";
import type { Body, ProfiledBody } from "../../core/model/types.ts";
import type { EditorContext } from "../editor-context.ts";
import { changed, withBody } from "../state/body-edits.ts";
import { withSketch } from "../state/new-bodies.ts";
import type { HoleRequest, HoleSection, ModellingTools, QuickSketch, SketchHost } from "../tools-interface.ts";

export const sketchHost = (ctx: EditorContext, cutMeshHole: ModellingTools["cutMeshHole"]): SketchHost => ({
  current: ctx.store.current,
  toast: ctx.toast,
  getSettings: ctx.settings,
  create: (sketch) => createFromSketch(ctx, sketch),
  holeOutline: (body) => footprint(ctx, body),
  sectionAt: (body, x, z) => sectionAt(ctx, body, x, z),
  async cut(hole, body, signal) {
    if (ctx.store.current() !== body || ctx.exact().isBusy()) return false;
    if (isProfiled(body) && hole.depth === undefined) addHole(ctx, body, hole);
    else if (body.type !== "mesh") {
      if (!(await ctx.exact().cutHole(body, hole, signal))) return false;
    } else {
      if (!cutMeshHole) throw new Refusal("Nástroj pro díru v síti se nepodařilo načíst.");
      const drilled = await cutMeshHole(body, hole, signal);
      if (!ctx.store.stillCurrent(body)) return false;
      ctx.edit((bodies) => withBody(bodies, drilled), { invalid: "Díra by překročila limity projektu." });
    }
    ctx.toast(hole.depth === undefined ? "Průchozí díra vytvořena" : "Díra do hloubky vytvořena");
    return true;
  },
});

/** Raises a sketch from the bed; false when the project is full, so that its dialog stays open. */
function createFromSketch(ctx: EditorContext, sketch: QuickSketch): boolean {
  const end = { select: "added", frame: "fit", openPanel: true } as const;
  const done = ctx.attempt(() => void ctx.edit((bodies) => withSketch(bodies, sketch), end));
  if (done) ctx.toast("Skica vytažena do 3D");
  return done;
}

function addHole(ctx: EditorContext, body: ProfiledBody, { x, z, diameter }: HoleRequest): void {
  const holes = [...holesOf(body), { x, z, diameter }];
  const error = holeError(body, holes);
  if (error) throw new Refusal(error);
  // The numbers of the painted faces mean others now.
  ctx.edit((bodies) => withBody(bodies, changed(body, { holes, faceColors: undefined })));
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
  const { position } = surface.geometry.attributes;
  const { index } = surface.geometry;
  if (!position) return undefined;
  const path = new Path2D();
  const corners = [new Vector3(), new Vector3(), new Vector3()] as const;
  const [a, b, c] = corners;
  for (let first = 0; first < (index?.count ?? position.count); first += 3) {
    corners.forEach((corner, k) => {
      const i = first + k;
      corner.fromBufferAttribute(position, index ? index.getX(i) : i).multiply(surface.scale);
    });
    const looksUp = (b.z - a.z) * (c.x - a.x) - (b.x - a.x) * (c.z - a.z) > 0;
    if (!looksUp) continue;
    path.moveTo(a.x, a.z);
    path.lineTo(b.x, b.z);
    path.lineTo(c.x, c.z);
    path.closePath();
  }
  return path;
}

const DOWN = new Vector3(0, -1, 0);

/** The topmost piece of material on the vertical line through (x, z). */
function sectionAt(ctx: EditorContext, body: Body, x: number, z: number): HoleSection | undefined {
  const surface = surfaceOf(ctx, body);
  if (!surface) return undefined;
  const ray = new Raycaster(new Vector3(x, body.size[1] + 1, z), DOWN);
  const heights = ray.intersectObject(surface, false).map(({ point }) => point.y);
  const [top] = heights;
  // Two triangles that share an edge are both hit there.
  const bottom = heights.find((height) => height < top! - 0.00001);
  return top === undefined || bottom === undefined ? undefined : { top, thickness: top - bottom };
}
