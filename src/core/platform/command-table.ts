/**
 * Everything that the app offers in more than one place, by name: what it is called, its sign, its key, and what it needs.
 * Buttons (`data-command`), menus, keys, the tool rail and the quick-tool shelf hold the name alone; the room that does the
 * work says how with `define`. Without that no menu shows it.
 */

/**
 * Each means the ones before it, too.
 * - `leaving`: another screen may be shown, as no operation on edges is half done
 * - `design`: the open design is in sight
 * - `rest`: nothing is being computed
 * - `part`: a part is selected
 */
export type Need = "leaving" | "design" | "rest" | "part";

/** Places with wordings of their own: the key list, rails, the quick-tool shelf, the menu of the right button, "Vložit". */
export type Place = "keys" | "rail" | "shelf" | "context" | "insert";

interface CommandWords extends Partial<Record<Place, string>> {
  readonly label: string;
  /**
   * The key that it comes with; `command-keys.ts` knows the one in force. It answers to the key once it stands in
   * `shells/pc/key-bindings.ts`, where a person can choose another one, or among the fixed keys there and in
   * `shells/editor-keys.ts`.
   */
  readonly key?: string;
  /** On the quick-tool shelf. */
  readonly sign?: string;
  /** On the rails of a PC: its name in `icons.css`. */
  readonly icon?: string;
  readonly needs?: Need;
  /** Who asks for it without a part is told to select one. */
  readonly asksForPart?: true;
}

const TABLE = {
  // The project
  newProject: { label: "Nový projekt" },
  save: { label: "Uložit", key: "Ctrl+S" },
  renameProject: { label: "Přejmenovat projekt" },
  savedVersions: { label: "Uložené verze", needs: "design" },
  importModel: {
    label: "Import STL / STEP",
    keys: "Vložit STL / STEP",
    shelf: "Import STL",
    sign: "⇧",
    key: "Ctrl+I",
  },
  exportModel: { label: "Export…", keys: "Export", shelf: "Export", sign: "⇩", key: "Ctrl+E", needs: "design" },
  print: { label: "Tisk (kontrola a slicer)", shelf: "Tisk (kontrola)", sign: "🖨", key: "Ctrl+P", needs: "design" },
  quote: { label: "Cenová nabídka z modelu", shelf: "Cenová nabídka", sign: "💰", needs: "design" },
  downloadBackup: { label: "Stáhnout zálohu projektu" },
  openBackup: { label: "Otevřít zálohu projektu…" },
  parameters: { label: "Parametry projektu…", shelf: "Parametry", sign: "🔢", needs: "design" },
  comments: { label: "Komentáře k modelu", shelf: "Komentáře", sign: "💬", needs: "design" },
  drawing: { label: "Technický výkres (PDF, DXF)…", shelf: "Výkres", sign: "📐", needs: "design" },
  share: { label: "Sdílet projekt odkazem…", shelf: "Sdílet odkazem", sign: "🔗" },
  openShared: { label: "Otevřít sdílený odkaz…" },
  account: { label: "Účet a přihlášení…", needs: "leaving" },
  saveToLibrary: { label: "Uložit díly do Knihovny", context: "Uložit do Knihovny" },
  insertFromLibrary: { label: "Vložit z Knihovny", insert: "Z Knihovny", needs: "leaving" },
  projects: { label: "Zpět na projekty", key: "Esc", needs: "leaving" },

  // The parts
  undo: { label: "Zpět", key: "Ctrl+Z", needs: "rest" },
  redo: { label: "Vpřed", key: "Ctrl+Shift+Z", needs: "rest" },
  duplicate: { label: "Duplikovat", shelf: "Kopie dílu", sign: "⧉", key: "Ctrl+D", needs: "part" },
  remove: { label: "Smazat", key: "Del", needs: "part" },
  duplicateOne: { label: "Kopie", needs: "part" },
  removeOne: { label: "Smazat", needs: "part" },
  mirrorX: { label: "Zrcadlit podle X", shelf: "Zrcadlit X", sign: "⇄", needs: "part" },
  toBed: { label: "Na podložku", keys: "Položit na podložku", sign: "⤓", key: "End", needs: "part" },
  toAxisX: { label: "Na osu X", sign: "⌖", needs: "part" },
  toCentre: { label: "Na střed X/Z", sign: "⊞", needs: "part" },
  turn90: { label: "Otočit o +90°", shelf: "Otočit +90°", sign: "↻", needs: "part" },
  resetTurn: { label: "↺ Nulovat úhel", needs: "part" },
  combine: { label: "Spojit / odečíst díly", shelf: "Spojit / odečíst", sign: "⊕", needs: "part" },
  tickSeveral: { label: "Vícenásobný výběr", needs: "design" },

  // New parts
  addPart: { label: "Přidat díl", context: "Další tvary…", key: "Shift+A", needs: "design" },
  addBox: { label: "Kvádr", context: "Přidat: Kvádr", sign: "▱", needs: "rest" },
  addCylinder: { label: "Válec", context: "Přidat: Válec", sign: "▥", needs: "rest" },
  addSphere: { label: "Koule", context: "Přidat: Koule", needs: "rest" },
  addCone: { label: "Kužel", context: "Přidat: Kužel", needs: "rest" },
  moreShapes: { label: "Další tvary a parametry…", key: "Shift+A", needs: "design" },
  sketch: { label: "Skica → 3D", shelf: "Skica", sign: "✎", needs: "rest" },
  dimensionedShape: { label: "Tvar s kótami", sign: "✏️", needs: "design" },
  revolve: { label: "Rotační díl", sign: "🏺", needs: "design" },
  loft: { label: "Přechod (loft)", sign: "🔺", needs: "design" },
  tube: { label: "Trubka po křivce", needs: "design" },
  photoPart: { label: "Díl z fotky", sign: "◎", needs: "design" },
  underlay: { label: "Podklad (obrázek)", shelf: "Podklad", sign: "▧", needs: "design" },
  fasteners: { label: "Šroub a matice", sign: "🔩", needs: "design" },
  clearanceTest: { label: "Vzorek vůlí pro tiskárnu" },

  // How the model is looked at
  shadeWire: { label: "Zobrazení: Drát", key: "Z" },
  shadeSolid: { label: "Zobrazení: Plné" },
  shadeMaterial: { label: "Zobrazení: Materiál" },
  shadeClay: { label: "Zobrazení: Hlína" },
  shadeMetal: { label: "Zobrazení: Kov" },
  nextShading: { label: "Přepnout zobrazení", key: "Z" },
  xray: { label: "Rentgen (průhledné díly)", keys: "Rentgen", key: "Alt+Z" },
  edges: { label: "Obrysy hran" },
  shadows: { label: "Stíny" },
  overhang: { label: "Analýza převisů" },
  grid: { label: "Mřížka" },
  symmetry: { label: "Osa symetrie" },
  dimensions: { label: "Kóty rozměrů" },
  gizmo: { label: "Gizmo (šipky)" },
  front: { label: "Pohled zepředu", key: "Num 1" },
  side: { label: "Pohled z boku", key: "Num 3" },
  top: { label: "Pohled shora", key: "Num 7" },
  iso: { label: "Izometrický pohled", key: "Num 0" },
  ortho: { label: "Ortografický / perspektiva", key: "Num 5" },
  fit: { label: "Vycentrovat", keys: "Vycentrovat pohled", sign: "⊡", key: "F" },
  solo: { label: "Jen vybraný díl", context: "Jen tento díl", key: "Num /", needs: "design" },
  showAll: { label: "Zobrazit všechny díly", keys: "Ukázat všechny díly", key: "Alt+H", needs: "design" },
  leftPane: { label: "Panel objektů", keys: "Skrýt / ukázat seznam dílů", key: "Ctrl+T", needs: "design" },
  rightPane: { label: "Panel vlastností", keys: "Skrýt / ukázat panel vpravo", key: "N", needs: "design" },

  // What the mouse does
  select: { label: "Nástroj Vybrat", rail: "Vybrat", icon: "select", key: "V", needs: "design" },
  translate: { label: "Nástroj Posun", rail: "Posun", icon: "move", key: "G", needs: "design" },
  rotate: { label: "Nástroj Otočit", rail: "Otočit", icon: "rotate", key: "R", needs: "design" },
  scale: { label: "Nástroj Měřítko", rail: "Měřítko", icon: "scale", key: "S", needs: "design" },
  gizmoStep: { label: "Přichytávání (Snap)", needs: "design" },
  gizmoAxes: { label: "Světové nebo lokální osy", needs: "design" },
  pickBody: {
    label: "Vybírat celé díly",
    rail: "Objekt",
    icon: "pick-object",
    key: "1",
    needs: "part",
    asksForPart: true,
  },
  pickFace: {
    label: "Vybírat plochy",
    rail: "Plocha",
    icon: "pick-face",
    key: "2",
    needs: "part",
    asksForPart: true,
  },
  pickEdge: { label: "Vybírat hrany", rail: "Hrana", icon: "pick-edge", key: "3", needs: "part", asksForPart: true },
  pickVertex: {
    label: "Vybírat body (úprava sítě)",
    rail: "Bod",
    icon: "pick-point",
    key: "4",
    needs: "part",
    asksForPart: true,
  },
  measure: { label: "Měření", rail: "Měřit", icon: "measure", key: "M", needs: "design" },
  paint: { label: "Malování ploch", rail: "Malovat", icon: "paint", key: "P", needs: "part" },

  // Work on the selected part
  collisions: { label: "Kontrola kolizí (překryvy dílů)", shelf: "Kontrola kolizí", sign: "⚠", needs: "design" },
  motion: { label: "Vyzkoušet pohyb (kloub)…", shelf: "Vyzkoušet pohyb", sign: "↻", needs: "part" },
  editMesh: {
    label: "Úprava sítě (body, hrany, plochy)",
    keys: "Úprava sítě",
    rail: "Síť",
    shelf: "Upravit síť",
    context: "Upravit síť",
    sign: "◇",
    icon: "mesh",
    key: "Tab",
    needs: "part",
    asksForPart: true,
  },
  sculpt: {
    label: "Tvarování štětcem",
    keys: "Štětce (tvarování)",
    rail: "Štětce",
    context: "Tvarovat štětcem",
    icon: "sculpt",
    key: "B",
    needs: "part",
  },
  hole: { label: "Díra", sign: "◎", icon: "hole", key: "H", needs: "part" },
  cut: { label: "Řez rovinou", rail: "Řez", sign: "◫", icon: "cut", key: "K", needs: "part" },
  textOnFace: { label: "Text na plochu", rail: "Text", icon: "text", key: "T", needs: "part", asksForPart: true },
  sketchOnFace: { label: "Skica na ploše", needs: "part" },
  pocket: { label: "Kapsa / výřez", needs: "part" },
  holeInFace: { label: "Průchozí díra", needs: "part" },
  hollowFromFace: { label: "Skořepina", needs: "part" },
  draft: { label: "Úkos", needs: "part" },
  fillet: { label: "Zaoblit hrany", sign: "◜", needs: "part" },
  chamfer: { label: "Srazit hrany", sign: "◩", needs: "part" },
  hollow: { label: "Dutý plášť", needs: "part" },
  pattern: { label: "Rozmnožit do řady / kruhu", shelf: "Rozmnožit díl", sign: "▦", needs: "part" },
  editShape: { label: "Upravit parametry tvaru", needs: "part" },

  // The phone's sheet with the properties of the selected part
  sizeTask: { label: "Rozměry", needs: "part" },
  moveTask: { label: "Posun", needs: "part" },
  turnTask: { label: "Otočit", needs: "part" },
  colourTask: { label: "Barvy", sign: "◐", needs: "part" },
  shapeTask: { label: "Tvar a díry", needs: "part" },
  moreTask: { label: "Další úpravy", needs: "part" },
  measureTask: { label: "Měření a podklad", shelf: "Měření", sign: "⌁", needs: "part" },

  // Help and settings
  reportProblem: { label: "Nahlásit problém…", shelf: "Nahlásit problém", sign: "🐞" },
  tour: { label: "Prohlídka pro začátečníky", needs: "design" },
  lessons: { label: "Lekce krok za krokem…" },
  tips: { label: "Bubliny s nápovědou u kurzoru" },
  shortcuts: { label: "Klávesové zkratky", key: "?" },
  keySettings: { label: "Změnit klávesové zkratky…", needs: "leaving" },
  wiki: { label: "Průvodce a Wiki", key: "F1", needs: "leaving" },
  settings: { label: "Nastavení", needs: "leaving" },
} as const satisfies Readonly<Record<string, CommandWords>>;

export type CommandName = keyof typeof TABLE;

export const COMMANDS: Readonly<Record<CommandName, CommandWords>> = TABLE;

export const wordsIn = (place: Place, name: CommandName): string => COMMANDS[name][place] ?? COMMANDS[name].label;
