/*
 * Connects the sculpting, mesh editing and plane cutting tools to the open project. A tool first
 * asks its host for a surface, which comes with the body's record and scale, and later hands its
 * result to commit. Time passes between the two, so commit checks again that no CAD computation
 * runs and that the selection still fits, then replaces the part or, after sculpting, may add a
 * new one.
 */
import { SphereGeometry } from "three";
import { refuseLocked } from "../../core/model/parts.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, Vec3 } from "../../core/model/types.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import type { EditorContext } from "../editor-context.ts";
import { around, looseBox } from "../scene/bounds.ts";
import { replacePart } from "../scene/replaced-part.ts";
import { BUSY } from "../state/body-edits.ts";
import { checkRoom } from "../state/new-bodies.ts";
import type { MeshEditHost, PlaneCutHost, SculptHost, SurfaceSource } from "../tools-interface.ts";

/** Painted faces go with the surface, however far a hand has pulled it. */
const SHAPED = { openPanel: true, reach: Infinity } as const;

export function sculptHost(ctx: EditorContext): SculptHost {
  return {
    toast: ctx.toast,
    getSettings: ctx.settings,
    getPart(starter) {
      if (ctx.exact().isBusy()) throw new Refusal(BUSY);
      const body = ctx.store.current();
      if (body && !starter) return { ...unlockedSurface(ctx, body), newPart: false };
      // Room for one more part is checked before any work is done; when that attempt fails, the
      // caller gets undefined and no hull.
      return ctx.attempt(() => checkRoom(ctx.store.bodies())) ? newHull(ctx) : undefined;
    },
    async commit(sculpted, { newPart }) {
      const old = ctx.store.current();
      // A new part need not match the selection, because it is appended. Any other must carry the
      // id of the current part, which is the one to be replaced.
      if (ctx.exact().isBusy() || !(newPart || old?.id === sculpted.id)) {
        throw new Refusal("Výběr dílu se změnil. Otevři tvarování znovu.");
      }
      const invalid = "Tvarovaný díl překročil limity projektu. Vrať poslední tah a zkus úpravu zmenšit.";
      if (old && !newPart) return replacePart(ctx, old, [sculpted], { ...SHAPED, invalid });
      const after = { frame: true, openPanel: true, select: sculpted, invalid };
      return ctx.edit((bodies) => [...bodies, sculpted], after);
    },
  };
}

export function meshEditHost(ctx: EditorContext): MeshEditHost {
  return {
    toast: ctx.toast,
    getPart() {
      if (ctx.exact().isBusy()) throw new Refusal(BUSY);
      const body = ctx.store.current();
      if (!body) {
        ctx.toast("Nejdřív vyber díl.");
        return undefined;
      }
      return unlockedSurface(ctx, body);
    },
    async commit(edited, how) {
      const old = ctx.store.current();
      if (ctx.exact().isBusy() || old?.id !== edited.id) {
        throw new Refusal("Výběr dílu se změnil. Otevři úpravu sítě znovu.");
      }
      return replacePart(ctx, old, [edited], {
        ...{ ...SHAPED, ...how },
        invalid: "Upravený díl překročil limity projektu.",
      });
    },
  };
}

export const planeCutHost = (ctx: EditorContext): PlaneCutHost => ({
  toast: ctx.toast,
  current: ctx.store.current,
  // Only a mesh whose pending flag is exactly false goes on; a missing one gives undefined instead
  // of the Refusal from unlockedSurface. A locked part still throws.
  sourceMesh: (body) => (ctx.meshOf(body.id)?.userData.pending === false ? unlockedSurface(ctx, body) : undefined),
  async commit(cut, parts, { isWhole, standing }) {
    if (ctx.exact().isBusy() || !ctx.store.stillCurrent(cut)) throw new Refusal("Výběr dílu se změnil.");
    return replacePart(ctx, cut, parts, {
      invalid: "Rozříznutím by sestava překročila limity projektu.",
      standing,
      ...(isWhole && { within: 0.01 }),
    });
  },
});

function unlockedSurface(ctx: EditorContext, body: Body): SurfaceSource {
  refuseLocked(body);
  const mesh = ctx.meshOf(body.id);
  if (!mesh || mesh.userData.pending) throw new Refusal("Počkej na načtení povrchu dílu.");
  // The source is the very object that the shown mesh keeps, not a copy, so a change to it would
  // reach that mesh's data too.
  return { body, source: mesh.userData.surface, scale: mesh.scale.toArray() };
}

/** Sculpting without a selected part starts from an egg that becomes a ship's hull, beside what is there already. */
function newHull(ctx: EditorContext) {
  const model = around(ctx.meshes().map(looseBox));
  // The hull is 32 wide, so its left side lies 16 from its centre and 6 from the model: with max.x
  // at 20 the centre is at 42 and the side at 26. Half of the height 24 gives y = 12, which sets
  // the bottom at 0.
  const x = model.isEmpty() ? 0 : model.max.x + 22;
  const body = {
    id: crypto.randomUUID(),
    name: inLanguage("Trup lodi"),
    color: "#94a8bf",
    pos: [x, 12, 0],
    rot: [0, 0, 0],
  } as const;
  const scale: Vec3 = [32, 24, 108];
  return { body, source: new SphereGeometry(0.5, 40, 28), scale, newPart: true };
}
