import type { CommandName, Place } from "../../core/platform/command-table.ts";

export type MenuGroups = readonly (readonly CommandName[])[];

/** Every menu with its commands, in groups that lines separate. */
export const MENUS: readonly (readonly [title: string, groups: MenuGroups, place?: Place])[] = [
  [
    "Soubor",
    [
      ["newProject", "save", "renameProject", "savedVersions"],
      [
        "importModel",
        "exportModel",
        "downloadBackup",
        "openBackup",
        "parameters",
        "comments",
        "drawing",
        "share",
        "openShared",
        "account",
      ],
      ["saveToLibrary", "insertFromLibrary"],
      ["projects"],
    ],
  ],
  [
    "Úpravy",
    [
      ["undo", "redo"],
      ["duplicate", "remove", "mirrorX", "toBed", "toCentre", "turn90"],
      ["combine", "tickSeveral"],
    ],
  ],
  [
    "Zobrazit",
    [
      [
        "shadeWire",
        "shadeSolid",
        "shadeMaterial",
        "shadeClay",
        "shadeMetal",
        "xray",
        "edges",
        "shadows",
        "overhang",
        "grid",
        "symmetry",
        "dimensions",
        "gizmo",
      ],
      ["front", "side", "top", "iso", "ortho", "fit"],
      ["solo", "showAll"],
      ["leftPane", "rightPane"],
    ],
  ],
  [
    "Vložit",
    [
      ["addBox", "addCylinder", "addSphere", "addCone", "moreShapes"],
      ["sketch", "tube", "importModel", "photoPart", "underlay", "insertFromLibrary"],
    ],
    "insert",
  ],
  [
    "Nástroje",
    [
      ["collisions", "motion"],
      ["editMesh", "sculpt", "paint", "measure"],
      ["hole", "cut", "textOnFace", "fillet", "chamfer", "hollow", "pattern"],
      ["clearanceTest"],
    ],
  ],
  [
    "Nápověda",
    [
      ["reportProblem", "tour", "lessons", "tips"],
      ["shortcuts", "keySettings", "wiki", "settings"],
    ],
  ],
];

/** What the right mouse button offers on a part, and beside all parts. */
export const FOR_PART: MenuGroups = [
  ["duplicate", "mirrorX", "toBed", "editMesh", "sculpt", "solo"],
  ["saveToLibrary", "remove"],
];
export const WITHOUT_PART: MenuGroups = [["addBox", "addCylinder", "addSphere", "addCone", "addPart", "importModel"]];
