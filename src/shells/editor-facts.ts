/** What the editor shows right now, read in one place; every surface of the shells is drawn from this record alone. */
import { byId } from "../core/platform/elements.ts";
import { on } from "../core/platform/page-events.ts";
import type { ViewState } from "../editor/editor-interface.ts";
import type { SelectionState } from "../editor/tools-interface.ts";

/**
 * "select" stands for a gizmo that is switched off; the other three are modes of its bar.
 */
export type GizmoTool = "select" | "translate" | "rotate" | "scale";

/**
 * Facts are compared with `===`, so a new field should be a plain value or an object that is
 * replaced only when it changes.
 */
export interface EditorFacts extends SelectionState {
  /** What the mouse does with the selected part. */
  readonly tool: GizmoTool;
  /** What the gizmo's own bar says of its steps and its axes. */
  readonly snapLabel: string;
  readonly isSnapping: boolean;
  readonly axesLabel: string;
  readonly hasOwnAxes: boolean;
  readonly isMeasuring: boolean;
  readonly isPainting: boolean;
  /** What the measurement says; empty while nobody measures. */
  readonly measured: string;
  readonly name: string;
  readonly sizes: string;
  /**
   * The text as the page shows it, not a number.
   */
  readonly partCount: string;
  readonly saved: string;
  /** Empty until the editor has announced its view. */
  readonly view: Partial<ViewState>;
}

/**
 * Stands until the first selection event; later events are laid over it, so a field they leave out
 * keeps its value.
 */
const NOTHING: SelectionState = {
  mode: "body",
  edges: 0,
  face: false,
  body: false,
  busy: false,
  mesh: false,
  params: false,
  parametric: false,
  exact: false,
  resizable: false,
};

export interface EditorWatch {
  current(): EditorFacts;
  /** Calls `draw` whenever one of the facts has changed. */
  follow(draw: (facts: EditorFacts) => void): void;
}

/**
 * Joins what events announce with what the controls on the page show. The listeners and observers
 * are never removed, so one watch is meant to last as long as the page.
 */
export function watchEditor(): EditorWatch {
  const followers: ((facts: EditorFacts) => void)[] = [];
  let selection = NOTHING;
  let view: Partial<ViewState> = {};
  let measured = "";
  // What the followers got last; while it is undefined, the first update reaches them in any case.
  let drawn: EditorFacts | undefined;

  const read = (): EditorFacts => ({
    ...selection,
    tool: gizmoTool(),
    snapLabel: textOf("gizmo-snap"),
    isSnapping: isPressed("gizmo-snap"),
    axesLabel: textOf("gizmo-space"),
    hasOwnAxes: isPressed("gizmo-space"),
    isMeasuring: isPressed("measure-mode"),
    isPainting: isPressed("paint-mode"),
    measured,
    name: field("body-name") || "Díl",
    sizes: sizes(),
    partCount: textOf("count"),
    saved: textOf("saved"),
    view,
  });
  function update(): void {
    const next = read();
    const keys = Object.keys(next) as (keyof EditorFacts)[];
    if (drawn && keys.every((key) => next[key] === drawn?.[key])) return;
    // Set before the followers run, so that one of them causing another update does not draw the
    // same facts again.
    drawn = next;
    for (const draw of followers) draw(next);
  }

  on("trelmo:selection", (next) => {
    selection = { ...selection, ...next };
    update();
  });
  on("trelmo:view-state", (next) => {
    // Replaced as a whole, unlike the selection; a new object counts as a change even with equal
    // contents.
    view = next ?? {};
    update();
  });
  on("trelmo:measure-status", (text) => {
    measured = text;
    update();
  });
  // One call for everything that changed in a turn.
  const changes = new MutationObserver((records) => {
    const properties = byId("properties");
    // Hiding or showing the properties decides about `body` even when no selection event comes.
    if (records.some(({ target }) => target === properties)) selection = { ...selection, body: !properties.hidden };
    update();
  });
  changes.observe(byId("properties"), { attributeFilter: ["hidden"] });
  for (const id of ["gizmo-bar", "view-gizmo", "measure-mode", "paint-mode", "count", "saved"]) {
    changes.observe(byId(id), {
      childList: true,
      characterData: true,
      subtree: true,
      attributeFilter: ["aria-pressed"],
    });
  }
  // Typing changes no attribute or node that the observer could see. A value set by script raises
  // no input event either and is noticed only at the next update.
  byId("properties").addEventListener("input", update);

  // `follow` does not call `draw` at once; a first drawing can take its facts from `current`,
  // which reads the page afresh.
  return { current: read, follow: (draw) => void followers.push(draw) };
}

/**
 * A missing element counts as not pressed, and the two readers below answer an empty text for it.
 */
const isPressed = (id: string) => document.getElementById(id)?.ariaPressed === "true";
const textOf = (id: string) => document.getElementById(id)?.textContent?.trim() ?? "";
const field = (id: string) => (document.getElementById(id) as HTMLInputElement | null)?.value ?? "";

function gizmoTool(): GizmoTool {
  // Comes first, because a mode in the bar may still be marked as pressed while the gizmo is off.
  if (document.getElementById("view-gizmo")?.ariaPressed === "false") return "select";
  const mode = document.querySelector<HTMLElement>('#gizmo-bar [data-gizmo-mode][aria-pressed="true"]');
  return (mode?.dataset.gizmoMode as GizmoTool | undefined) ?? "translate";
}

function sizes(): string {
  const values = [...document.querySelectorAll<HTMLInputElement>("#dimensions input")].map(({ value }) => value);
  // Inputs of 20, 30 and 10 give "20 × 30 × 10 mm"; with one of them empty the whole text is
  // empty.
  return values.length === 3 && values.every(Boolean) ? `${values.join(" × ")} mm` : "";
}
