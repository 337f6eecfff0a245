import type { Axis } from "../../core/model/axes.ts";
import { byId, input } from "../../core/platform/elements.ts";
import { showValue } from "../../core/platform/number-field.ts";
import type { EditorContext } from "../editor-context.ts";
import type { Placement } from "../scene/displayed-part.ts";
import { withBody } from "../state/body-edits.ts";
import { entryText, fieldText, unitFactor } from "../state/display-units.ts";
import { limits, type Transform, transformedBody } from "../state/transform-rules.ts";

const VECTORS: readonly (readonly [id: string, what: Transform])[] = [
  ["dimensions", "size"],
  ["position", "pos"],
  ["rotation", "rot"],
];

interface VectorFields {
  refresh(): void;
  /** Shows the part's numbers with these in their place, while a hand drags it. */
  show(dragged: Partial<Placement>): void;
}

/**
 * The selected part's size, position and rotation as nine numbers. The fields stay and take new values: were they built
 * anew after each edit, the next one would lose the focus.
 */
export function setupVectorFields(ctx: EditorContext): VectorFields {
  const { store } = ctx;
  const fields = VECTORS.flatMap(([id, what]) =>
    [...byId(id).querySelectorAll("input")].map((field, axis) => ({ field, what, axis: axis as Axis })),
  );

  /** Millimetres or degrees in one unit of the field. */
  const factorOf = (what: Transform) => (what === "rot" ? 1 : unitFactor(ctx.settings().unit));
  /** Whoever is in a field steps on from its whole number, and not from the rounded one that the others show. */
  function textOf({ field, what, axis }: (typeof fields)[number], body: Placement): string {
    const value = body[what][axis] / factorOf(what);
    return field === document.activeElement ? fieldText(value) : entryText(value, ctx.settings().precision);
  }

  function enter(entry: (typeof fields)[number]): void {
    const { field, what, axis } = entry;
    const body = store.current();
    if (!body) return;
    ctx.attempt(() => {
      const proportional = input("mesh-proportional").checked;
      const value = field.valueAsNumber * factorOf(what);
      const next = transformedBody(body, { mode: what, axis, value, proportional }, ctx.settings().unit);
      if (next !== body) ctx.edit((bodies) => withBody(bodies, next), { staysOnBed: true });
    });
    const now = store.current();
    if (now) showValue(field, textOf(entry, now), true);
  }
  for (const entry of fields) {
    entry.field.onchange = () => enter(entry);
    entry.field.onfocus = entry.field.onblur = () => show({});
  }

  function show(dragged: Partial<Placement>): void {
    const body = store.current();
    if (!body) return;
    for (const entry of fields) showValue(entry.field, textOf(entry, { ...body, ...dragged }));
  }

  return {
    show,
    refresh() {
      const body = store.current();
      if (!body) return;
      const busy = ctx.exact().isBusy();
      const isShaped = body.type === "cad" || body.type === "preset";
      for (const { field, what } of fields) {
        const [min, max] = limits(body, what).map((limit) => String(limit / factorOf(what)));
        field.min = min ?? "";
        field.max = max ?? "";
        field.disabled = busy || (what === "size" && isShaped);
      }
      show({});
      for (const unit of document.querySelectorAll("[data-display-unit]")) unit.textContent = ctx.settings().unit;
      byId("cad-dimension-note").hidden = body.type !== "cad";
    },
  };
}
