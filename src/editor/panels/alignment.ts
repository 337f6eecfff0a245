import { AXES } from "../../core/model/axes.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import type { Body } from "../../core/model/types.ts";
import { button, byId, select } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";
import { displayedBounds } from "../scene/world-bounds.ts";
import { type Anchor, alignedBody } from "../state/transform-rules.ts";

/** Places the selected part by the box of another one; `say` tells what came of it. */
export function setupAlignment(
  ctx: EditorContext,
  commit: (body: Body, next: Body) => boolean,
  say: (text: string) => void,
): { refresh(): void } {
  const { store } = ctx;
  const section = byId("align-panel", HTMLDetailsElement);
  const target = select("align-target");
  const axes = [...section.querySelectorAll<HTMLInputElement>("[data-align-axis]")];

  function align(body: Body, other: Body): string {
    const chosen = AXES.filter((axis) => axes[axis]?.checked);
    if (!chosen.length) throw new Refusal("Vyber alespoň jednu osu.");
    const [own, its] = [body, other].map(({ id }) => displayedBounds(ctx.meshOf(id)));
    if (!own || !its) throw new Refusal("Počkej na načtení obou dílů.");
    commit(body, alignedBody(body, own, its, select("align-anchor").value as Anchor, chosen));
    return "Díl je zarovnaný.";
  }

  button("align-apply").onclick = () => {
    const body = store.current();
    const other = store.find(target.value);
    if (!body || !other || ctx.exact().isBusy()) return;
    try {
      say(align(body, other));
    } catch (error) {
      say(sentenceOf(error));
    }
  };

  /** Two hundred names would slow down every selection, so they are listed only while somebody sees them. */
  function refresh(): void {
    section.hidden = store.bodies().length < 2;
    button("align-apply").disabled = ctx.exact().isBusy();
    if (!section.open) return;
    const others = store.bodies().filter((body) => body !== store.current());
    const before = target.value;
    target.replaceChildren(...others.map(({ id, name }) => new Option(name, id, false, id === before)));
  }
  section.ontoggle = refresh;
  return { refresh };
}
