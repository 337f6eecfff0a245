/** What bends, repeats or tints a part without touching its own shape. Whatever is off leaves the record. */
import { hasLiveMods } from "../../core/model/mods-schema.ts";
import type { ArrayModifier, Body, LiveMods, Material } from "../../core/model/types.ts";
import { changed } from "./body-edits.ts";

/** The part with some of its live modifiers changed. */
export function withMods(body: Body, patch: LiveMods): Body {
  const all = Object.entries({ ...body.mods, ...patch });
  const mods: LiveMods = Object.fromEntries(all.filter((each) => hasLiveMods(Object.fromEntries([each]))));
  return changed(body, { mods: hasLiveMods(mods) ? mods : undefined });
}

/** A row as it was typed. Copies that would all stand in one place stand side by side. */
export function arrayFor({ size }: Body, { count, dx = 0, dy = 0, dz = 0 }: ArrayModifier): ArrayModifier {
  const copies = Math.min(20, Math.max(1, Math.round(count || 1)));
  const isPile = copies > 1 && !dx && !dy && !dz;
  return { count: copies, dx: isPile ? Math.round(size[0] * 12) / 10 : dx, dy, dz };
}

/** Narrower or wider at the top, by a share of the width. */
export function withTaper(body: Body, share: number): Body {
  const taper = Math.min(0.85, Math.max(-0.85, share));
  return changed(body, { taper: Math.abs(taper) < 0.001 ? undefined : taper });
}

export const withMaterial = (body: Body, material: Material): Body => ({
  ...body,
  material: { ...body.material, ...material },
});
