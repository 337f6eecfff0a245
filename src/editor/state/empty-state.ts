import type { EditorState } from "../editor-interface.ts";
import { DEFAULT_VIEW } from "./view-options.ts";

/** What is true while there is no project, or no 3D view that could show one. */
export const EMPTY_STATE: EditorState = {
  body: undefined,
  bodyCount: 0,
  size: "",
  unit: "mm",
  mode: "body",
  edges: 0,
  face: false,
  busy: false,
  mesh: false,
  params: false,
  parametric: false,
  exact: false,
  resizable: false,
  tool: "select",
  snap: 0,
  axes: "world",
  surfaceTool: undefined,
  measured: "",
  is3D: false,
  view: { ...DEFAULT_VIEW, lowPower: true, overhang: false, grid: false, ortho: false, symmetry: false, solo: false },
};
