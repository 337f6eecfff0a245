/** Everything that the view can be set to. Each control shows what the editor answers, not what was asked for. */
import { COLOR_MODES, type Labels, SHADINGS, TEXTURES } from "../../core/look/view-choices.ts";
import { button, byId, input, make } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import type { EditorState, ViewState } from "../../editor/editor-interface.ts";
import { toggleFloating } from "./floating-panels.ts";

const CHOICES = { shading: SHADINGS, colorBy: COLOR_MODES, texture: TEXTURES } satisfies Partial<
  Record<keyof ViewState, Labels>
>;
const DEFAULT_LAYER = 0.2;

export function setupViewBar(): (state: EditorState) => void {
  const panel = byId("pc-view-pop");
  const toggle = button("pc-view-toggle");
  toggle.onclick = () => toggleFloating(panel, toggle);

  for (const [field, labels] of Object.entries(CHOICES)) {
    const choices = labels.map(([value, label]) => {
      const choice = make("button", "", label);
      Object.assign(choice.dataset, { viewKey: field, viewValue: value });
      choice.onclick = () => raise("trelmo:view-set", { [field]: value });
      return choice;
    });
    panel.querySelector(`[data-view-choice="${field}"]`)?.replaceChildren(...choices);
  }
  const choices = [...panel.querySelectorAll<HTMLElement>("[data-view-key]")];
  const checks = [...panel.querySelectorAll<HTMLInputElement>("[data-view-check]")];
  for (const check of checks) {
    check.onchange = () => raise("trelmo:view-set", { [check.dataset.viewCheck ?? ""]: check.checked });
  }
  const layer = input("pc-layer");
  layer.onchange = () => raise("trelmo:view-set", { layer: layer.valueAsNumber || DEFAULT_LAYER });

  let shown: EditorState["view"] | undefined;
  return ({ view }) => {
    if (view === shown) return;
    shown = view;
    const fields = new Map<string | undefined, unknown>(Object.entries(view));
    for (const choice of choices) {
      choice.ariaPressed = String(fields.get(choice.dataset.viewKey) === choice.dataset.viewValue);
    }
    for (const check of checks) check.checked = Boolean(fields.get(check.dataset.viewCheck));
    byId("pc-layer-field").hidden = view.texture !== "layers";
    if (document.activeElement !== layer) layer.value = String(view.layer ?? DEFAULT_LAYER);
  };
}
