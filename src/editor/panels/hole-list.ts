/*
 * Lists the holes of the current part and removes one by handing the remaining ones to editHoles.
 * Each refresh builds the rows anew, and each row remembers the body and the hole it was drawn
 * from, so refresh has to follow a change of the part or of the kernel's busy state.
 */
import { holesOf, isProfiled } from "../../core/model/through-holes.ts";
import type { Body, Hole } from "../../core/model/types.ts";
import { attempt } from "../../core/platform/attempt.ts";
import { byId, make } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";
import { editHoles } from "../state/edit-holes.ts";

/** The through holes of the selected part, each with a way to fill it again. */
export function setupHoleList(ctx: EditorContext): { refresh(): void } {
  const list = byId("holes");

  function fill(body: Body, hole: Hole): void {
    // Compares by identity, not by size and place, so of two equal holes only the pressed one
    // goes.
    const holes = holesOf(body).filter((other) => other !== hole);
    if (isProfiled(body)) void attempt(() => editHoles(ctx, body, holes));
  }
  function row(body: Body, hole: Hole, index: number): HTMLElement {
    const { diameter, x, z } = hole;
    const element = make("div", "hole-row");
    const remove = make("button", "icon quiet", "×");
    remove.ariaLabel = `Odstranit díru ${index + 1}`;
    remove.disabled = ctx.exact().isBusy();
    remove.onclick = () => fill(body, hole);
    element.append(make("span", "", `Ø ${diameter} mm · X ${x} · Z ${z}`), remove);
    return element;
  }

  return {
    refresh() {
      const body = ctx.store.current();
      // Without a selected part the old rows stay as they are.
      if (!body) return;
      byId("legacy-holes").hidden = body.type === "mesh" || body.type === "cad";
      byId("hole-help").textContent = isProfiled(body)
        ? "Novou díru přidáš nástrojem Díra (místní osa Y, střed X/Z vůči dílu)."
        : "Novou díru přidáš nástrojem Díra.";
      list.replaceChildren(...holesOf(body).map((hole, index) => row(body, hole, index)));
    },
  };
}
