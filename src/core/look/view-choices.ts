/** What the 3D view can be set to, in the order in which menus and keys offer it. */
export type Labels = readonly (readonly [key: string, label: string])[];

export const SHADINGS: Labels = [
  ["wire", "Drát"],
  ["solid", "Plné"],
  ["material", "Materiál"],
  ["clay", "Hlína"],
  ["metal", "Kov"],
];
export const COLOR_MODES: Labels = [
  ["part", "Barva dílu"],
  ["random", "Náhodně"],
  ["single", "Jednotná"],
];
export const TEXTURES: Labels = [
  ["none", "Bez textury"],
  ["layers", "Tiskové vrstvy"],
  ["carbon", "Karbon"],
  ["wood", "Dřevo"],
  ["brushed", "Broušený kov"],
  ["checker", "Šachovnice"],
];
