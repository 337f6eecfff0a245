import type { Bodies } from "../../core/model/types.ts";
import type { EditorContext } from "../editor-context.ts";
import { type PrimitiveType, withPreset, withPrimitive } from "../state/new-bodies.ts";

const ADDED = { select: "added", frame: "fit", openPanel: true } as const;

/** The buttons that add a basic shape or one of the catalogue: `data-add` and `data-add-preset` name it. */
export function setupAddButtons(ctx: EditorContext): void {
  function follow(name: "add" | "add-preset", withShape: (bodies: Bodies, shape: string) => Bodies): void {
    for (const button of document.querySelectorAll<HTMLButtonElement>(`#editor-screen [data-${name}]`)) {
      const shape = button.getAttribute(`data-${name}`) ?? "";
      button.onclick = () => ctx.attempt(() => void ctx.edit((bodies) => withShape(bodies, shape), ADDED));
    }
  }
  follow("add", (bodies, type) => withPrimitive(bodies, type as PrimitiveType));
  follow("add-preset", withPreset);
}
