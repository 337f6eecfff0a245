import { type Material, MeshMatcapMaterial, MeshStandardMaterial, type Texture } from "three";
import type { Material as BodyMaterial } from "../../core/model/types.ts";
import type { ViewOptions } from "../editor-interface.ts";
import { addTexture } from "./surface-textures.ts";

/** What of a part decides its look, besides the view. */
export interface PartLook {
  readonly id: string;
  readonly color: string;
  /** The geometry carries the colours of painted faces. */
  readonly painted: boolean;
  /** The exact surface is still being computed. */
  readonly pending: boolean;
  readonly reference: boolean;
  readonly material?: BodyMaterial | undefined;
}

/** `matCap` is the picture of a clay or metal sphere, in the views that cover everything with it. */
export function shadedMaterial(view: ViewOptions, part: PartLook, matCap?: Texture): Material {
  const { pending, reference, painted } = part;
  const wire = view.shading === "wire" || pending;
  const xray = view.xray && !pending;
  const common = {
    color: painted ? "#ffffff" : baseColor(view, part),
    vertexColors: painted,
    transparent: wire || xray || reference,
    opacity: pending ? 0.3 : reference ? 0.25 : xray ? 0.38 : wire ? 0.72 : 1,
    depthWrite: !xray,
    // Outlines lie in the surfaces that they bound, and would show through in dashes only.
    polygonOffset: true,
    polygonOffsetFactor: 1,
    polygonOffsetUnits: 1,
  };
  if (matCap && !pending) {
    // The picture has a colour of its own; only an explicit colour mode tints it.
    const color = view.colorBy === "part" ? "#ffffff" : common.color;
    return new MeshMatcapMaterial({ ...common, color, matcap: matCap });
  }
  const emissive = part.material?.emissive ?? 0;
  const studio = view.shading === "material";
  const material = new MeshStandardMaterial({
    ...common,
    roughness: part.material?.roughness ?? (studio ? 0.45 : 0.34),
    metalness: part.material?.metalness ?? 0.12,
    emissive: emissive > 0 ? part.color : "#000000",
    emissiveIntensity: emissive * 1.5,
    envMapIntensity: studio ? 1 : 0,
    wireframe: wire,
  });
  if (!wire) addTexture(material, view.texture, view.layer);
  return material;
}

function baseColor(view: ViewOptions, part: PartLook): string {
  if (view.colorBy === "random") return randomColor(part.id);
  return view.colorBy === "single" ? "#b8c2cc" : part.color;
}

/** A colour that depends on the part's id alone, so the part keeps it. */
function randomColor(id: string): string {
  let hash = 2166136261;
  for (let i = 0; i < id.length; i++) hash = Math.imul(hash ^ id.charCodeAt(i), 16777619);
  return `hsl(${(hash >>> 0) % 360}, 55%, 58%)`;
}
