import type { CommandName } from "../commands.ts";

/** The keys are fixed texts: they name the defaults, whatever the person has chosen since. */
export type MenuEntry = readonly [label: string, keys: string, command: CommandName];

/** Every menu with its entries, in groups that lines separate. */
export const MENUS: readonly (readonly [title: string, groups: readonly (readonly MenuEntry[])[]])[] = [
  [
    "Soubor",
    [
      [
        ["Nový projekt", "", "newProject"],
        ["Uložit", "Ctrl+S", "save"],
        ["Přejmenovat projekt", "", "renameProject"],
        ["Uložené verze", "", "savedVersions"],
      ],
      [
        ["Import STL / STEP", "Ctrl+I", "importModel"],
        ["Export…", "Ctrl+E", "exportModel"],
        ["Stáhnout zálohu projektu", "", "downloadBackup"],
        ["Otevřít zálohu projektu…", "", "openBackup"],
        ["Parametry projektu…", "", "parameters"],
        ["Komentáře k modelu", "", "comments"],
        ["Technický výkres (PDF, DXF)…", "", "drawing"],
        ["Sdílet projekt odkazem…", "", "share"],
        ["Otevřít sdílený odkaz…", "", "openShared"],
        ["Účet a přihlášení…", "", "account"],
      ],
      [
        ["Uložit díly do Knihovny", "", "saveToLibrary"],
        ["Vložit z Knihovny", "", "insertFromLibrary"],
      ],
      [["Zpět na projekty", "Esc", "projects"]],
    ],
  ],
  [
    "Úpravy",
    [
      [
        ["Zpět", "Ctrl+Z", "undo"],
        ["Vpřed", "Ctrl+Shift+Z", "redo"],
      ],
      [
        ["Duplikovat", "Ctrl+D", "duplicate"],
        ["Smazat", "Del", "remove"],
        ["Zrcadlit podle X", "", "mirrorX"],
        ["Na podložku", "End", "toBed"],
        ["Na střed X/Z", "", "toCentre"],
        ["Otočit o +90°", "", "turn90"],
      ],
      [
        ["Spojit / odečíst díly", "", "combine"],
        ["Vícenásobný výběr", "", "tickSeveral"],
      ],
    ],
  ],
  [
    "Zobrazit",
    [
      [
        ["Zobrazení: Drát", "Z", "shadeWire"],
        ["Zobrazení: Plné", "", "shadeSolid"],
        ["Zobrazení: Materiál", "", "shadeMaterial"],
        ["Zobrazení: Hlína", "", "shadeClay"],
        ["Zobrazení: Kov", "", "shadeMetal"],
        ["Rentgen (průhledné díly)", "Alt+Z", "xray"],
        ["Obrysy hran", "", "edges"],
        ["Stíny", "", "shadows"],
        ["Analýza převisů", "", "overhang"],
        ["Mřížka", "", "grid"],
        ["Osa symetrie", "", "symmetry"],
        ["Kóty rozměrů", "", "dimensions"],
        ["Gizmo (šipky)", "", "gizmo"],
      ],
      [
        ["Pohled zepředu", "Num 1", "front"],
        ["Pohled z boku", "Num 3", "side"],
        ["Pohled shora", "Num 7", "top"],
        ["Izometrický pohled", "Num 0", "iso"],
        ["Ortografický / perspektiva", "Num 5", "ortho"],
        ["Vycentrovat", "F", "fit"],
      ],
      [
        ["Jen vybraný díl", "Num /", "solo"],
        ["Zobrazit všechny díly", "Alt+H", "showAll"],
      ],
      [
        ["Panel objektů", "Ctrl+T", "leftPane"],
        ["Panel vlastností", "N", "rightPane"],
      ],
    ],
  ],
  [
    "Vložit",
    [
      [
        ["Kvádr", "", "addBox"],
        ["Válec", "", "addCylinder"],
        ["Koule", "", "addSphere"],
        ["Kužel", "", "addCone"],
        ["Další tvary a parametry…", "Shift+A", "moreShapes"],
      ],
      [
        ["Skica → 3D", "", "sketch"],
        ["Trubka po křivce", "", "tube"],
        ["Import STL / STEP", "Ctrl+I", "importModel"],
        ["Díl z fotky", "", "photoPart"],
        ["Podklad (obrázek)", "", "underlay"],
        ["Z Knihovny", "", "insertFromLibrary"],
      ],
    ],
  ],
  [
    "Nástroje",
    [
      [
        ["Kontrola kolizí (překryvy dílů)", "", "collisions"],
        ["Vyzkoušet pohyb (kloub)…", "", "motion"],
      ],
      [
        ["Úprava sítě (body, hrany, plochy)", "Tab", "editMesh"],
        ["Tvarování štětcem", "B", "sculpt"],
        ["Malování ploch", "P", "paint"],
        ["Měření", "M", "measure"],
      ],
      [
        ["Díra", "H", "hole"],
        ["Řez rovinou", "K", "cut"],
        ["Text na plochu", "T", "textOnFace"],
        ["Zaoblit hrany", "", "fillet"],
        ["Srazit hrany", "", "chamfer"],
        ["Dutý plášť", "", "hollow"],
        ["Rozmnožit do řady / kruhu", "", "pattern"],
      ],
      [["Vzorek vůlí pro tiskárnu", "", "clearanceTest"]],
    ],
  ],
  [
    "Nápověda",
    [
      [
        ["Nahlásit problém…", "", "reportProblem"],
        ["Prohlídka pro začátečníky", "", "tour"],
        ["Lekce krok za krokem…", "", "lessons"],
        ["Bubliny s nápovědou u kurzoru", "", "tips"],
      ],
      [
        ["Klávesové zkratky", "?", "shortcuts"],
        ["Změnit klávesové zkratky…", "", "keySettings"],
        ["Průvodce a Wiki", "F1", "wiki"],
        ["Nastavení", "", "settings"],
      ],
    ],
  ],
];
