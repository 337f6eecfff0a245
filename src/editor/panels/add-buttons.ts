import type { Bodies } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import type { EditorContext } from "../editor-context.ts";
import { type PrimitiveType, withPreset, withPrimitive } from "../state/new-bodies.ts";

const ADDED = { select: "added", frame: true, openPanel: true } as const;

/** What adds a basic shape, or one of the catalogue that a button names in `data-add-preset`. */
export function setupAddButtons(ctx: EditorContext): void {
  const add = (withShape: (bodies: Bodies) => Bodies) => () => ctx.attempt(() => void ctx.edit(withShape, ADDED));
  const primitive = (type: PrimitiveType) => ({ run: add((bodies) => withPrimitive(bodies, type)) });
  define("addBox", primitive("box"));
  define("addCylinder", primitive("cylinder"));
  define("addSphere", primitive("sphere"));
  define("addCone", primitive("cone"));
  for (const button of document.querySelectorAll<HTMLButtonElement>("#editor-screen [data-add-preset]")) {
    button.onclick = add((bodies) => withPreset(bodies, button.dataset.addPreset ?? ""));
  }
}
