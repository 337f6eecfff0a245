import { meshBody } from "../../core/geometry/mesh-body.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { isPainted, needsExactSolid } from "../../core/model/exact-surface.ts";
import { MAX_BODIES } from "../../core/model/limits.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Bodies, Body } from "../../core/model/types.ts";
import { attempt } from "../../core/platform/attempt.ts";
import { define } from "../../core/platform/commands.ts";
import { button } from "../../core/platform/elements.ts";
import type { After, EditorContext } from "../editor-context.ts";
import { carriedPaint, paintOf, withMirroredPaint } from "../scene/carried-paint.ts";
import { changed } from "../state/body-edits.ts";
import { checkCopies, mirroredCopy, nameOfMirrored, withoutImage } from "../state/copies.ts";

const SPLIT = "Zrcadlo rozděleno na 2 samostatné díly";

/** What makes a right part of a left one. Exact parts are mirrored by the kernel, which may take a moment. */
export function setupMirrorCommands(ctx: EditorContext): void {
  const { store } = ctx;

  /** Adds a mirror image of each of the bodies; `make` says what it is called and where it stands. */
  async function mirror(
    originals: Bodies,
    make: (body: Body) => Body,
    { done, ...after }: After & { done: string },
  ): Promise<void> {
    checkCopies(store.bodies(), originals);
    const images: Body[] = [];
    for (const body of originals) {
      const image = await imageOf(body, make);
      if (!image) return;
      images.push(image);
    }
    // Somebody may have changed or removed one of them while the kernel was at work.
    if (!originals.every((body) => store.bodies().includes(body))) return;
    const add = (bodies: Bodies) => [
      ...bodies.map((body) => (originals.includes(body) ? withoutImage(body) : body)),
      ...images,
    ];
    ctx.edit(add, { ...after, asGiven: true });
    const isMesh = images.some(({ type }, i) => type === "mesh" && originals[i]?.type !== "mesh");
    ctx.toast(isMesh ? "Přesný tvar tu zrcadlit nejde, zrcadlová kopie je proto síť." : done);
  }

  /** Undefined when nobody waits for it any more. */
  async function imageOf(body: Body, make: (body: Body) => Body): Promise<Body | undefined> {
    if (!needsExactSolid(body)) return withMirroredPaint(body, make(body));
    try {
      return await ctx.exact().mirrored(body, make(body));
    } catch (error) {
      if (!(error instanceof Refusal) || error.reason === "stopped" || error.reason === "not-loaded") throw error;
      return make(displayedMesh(ctx, body));
    }
  }

  define("mirrorX", {
    run: () =>
      attempt(async () => {
        const body = store.current();
        if (!body) return;
        await mirror([body], (part) => mirroredCopy(part, nameOfMirrored(part)), {
          select: "added",
          frame: true,
          done: body.mirrorX ? SPLIT : "Vytvořena zrcadlová kopie podle osy X",
        });
      }),
  });
  button("multi-mirror").onclick = () =>
    void attempt(async () => {
      const originals = store.selectedBodies().filter((body) => !body.locked);
      const count = originals.length;
      if (!count || store.bodies().length + count > MAX_BODIES) return;
      await mirror(originals, (body) => mirroredCopy(body), {
        select: "also-added",
        frame: true,
        done: `Zrcadleno dílů: ${count}`,
      });
    });
  button("mod-apply-mirror").onclick = () =>
    void attempt(async () => {
      const body = store.current();
      if (!body?.mirrorX) return;
      await mirror([body], (part) => mirroredCopy(part), { select: "added", done: SPLIT });
    });
}

/** An exact part as a mesh of the surface that is shown of it. */
function displayedMesh(ctx: EditorContext, body: Body): Body {
  const mesh = ctx.meshOf(body.id);
  if (!mesh || mesh.userData.pending) throw new Refusal("Počkej na načtení geometrie dílu.");
  const position = cornersOf(mesh.userData.surface, mesh.scale.toArray());
  const copy = meshBody({ position }, body);
  const faceColors = isPainted(body) ? carriedPaint(paintOf(mesh), copy, 0.01) : undefined;
  return changed(copy, { smooth: true, faceColors });
}
