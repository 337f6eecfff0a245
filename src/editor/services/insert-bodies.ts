import { mapped } from "../../core/model/axes.ts";
import { MAX_BODIES } from "../../core/model/limits.ts";
import { rounded } from "../../core/model/numbers.ts";
import { refuseLocked } from "../../core/model/parts.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body, Vec3 } from "../../core/model/types.ts";
import type { EditorContext } from "../editor-context.ts";
import type { BodyPoses, ModelInserts } from "../editor-interface.ts";
import { pose } from "../scene/displayed-part.ts";
import { replacePart } from "../scene/replaced-part.ts";
import { boundsOf } from "../scene/world-bounds.ts";
import { withBody } from "../state/body-edits.ts";
import { TOO_MANY_BODIES } from "../state/new-bodies.ts";
import { onBed } from "../state/transform-rules.ts";

const SHOWN = { frame: true, openPanel: true, asGiven: true } as const;

/** Puts finished bodies into the model, one undo step each. */
export function createInserts(ctx: EditorContext): ModelInserts {
  const { store } = ctx;
  function checkReady(more: number) {
    if (ctx.exact().isBusy()) throw new Refusal("Počkej na dokončení CAD výpočtu.");
    if (store.bodies().length + more > MAX_BODIES) throw new Refusal(`${TOO_MANY_BODIES}.`);
  }
  return {
    insertParts(parts) {
      checkReady(0);
      if (!parts.length) throw new Refusal("Položka je prázdná.");
      const copies = parts.map((part) => ({ ...part, id: crypto.randomUUID() }));
      const invalid = "Sestava by překročila limity projektu.";
      ctx.edit((bodies) => [...bodies, ...copies], { ...SHOWN, select: "added", invalid });
    },
    insertMesh(body) {
      checkReady(1);
      const invalid = "Vložením by projekt překročil limit 300 000 importovaných trojúhelníků.";
      ctx.edit((bodies) => [...bodies, body], { ...SHOWN, select: body, invalid });
    },
    async upsertPhotoBody(body) {
      const old = store.find(body.id);
      checkReady(old ? 0 : 1);
      const after = { ...SHOWN, select: body, invalid: "Díl obsahuje neplatnou geometrii." };
      if (!old) ctx.edit((bodies) => [...bodies, body], after);
      else if (!(await replacePart(ctx, old, [body], after))) throw new Refusal("Díl zůstal, jak byl.");
    },
  };
}

/** Trying out where a body could stand, and putting it there. */
export function createPoses(ctx: EditorContext): BodyPoses {
  const whole = (values: Vec3) => mapped(values, (value) => rounded(value, 3));
  /** A live mirror image stays where it is: it follows a pose that is kept, and not one that is tried out. */
  function show(id: string, changes?: Pick<Body, "pos" | "rot">) {
    const mesh = ctx.meshOf(id);
    if (mesh) pose([mesh], id, changes);
    ctx.redraw();
  }
  return {
    previewPose: (id, pos, rot) => show(id, { pos, rot }),
    endPreview: (id) => show(id),
    setPose(id, pos, rot) {
      const placement = { pos: whole(pos), rot: whole(rot) };
      ctx.edit((bodies) => {
        const body = ctx.store.find(id);
        return body ? withBody(bodies, { ...body, ...placement }) : bodies;
      });
    },
    standOnBed(ids) {
      ctx.edit((bodies) =>
        bodies.map((body) => {
          if (!ids.includes(body.id)) return body;
          refuseLocked(body);
          return onBed(body, boundsOf(body, ctx.meshOf(body.id)));
        }),
      );
    },
  };
}
