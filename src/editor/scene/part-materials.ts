import { type Material, MeshStandardMaterial } from "three";
import { createMatCapTexture } from "../../core/look/mat-cap.ts";
import { isMatCap, type MatCap } from "../../core/model/preferences.ts";
import type { ViewOptions } from "../editor-interface.ts";
import { type PartLook, shadedMaterial } from "./viewport-shading.ts";

/** Parts that look the same share one material. */
export interface PartMaterials {
  material(view: ViewOptions, part: PartLook): Material;
  /** For surfaces that carry the colours of the overhang view. */
  analysed(wireframe: boolean): Material;
  /** Ends a round of asking, and releases what has not been asked for since the round before. */
  sweep(): void;
}

export function createPartMaterials(): PartMaterials {
  const made = new Map<string, Material>();
  const matCaps = new Map<string, ReturnType<typeof createMatCapTexture>>();
  let asked = new Set<string>();
  let before = new Set<string>();

  function shared(key: string, make: () => Material): Material {
    asked.add(key);
    const material = made.get(key) ?? make();
    made.set(key, material);
    return material;
  }
  function matCap(kind: MatCap) {
    const texture = matCaps.get(kind) ?? createMatCapTexture(kind);
    matCaps.set(kind, texture);
    return texture;
  }
  return {
    material(view, part) {
      const { shading, xray, colorBy, texture, layer } = view;
      const look = { ...part, id: colorBy === "random" ? part.id : "" };
      return shared(JSON.stringify([shading, xray, colorBy, texture, layer, look]), () =>
        shadedMaterial(view, part, isMatCap(shading) ? matCap(shading) : undefined),
      );
    },
    analysed: (wireframe) =>
      shared(
        `analysed ${wireframe}`,
        () => new MeshStandardMaterial({ vertexColors: true, roughness: 0.42, metalness: 0.06, wireframe }),
      ),
    sweep() {
      // One round of grace: the shader of a material that is drawn again in another colour needs no new compilation.
      for (const [key, material] of made) {
        if (asked.has(key) || before.has(key)) continue;
        material.dispose();
        made.delete(key);
      }
      before = asked;
      asked = new Set();
    },
  };
}
