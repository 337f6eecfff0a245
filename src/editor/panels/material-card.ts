/*
 * Connects one slider per material property with the selected part. Sliders count in whole percent
 * and the model in fractions, so 60 is stored as 0.6 and multiplied back on refresh.
 */
import type { Material } from "../../core/model/types.ts";
import type { EditorContext } from "../editor-context.ts";
import { withBody } from "../state/body-edits.ts";
import { withMaterial } from "../state/modifiers.ts";
import { setupSlider } from "./slider.ts";

/** What a part without a material of its own looks like. */
const USUAL: Required<Material> = { metalness: 0.12, roughness: 0.34, emissive: 0 };
const PROPERTIES = Object.keys(USUAL) as (keyof Material)[];

export function setupMaterialCard(ctx: EditorContext): { refresh(): void } {
  const { store } = ctx;
  const sliders = PROPERTIES.map((property) => ({
    property,
    slider: setupSlider(`mat-${property}`, " %", (value) => {
      const body = store.current();
      const changed = body && withMaterial(body, { [property]: value / 100 });
      if (changed) ctx.attempt(() => void ctx.edit((bodies) => withBody(bodies, changed)));
    }),
  }));
  return {
    refresh() {
      // The part's own values come last and win; what it lacks is filled from the usual look.
      const material = { ...USUAL, ...store.current()?.material };
      // Rounding removes the rest of the floating-point product: 0.29 * 100 is slightly below 29.
      for (const { property, slider } of sliders) slider.show(Math.round(material[property] * 100));
    },
  };
}
