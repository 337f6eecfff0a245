import type { CommandName } from "../commands.ts";
import type { Binding } from "./key-map.ts";

export interface CommandBinding extends Binding {
  readonly command: CommandName;
}

const binding = (id: string, label: string, key: string, command: CommandName): CommandBinding => ({
  id,
  label,
  key,
  command,
});

/** Every command whose key can be chosen, by its stored name. Of two with the same key the first one has it. */
export const BINDINGS: readonly CommandBinding[] = [
  binding("select", "Nástroj Vybrat", "V", "select"),
  binding("translate", "Nástroj Posun", "G", "translate"),
  binding("rotate", "Nástroj Otočit", "R", "rotate"),
  binding("scale", "Nástroj Měřítko", "S", "scale"),
  binding("addPart", "Přidat díl", "Shift+A", "addPart"),
  binding("pickBody", "Vybírat celé díly", "1", "pickBody"),
  binding("pickFace", "Vybírat plochy", "2", "pickFace"),
  binding("pickEdge", "Vybírat hrany", "3", "pickEdge"),
  binding("pickVert", "Vybírat body (úprava sítě)", "4", "pickVertex"),
  binding("mesh", "Úprava sítě", "Tab", "editMesh"),
  binding("sculpt", "Štětce (tvarování)", "B", "sculpt"),
  binding("paint", "Malování ploch", "P", "paint"),
  binding("measure", "Měření", "M", "measure"),
  binding("hole", "Díra", "H", "hole"),
  binding("cut", "Řez rovinou", "K", "cut"),
  binding("text", "Text na plochu", "T", "textOnFace"),
  binding("ground", "Položit na podložku", "End", "toBed"),
  binding("fit", "Vycentrovat pohled", "F", "fit"),
  binding("shading", "Přepnout zobrazení", "Z", "nextShading"),
  binding("xray", "Rentgen", "Alt+Z", "xray"),
  binding("showAll", "Ukázat všechny díly", "Alt+H", "showAll"),
  binding("rightPanel", "Skrýt / ukázat panel vpravo", "N", "rightPane"),
  binding("leftPanel", "Skrýt / ukázat seznam dílů", "Ctrl+T", "leftPane"),
  binding("save", "Uložit", "Ctrl+S", "save"),
  binding("export", "Export", "Ctrl+E", "exportModel"),
  binding("print", "Tisk (kontrola a slicer)", "Ctrl+P", "print"),
  binding("quote", "Cenová nabídka z modelu", "", "quote"),
  binding("import", "Vložit STL / STEP", "Ctrl+I", "importModel"),
  binding("help", "Klávesové zkratky", "?", "shortcuts"),
  binding("wiki", "Průvodce a Wiki", "F1", "wiki"),
];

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
