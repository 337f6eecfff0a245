import { TEXTURES } from "../../core/look/view-choices.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { button, byId, select } from "../../core/platform/elements.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";
import type { ViewState } from "../editor-interface.ts";
import type { Cameras } from "../scene/cameras.ts";
import type { Stage } from "../scene/stage.ts";
import { type Surface, type ViewSettings, viewState } from "../state/view-options.ts";

export interface ViewMenuHost {
  readonly view: ViewSettings;
  readonly cameras: Cameras;
  readonly stage: Stage;
  /** Shows the 3D view from this side. */
  lookFrom(direction: Vec3): void;
  /** Frames the whole model, or what a preview shows of it, from where the camera is. */
  fit(): void;
  resize(): void;
}

export interface ViewMenu {
  /** Brings light, guides and buttons in line with the view settings. */
  apply(): void;
  /** Tells other rooms how the model is looked at. */
  announce(): void;
  state(): ViewState;
}

const DIRECTIONS: readonly (readonly [button: string, from: Vec3])[] = [
  ["iso", [1, 0.85, 1]],
  ["top", [0, 1, 0.001]],
  ["front", [0, 0, 1]],
  ["side", [1, 0, 0]],
];

const SURFACES = new Map<Surface, string>([
  ["standard", "Standardní barvy a materiály"],
  ["clay", "Povrch MatCap: Hlína"],
  ["metal", "Povrch MatCap: Kov"],
]);

interface Switch {
  readonly button: string;
  isOn(): boolean;
  set(on: boolean): void;
  /** What is said when it goes on and off. */
  readonly says?: readonly [on: string, off: string];
}

/** The menu "Pohled", and the page events by which other rooms read and set the view. */
export function setupViewMenu(ctx: EditorContext, host: ViewMenuHost): ViewMenu {
  const { view, cameras, stage } = host;
  const surfaces = [...byId("view-shading").querySelectorAll<HTMLButtonElement>("[data-shading]")];
  const textures = select("view-texture");
  textures.replaceChildren(...TEXTURES.map(([key, label]) => new Option(label, key)));

  const flag = (id: string, field: "wireframe" | "overhang" | "grid" | "symmetry", says?: Switch["says"]): Switch => ({
    button: id,
    isOn: () => view[field],
    set: (on) => {
      view[field] = on;
    },
    ...(says && { says }),
  });
  const wireframe = flag("view-wireframe", "wireframe", ["Drátový pohled zapnutý", "Plný pohled"]);
  const overhang = flag("view-overhang", "overhang", [
    "Analýza převisů (>45°) a tenkých stěn zapnuta",
    "Analýza tisku vypnuta",
  ]);
  const grid = flag("view-grid", "grid");
  const symmetry = flag("view-symmetry-axis", "symmetry", ["Osa symetrie X = 0 zapnuta", "Osa symetrie skryta"]);
  const ortho: Switch = {
    button: "view-ortho",
    isOn: cameras.isOrtho,
    set: cameras.setOrtho,
    says: ["Ortografický pohled (Ortho — bez zkreslení)", "Perspektivní pohled"],
  };
  const switches = [wireframe, overhang, grid, symmetry, ortho];

  /** Only a real change is said. */
  function turn(item: Switch, on: boolean | undefined): void {
    if (on === undefined || on === item.isOn()) return;
    item.set(on);
    const text = item.says?.[on ? 0 : 1];
    if (text) ctx.toast(text);
  }

  function apply(): void {
    const current = view.current();
    stage.light(current, view.lowPower);
    stage.bed.grid.visible = view.grid;
    byId("grid-note").hidden = !view.grid;
    stage.bed.symmetryGuide.visible = view.symmetry;
    for (const item of switches) button(item.button).ariaPressed = String(item.isOn());
    for (const choice of surfaces) choice.ariaPressed = String(choice.dataset.shading === view.surface);
    button("view-material").ariaPressed = String(current.shading === "material");
    button("view-xray").ariaPressed = String(current.xray);
    textures.value = TEXTURES.some(([key]) => key === current.texture) ? current.texture : "none";
    ctx.refresh();
  }

  const state = () => viewState(view, cameras.isOrtho(), ctx.store.soloMode());
  const announce = () => raise("trelmo:view-state", state());

  function set(wanted: Partial<Omit<ViewState, "solo">>): void {
    if (wanted.shading) view.setShading(wanted.shading);
    view.setOptions(wanted);
    turn(overhang, wanted.overhang);
    turn(grid, wanted.grid);
    turn(symmetry, wanted.symmetry);
    turn(ortho, wanted.ortho);
    if (wanted.lowPower !== undefined && wanted.lowPower !== view.lowPower) {
      view.lowPower = wanted.lowPower;
      view.storeLowPower();
      stage.setLowPower(view.lowPower);
      host.resize();
    }
    view.store();
    apply();
    announce();
  }

  for (const [id, from] of DIRECTIONS) {
    button(id).onclick = () => host.lookFrom(from);
  }
  button("fit").onclick = host.fit;
  for (const item of switches) {
    button(item.button).onclick = () => {
      turn(item, !item.isOn());
      apply();
    };
  }
  for (const choice of surfaces) {
    choice.onclick = () => {
      view.surface = choice.dataset.shading as Surface;
      apply();
      ctx.toast(SURFACES.get(view.surface) ?? "");
    };
  }
  button("view-material").onclick = () =>
    set({ shading: view.current().shading === "material" ? "solid" : "material" });
  button("view-xray").onclick = () => set({ xray: !view.current().xray });
  textures.onchange = () => set({ texture: textures.value });
  on("trelmo:view-set", set);
  on("trelmo:view-request", announce);

  return { apply, announce, state };
}
