/**
 * Everything that menus, keys, tools and shortcuts offer, by one name each. The shells own no editing logic: a command
 * presses a button that is on the page already, also a hidden one, or raises a page event. So it can tell whether its
 * tool is there (a command without one is not shown) and whether it is possible now.
 */
import { SHADINGS } from "../core/look/view-choices.ts";
import { readSetting } from "../core/platform/key-value.ts";
import { isAnswered, type PlainEvent, raise } from "../core/platform/page-events.ts";
import { toast } from "../core/platform/toast.ts";
import type { EditorState, GizmoTool, ViewState } from "../editor/editor-interface.ts";
import type { MeshPickMode, PickMode, SculptTool } from "../editor/tools-interface.ts";
import { isEdgeTaskOpen } from "./edge-task.ts";

export interface Command {
  /** Whether the tool behind it is part of this app. */
  exists(): boolean;
  /** Whether it can be chosen now. */
  isPossible(): boolean;
  /** Only of a command that switches something: whether that is on. */
  isOn?(): boolean;
  /** Does nothing, or says what is missing, while it isn't possible. */
  run(): void;
}

const find = (selector: string) => document.querySelector<HTMLElement>(selector);

/** Clicks the control, unless it is missing or disabled; answers whether it did. */
export function press(selector: string): boolean {
  const control = find(selector);
  if (!control || control.matches(":disabled")) return false;
  control.click();
  return true;
}

/** Presses the first of these controls that is there. */
export const pressing = (selector: string): Command => ({
  exists: () => find(selector) !== null,
  isPossible: () => find(selector)?.matches(":enabled") ?? false,
  run: () => void press(selector),
});

const raising = (event: PlainEvent): Command => ({
  exists: () => isAnswered(event),
  isPossible: () => true,
  run: () => raise(event),
});

/** The keys for deleting and copying mean all ticked parts while several are ticked; whoever shows them does the same. */
function forTicked(several: string, one: string): Command {
  const wanted = () => {
    const all = document.getElementById(several);
    return all && !all.closest("[hidden]") ? `#${several}` : `#${one}`;
  };
  return {
    exists: () => find(`#${one}`) !== null,
    isPossible: () => pressing(wanted()).isPossible(),
    run: () => void press(wanted()),
  };
}

/** Keeps the names, so that a menu or a key cannot name a command that isn't there. */
const named = <Name extends string>(commands: Readonly<Record<Name, Command>>) => commands;

export type Commands = ReturnType<typeof createCommands>;
export type CommandName = keyof Commands;

export function createCommands(facts: () => EditorState, openSculpt?: (tool: SculptTool) => void) {
  const isEditing = () => document.body.classList.contains("workspace-editor") && !isEdgeTaskOpen();
  const hasPart = () => isEditing() && Boolean(facts().body) && !facts().busy;

  const only = (when: () => boolean, command: Command): Command => {
    const isPossible = () => when() && command.isPossible();
    return { ...command, isPossible, run: () => isPossible() && command.run() };
  };
  /** Is about the open design, so nothing may happen while that is out of sight or in other hands. */
  const editing = (command: Command) => only(isEditing, command);
  const ofPart = (command: Command) => only(hasPart, command);
  /** Shows another screen, and no edge operation may be left half done. */
  const leaving = (command: Command) => only(() => !isEdgeTaskOpen(), command);
  /** Says that a part is needed instead of doing nothing. */
  const askingForPart = (tool: string, run: () => void): Command => ({
    exists: () => find(tool) !== null,
    isPossible: hasPart,
    run() {
      if (hasPart()) run();
      else if (!facts().body) toast("Nejdřív vyber díl.");
    },
  });

  const switching = (field: keyof Omit<ViewState, "solo" | "shading" | "colorBy" | "texture" | "layer">): Command => ({
    exists: () => isAnswered("trelmo:view-set"),
    isPossible: () => true,
    isOn: () => Boolean(facts().view[field]),
    run: () => raise("trelmo:view-set", { [field]: !facts().view[field] }),
  });
  const shading = (key: string): Command => ({
    exists: () => isAnswered("trelmo:view-set"),
    isPossible: () => true,
    isOn: () => facts().view.shading === key,
    run: () => raise("trelmo:view-set", { shading: key }),
  });
  const sidePane = (side: "left" | "right"): Command => ({
    exists: () => isAnswered("trelmo:pc-pane"),
    isPossible: isEditing,
    isOn: () => !document.body.classList.contains(`pc-${side}-closed`),
    run: () => raise("trelmo:pc-pane", side),
  });

  const tool = (id: GizmoTool): Command => ({
    exists: () => find("#view-gizmo") !== null,
    isPossible: isEditing,
    isOn: () => facts().tool === id && !facts().surfaceTool,
    run() {
      const { surfaceTool, tool } = facts();
      if (surfaceTool) press(`#${surfaceTool}-mode`);
      if ((tool === "select") !== (id === "select")) press("#view-gizmo");
      if (id !== "select") press(`#gizmo-bar [data-gizmo-mode="${id}"]`);
    },
  });

  const editMesh = (mode: MeshPickMode) => raise("trelmo:mesh-edit", { mode });
  /** Only an exact part's own faces and edges are picked in the view; everything else is picked in the mesh editor. */
  const picking = (mode: PickMode | "vert"): Command => ({
    ...askingForPart("[data-pick-mode]", () => {
      if (mode === "vert" || (mode !== "body" && facts().mesh)) editMesh(mode);
      else press(`[data-pick-mode="${mode}"]`);
    }),
    isOn: () => Boolean(facts().body) && facts().mode === mode,
  });
  function writeOnFace(): void {
    if (facts().mesh) {
      toast("Text jde na přesné CAD díly. U sítě použij Úpravu sítě.");
      return;
    }
    if (facts().mode !== "face") press("[data-pick-mode=face]");
    if (facts().face) press("#cad-text-face");
    else toast("Klikni na plochu, na kterou chceš text, a pak na „Text na plochu“.");
  }

  return named({
    // the project
    newProject: pressing("[data-new-project]"),
    save: pressing("#save-now"),
    renameProject: pressing("#project-rename"),
    savedVersions: editing(pressing("#recovery-open")),
    importModel: pressing('[data-import-stl="current"]'),
    exportModel: editing(pressing("#header-export")),
    print: editing(pressing("#header-print")),
    exportAndPrint: editing(pressing("#export-print-btn")),
    quote: raising("trelmo:quote"),
    downloadBackup: editing(pressing("#save")),
    openBackup: pressing("#import-project"),
    parameters: editing(raising("trelmo:params")),
    comments: editing(raising("trelmo:comments")),
    drawing: editing(raising("trelmo:drawing")),
    share: only(() => facts().bodyCount > 0, raising("trelmo:share")),
    openShared: raising("trelmo:share-open"),
    account: leaving({
      exists: () => isAnswered("trelmo:show-settings"),
      isPossible: () => true,
      run: () => raise("trelmo:show-settings", "sync"),
    }),
    saveToLibrary: pressing("#library-save-parts"),
    insertFromLibrary: leaving(pressing("#library-insert")),
    projects: leaving(pressing("#workspace-back")),

    // the parts
    undo: editing(pressing("#undo")),
    redo: editing(pressing("#redo")),
    duplicate: ofPart(forTicked("multi-duplicate", "duplicate")),
    remove: ofPart(forTicked("multi-delete", "remove")),
    mirrorX: ofPart(pressing("#mirror-x")),
    toBed: ofPart(pressing("#transform-ground")),
    toAxisX: ofPart(pressing("#transform-center-x")),
    toCentre: ofPart(pressing("#transform-center-xz")),
    turn90: ofPart(pressing("#transform-rot90")),
    combine: ofPart(pressing("#cad-boolean")),
    tickSeveral: editing(pressing("#outliner-multi")),

    // new parts
    addPart: editing(pressing("#pc-add-toggle")),
    addBox: editing(pressing('[data-add="box"]')),
    addCylinder: editing(pressing('[data-add="cylinder"]')),
    addSphere: editing(pressing('[data-add="sphere"]')),
    addCone: editing(pressing('[data-add="cone"]')),
    moreShapes: editing(pressing("#shape-open")),
    sketch: editing(pressing("#sketch-new")),
    dimensionedShape: editing(pressing("#poly-sketch-open")),
    revolve: editing(pressing("#revolve-open")),
    loft: editing(pressing("#loft-open")),
    tube: editing(pressing("#tube-open")),
    photoPart: editing(pressing("#editor-photo")),
    underlay: editing(pressing("#add-underlay")),
    fasteners: editing(pressing("#fasteners-open")),
    clearanceTest: pressing("#tolerance-open"),

    // how the model is looked at
    shadeWire: shading("wire"),
    shadeSolid: shading("solid"),
    shadeMaterial: shading("material"),
    shadeClay: shading("clay"),
    shadeMetal: shading("metal"),
    nextShading: {
      exists: () => isAnswered("trelmo:view-set"),
      isPossible: () => true,
      run: () => raise("trelmo:view-set", { shading: shadingAfter(facts().view.shading) }),
    },
    xray: switching("xray"),
    edges: switching("edges"),
    shadows: switching("shadows"),
    overhang: switching("overhang"),
    grid: switching("grid"),
    symmetry: switching("symmetry"),
    ortho: switching("ortho"),
    dimensions: pressing("#model-dimensions-toggle"),
    gizmo: pressing("#view-gizmo"),
    front: pressing("#front"),
    side: pressing("#side"),
    top: pressing("#top"),
    iso: pressing("#iso"),
    fit: pressing("#fit"),
    solo: editing(pressing("#outliner-solo")),
    showAll: editing(pressing("#outliner-show-all")),
    leftPane: sidePane("left"),
    rightPane: sidePane("right"),

    // tools of the mouse
    select: tool("select"),
    translate: tool("translate"),
    rotate: tool("rotate"),
    scale: tool("scale"),
    pickBody: picking("body"),
    pickFace: picking("face"),
    pickEdge: picking("edge"),
    pickVertex: picking("vert"),
    measure: editing({ ...pressing("#measure-mode"), isOn: () => facts().surfaceTool === "measure" }),
    paint: ofPart({ ...pressing("#paint-mode"), isOn: () => facts().surfaceTool === "paint" }),

    // tools for the selected part
    collisions: editing(raising("trelmo:collisions")),
    motion: ofPart(raising("trelmo:motion")),
    editMesh: askingForPart("#mesh-edit-dialog", () => editMesh("face")),
    sculpt: ofPart({
      exists: () => find("#sculpt-dialog") !== null,
      isPossible: () => true,
      run: () => openSculpt?.("raise"),
    }),
    hole: ofPart(pressing("#hole-add")),
    cut: ofPart(raising("trelmo:cut-plane")),
    textOnFace: askingForPart("#cad-text-face", writeOnFace),
    fillet: ofPart(pressing("#cad-fillet")),
    chamfer: ofPart(pressing("#cad-chamfer")),
    hollow: ofPart(pressing("#mod-shell-apply")),
    pattern: ofPart(pressing("#pattern-open")),
    measureTask: ofPart(pressing("#property-measure")),
    colourTask: ofPart(pressing("#property-color")),

    // help and settings
    reportProblem: raising("trelmo:report-problem"),
    tour: editing(raising("trelmo:pc-tour")),
    lessons: raising("trelmo:lessons"),
    tips: { ...raising("trelmo:pc-tips"), isOn: () => readSetting("trelmo-pc-tips") !== "0" },
    shortcuts: raising("trelmo:pc-shortcuts"),
    keySettings: leaving(raising("trelmo:pc-key-settings")),
    wiki: leaving(pressing('[data-nav="wiki"]')),
    settings: leaving(pressing('[data-nav="settings"]')),
  });
}

/** The shadings in turn; from an unknown one the first. */
function shadingAfter(shading: string | undefined): string {
  const next = SHADINGS.findIndex(([key]) => key === shading) + 1;
  return (SHADINGS[next] ?? SHADINGS[0])?.[0] ?? "solid";
}
