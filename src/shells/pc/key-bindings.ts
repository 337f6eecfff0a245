import { COMMANDS, type CommandName, wordsIn } from "../../core/platform/command-table.ts";
import type { Binding } from "./key-map.ts";

export interface CommandBinding extends Binding {
  readonly command: CommandName;
}

/** Every command whose key can be chosen, by its stored name. Of two with the same key the first one has it. */
const CHOSEN: Readonly<Record<string, CommandName>> = {
  select: "select",
  translate: "translate",
  rotate: "rotate",
  scale: "scale",
  addPart: "addPart",
  pickBody: "pickBody",
  pickFace: "pickFace",
  pickEdge: "pickEdge",
  pickVert: "pickVertex",
  mesh: "editMesh",
  sculpt: "sculpt",
  paint: "paint",
  measure: "measure",
  hole: "hole",
  cut: "cut",
  text: "textOnFace",
  ground: "toBed",
  fit: "fit",
  shading: "nextShading",
  xray: "xray",
  showAll: "showAll",
  rightPanel: "rightPane",
  leftPanel: "leftPane",
  save: "save",
  export: "exportModel",
  print: "print",
  quote: "quote",
  import: "importModel",
  help: "shortcuts",
  wiki: "wiki",
};

export const BINDINGS: readonly CommandBinding[] = Object.entries(CHOSEN).map(([id, command]) => ({
  id,
  command,
  label: wordsIn("keys", command),
  key: COMMANDS[command].key ?? "",
}));

type Row = readonly [keys: string, meaning: string];

/** Keys that cannot be changed. */
export const FIXED: readonly Row[] = [
  ["Ctrl+Z / Ctrl+Shift+Z", "zpět / vpřed"],
  ["Ctrl+D", "duplikovat"],
  ["Del", "smazat"],
  ["Esc", "zrušit / zpět z plochy na díl"],
  ["Dvojklik na díl", "vybrat plochu"],
  ["Pravé tlačítko", "nabídka dílu"],
  ["Num 1 / 3 / 7 / 0", "pohled zepředu / z boku / shora / izo"],
  ["Num 5", "ortografický pohled"],
  ["Num /", "jen vybraný díl"],
];

/** What the mesh editor answers by itself. */
export const MESH_KEYS: readonly Row[] = [
  ["G / R / S", "posun / otočení / měřítko myší"],
  ["X / Y / Z", "zamknout osu"],
  ["číslo + Enter", "přesná hodnota"],
  ["E", "vytáhnout"],
  ["I", "vsadit"],
  ["B", "zkosit"],
  ["Esc", "zrušit"],
];
