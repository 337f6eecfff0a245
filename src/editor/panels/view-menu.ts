/*
 * Connects the view settings, the cameras and the stage with the buttons, commands and page events
 * that change them. Most changes pass through `set`, which writes the wanted values, stores them,
 * brings the page in line with `apply` and then tells other listeners with `announce`. The
 * wireframe and surface buttons change the settings directly and call `apply` themselves. Nothing
 * is cached here: `state` is put together anew from the settings, the cameras and the store at
 * each call.
 */
import { SHADINGS, TEXTURES } from "../../core/look/view-choices.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { button, byId, select } from "../../core/platform/elements.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import type { EditorContext } from "../editor-context.ts";
import type { ViewState } from "../editor-interface.ts";
import type { Cameras } from "../scene/cameras.ts";
import type { Stage } from "../scene/stage.ts";
import { type Surface, type ViewSettings, viewState } from "../state/view-options.ts";

interface ViewMenuHost {
  readonly view: ViewSettings;
  readonly cameras: Cameras;
  readonly stage: Stage;
  /** Shows the 3D view from this side. */
  lookFrom(direction: Vec3): void;
  /** Frames the whole model, or what a preview shows of it, from where the camera is. */
  fit(): void;
  resize(): void;
}

interface ViewMenu {
  /** Brings light, guides and buttons in line with the view settings. */
  apply(): void;
  /** Tells other rooms how the model is looked at. */
  announce(): void;
  state(): ViewState;
}

/**
 * The keys must match the data-shading values of the surface buttons, since a click looks up its
 * message here.
 */
const SURFACES: Readonly<Record<Surface, string>> = {
  standard: "Standardní barvy a materiály",
  clay: "Povrch MatCap: Hlína",
  metal: "Povrch MatCap: Kov",
};

/**
 * One on/off setting behind a common face, wherever its value is kept, so that turn can treat them
 * alike.
 */
interface Switch {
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

  // Reads and writes the field of `view` at each call, so a change made elsewhere is seen too.
  const flag = (field: "wireframe" | "overhang" | "grid" | "symmetry", says?: Switch["says"]): Switch => ({
    isOn: () => view[field],
    set: (on) => {
      view[field] = on;
    },
    ...(says && { says }),
  });
  const wireframe = flag("wireframe", ["Drátový pohled zapnutý", "Plný pohled"]);
  const overhang = flag("overhang", ["Analýza převisů (>45°) a tenkých stěn zapnuta", "Analýza tisku vypnuta"]);
  const grid = flag("grid");
  const symmetry = flag("symmetry", ["Osa symetrie X = 0 zapnuta", "Osa symetrie skryta"]);
  // The cameras hold this value, not `view`, which is why state asks them for it separately.
  const ortho: Switch = {
    isOn: cameras.isOrtho,
    set: cameras.setOrtho,
    says: ["Ortografický pohled (Ortho — bez zkreslení)", "Perspektivní pohled"],
  };

  /** Only a real change is said. */
  function turn(item: Switch, on: boolean | undefined): void {
    // Undefined means that the caller did not mention this switch, so a partial request leaves it
    // alone.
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
    button("view-wireframe").ariaPressed = String(wireframe.isOn());
    for (const choice of surfaces) choice.ariaPressed = String(choice.dataset.shading === view.surface);
    button("view-material").ariaPressed = String(current.shading === "material");
    // A select given a value without an option would show blank, so an unknown texture appears as
    // "none".
    textures.value = TEXTURES.some(([key]) => key === current.texture) ? current.texture : "none";
    ctx.refresh();
  }

  const state = () => viewState(view, cameras.isOrtho(), ctx.store.soloMode());
  const announce = () => raise("trelmo:view-state", state());

  // Takes any part of the view state; what is left out stays. Storing comes after all changes, and
  // announcing comes last, so listeners get the finished state.
  function set(wanted: Partial<Omit<ViewState, "solo">>): void {
    if (wanted.shading) view.setShading(wanted.shading);
    view.setOptions(wanted);
    turn(overhang, wanted.overhang);
    turn(grid, wanted.grid);
    turn(symmetry, wanted.symmetry);
    turn(ortho, wanted.ortho);
    // Compared first, so that an unchanged value does not store, switch the stage and resize for
    // nothing.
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

  const from = (direction: Vec3) => ({ run: () => host.lookFrom(direction) });
  define("iso", from([1, 0.85, 1]));
  define("top", from([0, 1, 0.001]));
  define("front", from([0, 0, 1]));
  define("side", from([1, 0, 0]));
  define("fit", { run: host.fit });

  // Being on is judged by the current shading, so choosing one of these turns the others off by
  // itself.
  const shade = (shading: string) => ({
    isOn: () => view.current().shading === shading,
    run: () => set({ shading }),
  });
  define("shadeWire", shade("wire"));
  define("shadeSolid", shade("solid"));
  define("shadeMaterial", shade("material"));
  define("shadeClay", shade("clay"));
  define("shadeMetal", shade("metal"));
  define("nextShading", { run: () => set({ shading: shadingAfter(view.current().shading) }) });

  // The value is read when the command runs: with the grid shown, "grid" calls set({ grid: false
  // }).
  const option = (name: "xray" | "edges" | "shadows" | "overhang" | "grid" | "symmetry" | "ortho") => ({
    isOn: () => state()[name],
    run: () => set({ [name]: !state()[name] }),
  });
  define("xray", option("xray"));
  define("edges", option("edges"));
  define("shadows", option("shadows"));
  define("overhang", option("overhang"));
  define("grid", option("grid"));
  define("symmetry", option("symmetry"));
  define("ortho", option("ortho"));
  button("view-wireframe").onclick = () => {
    // This does not pass through set, so apply has to be called here to update the button and the
    // scene.
    turn(wireframe, !wireframe.isOn());
    apply();
  };
  for (const choice of surfaces) {
    choice.onclick = () => {
      view.surface = choice.dataset.shading as Surface;
      apply();
      ctx.toast(SURFACES[view.surface]);
    };
  }
  // From any shading other than "material" this goes to "material"; a second click gives "solid",
  // not the shading before.
  button("view-material").onclick = () =>
    set({ shading: view.current().shading === "material" ? "solid" : "material" });
  textures.onchange = () => set({ texture: textures.value });
  on("trelmo:view-set", set);
  // Lets a listener that missed earlier announcements ask for the present state.
  on("trelmo:view-request", announce);

  return { apply, announce, state };
}

/** The shadings in turn; from an unknown one the first. */
function shadingAfter(shading: string): string {
  // A missing key gives -1 + 1 = 0, the first entry. The last key gives an index past the end,
  // which the fallback below turns into the first as well.
  const next = SHADINGS.findIndex(([key]) => key === shading) + 1;
  return (SHADINGS[next] ?? SHADINGS[0])?.[0] ?? "solid";
}
