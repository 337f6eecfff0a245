import { isMatCap, type Preferences } from "../../core/model/preferences.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readFields, readSetting, writeSetting } from "../../core/platform/key-value.ts";
import type { ViewOptions, ViewState } from "../editor-interface.ts";

export const DEFAULT_VIEW: ViewOptions = Object.freeze({
  shading: "solid",
  xray: false,
  shadows: true,
  edges: false,
  colorBy: "part",
  texture: "none",
  layer: 0.2,
});

/** What covers the parts whatever shading is chosen underneath: the plain colours, or a picture of clay or metal. */
export type Surface = Preferences["shading"];

const VIEW_KEY = "trelmo-view-v1";
const FIELDS = Object.keys(DEFAULT_VIEW) as (keyof ViewOptions)[];

/** How the model is looked at. Nothing here draws; whoever changes it refreshes the scene. */
export interface ViewSettings {
  /** The options with the shading that three switches decide together: wires first, then clay or metal. */
  current(): ViewOptions;
  setShading(shading: string): void;
  /** Takes the fields that are there, except the shading. */
  setOptions(options: Partial<ViewOptions>): void;
  wireframe: boolean;
  surface: Surface;
  overhang: boolean;
  grid: boolean;
  symmetry: boolean;
  lowPower: boolean;
  store(): void;
  storeLowPower(): void;
}

export function createViewSettings(suggestsLowPower: () => boolean): ViewSettings {
  let options = storedOptions();
  const settings: ViewSettings = {
    wireframe: false,
    surface: "standard",
    overhang: false,
    grid: true,
    symmetry: false,
    lowPower: storedLowPower() ?? suggestsLowPower(),
    current() {
      const covered = settings.surface === "standard" ? options.shading : settings.surface;
      return { ...options, shading: settings.wireframe ? "wire" : covered };
    },
    setShading(shading) {
      settings.wireframe = shading === "wire";
      settings.surface = isMatCap(shading) ? shading : "standard";
      if (shading === "solid" || shading === "material") options = { ...options, shading };
    },
    setOptions(changed) {
      options = { ...withKnownFields(options, changed), shading: options.shading };
    },
    store: () => writeSetting(VIEW_KEY, JSON.stringify(settings.current())),
    storeLowPower: () => writeSetting(DEVICE_SETTINGS.lowPower, settings.lowPower ? "1" : "0"),
  };
  return settings;
}

export function viewState(settings: ViewSettings, ortho: boolean, solo: boolean): ViewState {
  const { lowPower, overhang, grid, symmetry } = settings;
  return { ...settings.current(), lowPower, overhang, grid, ortho, symmetry, solo };
}

function withKnownFields(options: ViewOptions, changed: object): ViewOptions {
  const given = FIELDS.filter((field) => Object.hasOwn(changed, field));
  return { ...options, ...Object.fromEntries(given.map((field) => [field, (changed as ViewOptions)[field]])) };
}

function storedOptions(): ViewOptions {
  const options = withKnownFields(DEFAULT_VIEW, readFields(VIEW_KEY));
  return { ...options, shading: options.shading === "material" ? "material" : "solid" };
}

function storedLowPower(): boolean | undefined {
  const stored = readSetting(DEVICE_SETTINGS.lowPower);
  return stored === null ? undefined : stored === "1";
}
