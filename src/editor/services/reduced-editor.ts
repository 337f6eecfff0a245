/*
 * Gives the application an editor without a 3D view. It first changes the page, showing a notice,
 * disabling controls and hiding the view elements, and then returns an object whose methods do
 * nothing or give empty or failing answers.
 */
import { byId } from "../../core/platform/elements.ts";
import type { ReducedEditor } from "../editor-interface.ts";
import { EMPTY_STATE } from "../state/empty-state.ts";

/**
 * A bare join puts commas between the entries, which makes one selector list; the buttons named in
 * :not stay usable.
 */
const NEEDS_3D = [
  "#create-block button:not(#comments-open, #add-underlay, [data-import-stl])",
  "#objects-block button",
  "[data-workshop-view]",
  "#add-first-part",
  "#viewport-move",
  "#hole-add",
  "#duplicate",
  "#remove",
  "#undo",
  "#redo",
  "#header-export",
  "#header-print",
].join();

/** What is left when the browser offers no WebGL: projects can still be kept, saved and shared. */
export function reducedEditor(): ReducedEditor {
  byId("loading").textContent =
    "3D zobrazení není dostupné. Otevři aplikaci v prohlížeči s podporou WebGL. Své projekty můžeš dál zálohovat.";
  for (const control of document.querySelectorAll<HTMLButtonElement>(NEEDS_3D)) control.disabled = true;
  for (const id of ["view-cube-wrap", "view-menu"]) byId(id).hidden = true;
  const nothing = () => {};
  return {
    available: false,
    setUnderlay: nothing,
    load: nothing,
    takeOver: nothing,
    setVisible: nothing,
    thumbnail: () => null,
    setSettings: nothing,
    exportSTL: () => undefined,
    state: () => EMPTY_STATE,
    follow: nothing,
    // The error keeps zero triangles from passing for a sound model.
    inspect: () => ({ errors: ["3D zobrazení není dostupné."], warnings: [], dimensions: [0, 0, 0], triangles: 0 }),
  };
}
