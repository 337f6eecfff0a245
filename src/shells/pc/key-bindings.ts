import { COMMANDS, type CommandName, wordsIn } from "../../core/platform/command-table.ts";
import { type Binding, bindingOf, type KeyMap } from "./key-map.ts";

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

/** The key that is shown beside a command, empty for none. One whose key can't be chosen loses it to whatever it is given to. */
export function keyInForce(map: KeyMap, command: CommandName): string {
  const own = BINDINGS.find((binding) => binding.command === command);
  const key = (own && map.get(own.id)) ?? COMMANDS[command].key ?? "";
  const rightful = own ?? BINDINGS.find((binding) => binding.key === key);
  return bindingOf(BINDINGS, map, key) === rightful ? key : "";
}

/** Keys that cannot be changed, by their place on the keypad: without its lock it gives arrows instead of digits. */
export const KEYPAD = new Map<string, CommandName>([
  ["Numpad5", "ortho"],
  ["NumpadDivide", "solo"],
]);
/** The same, unless Ctrl or Alt is held. */
export const KEYPAD_VIEWS = new Map<string, CommandName>([
  ["Numpad1", "front"],
  ["Numpad3", "side"],
  ["Numpad7", "top"],
  ["Numpad0", "iso"],
  ["NumpadDecimal", "fit"],
]);

/** Keys as they are written, or those of some commands. */
export type KeyRow = readonly [keys: string | readonly CommandName[], meaning: string];

/** Keys that cannot be changed, as they are listed. Those of commands may have been given to others. */
export const FIXED: readonly KeyRow[] = [
  [["undo", "redo"], "zpět / vpřed"],
  [["duplicate"], "duplikovat"],
  [["remove"], "smazat"],
  ["Esc", "zrušit / zpět z plochy na díl"],
  ["Dvojklik na díl", "vybrat plochu"],
  ["Pravé tlačítko", "nabídka dílu"],
  ["Num 1 / 3 / 7 / 0", "pohled zepředu / z boku / shora / izo"],
  ["Num 5", "ortografický pohled"],
  ["Num /", "jen vybraný díl"],
];

/** What the mesh editor answers by itself. */
export const MESH_KEYS: readonly KeyRow[] = [
  ["G / R / S", "posun / otočení / měřítko myší"],
  ["X / Y / Z", "zamknout osu"],
  ["číslo + Enter", "přesná hodnota"],
  ["E", "vytáhnout"],
  ["I", "vsadit"],
  ["B", "zkosit"],
  ["Esc", "zrušit"],
];
