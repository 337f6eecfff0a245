import type { EditorContext } from "../editor-context.ts";
import { type PrimitiveType, withPrimitive } from "../state/new-bodies.ts";

/** The buttons that add a basic shape: `data-add` names it. */
export function setupAddButtons(ctx: EditorContext): void {
  for (const add of document.querySelectorAll<HTMLButtonElement>("#editor-screen [data-add]")) {
    const type = add.dataset.add as PrimitiveType;
    add.onclick = () =>
      ctx.attempt(() => {
        ctx.edit((bodies) => withPrimitive(bodies, type), { select: "added", frame: "fit", openPanel: true });
      });
  }
}
