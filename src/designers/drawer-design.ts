/** The drawer organiser in the configurator: under its fields a plan of the drawer, in which trays are joined and divided. */
import { strToU8, zipSync } from "fflate";
import { binaryStl } from "../core/geometry/binary-stl.ts";
import { madeField } from "../core/platform/controls.ts";
import { button, byId, input, make, showFields } from "../core/platform/elements.ts";
import { download } from "../core/platform/files.ts";
import { type DesignTemplate, defineDesign } from "./design-template.ts";
import {
  type Drawer,
  drawerPlan,
  mergedTray,
  placedTrays,
  replacedTrays,
  singleTrays,
  splitTray,
  type Tray,
  trayName,
  trayParts,
} from "./drawer-layout.ts";
import { printerPositions, type ShownPart } from "./shown-part.ts";

interface DrawerDesign {
  readonly design: DesignTemplate;
  /** A file for every tray, and the plan. */
  exportPack(parts: readonly ShownPart[]): void;
}

export function setupDrawerDesign(): DrawerDesign {
  const grid = byId("drawer-grid");
  const merge = button("drawer-merge");
  const split = button("drawer-split");
  const options = { height: input("tray-height"), across: input("tray-across"), down: input("tray-down") };
  let trays: readonly Tray[] = [];
  /** At most two, in the order in which they were chosen. */
  let selected: readonly Tray[] = [];
  /** The drawer of the last build. */
  let drawer: Drawer | undefined;
  const made = madeField<readonly Tray[]>("design-form", "trays", (next) => setTrays(next, []));

  function setTrays(next: readonly Tray[], chosen: readonly Tray[]) {
    trays = next;
    selected = chosen;
    grid.replaceChildren(...trays.map(trayButton));
    showSelection();
  }

  function trayButton(tray: Tray, index: number): HTMLButtonElement {
    const { x, z, w, d } = tray;
    const place = make("button", "", trayName(index));
    place.style.gridArea = `${z + 1} / ${x + 1} / span ${d} / span ${w}`;
    place.onclick = () => select(trays[index]!);
    return place;
  }

  function select(tray: Tray) {
    if (selected.includes(tray)) selected = selected.filter((other) => other !== tray);
    else selected = selected.length === 1 ? [...selected, tray] : [tray];
    showSelection();
  }

  const union = () => {
    const [first, second] = selected;
    return first && second && mergedTray(first, second);
  };

  function showSelection() {
    trays.forEach((tray, i) => {
      (grid.children[i] as HTMLElement).ariaPressed = String(selected.includes(tray));
    });
    const [only, second] = selected;
    const single = second ? undefined : only;
    merge.disabled = !union();
    split.disabled = !single || single.w * single.d === 1;
    showFields("tray-options", Boolean(single));
    if (!single) return;
    for (const [key, field] of Object.entries(options)) field.value = String(single[key as keyof typeof options]);
  }

  merge.onclick = () => {
    const tray = union();
    if (!tray) return;
    setTrays(replacedTrays(trays, selected, [tray]), [tray]);
    made.change(trays);
  };
  split.onclick = () => {
    const [tray] = selected;
    if (!tray) return;
    setTrays(replacedTrays(trays, [tray], splitTray(tray)), []);
    made.change(trays);
  };
  byId("tray-options").oninput = () => {
    const [old] = selected;
    if (!old) return;
    const { height, across, down } = options;
    const tray = { ...old, height: height.valueAsNumber, across: across.valueAsNumber, down: down.valueAsNumber };
    trays = trays.map((other) => (other === old ? tray : other));
    selected = [tray];
    made.change(trays);
  };

  return {
    design: defineDesign({
      name: "Organizér do zásuvky",
      fields: [
        ["width", "Vnitřní šířka zásuvky (mm)", 240, 40, 900],
        ["depth", "Vnitřní hloubka zásuvky (mm)", 180, 40, 900],
        ["cols", "Počet sloupců", 2, 1, 5, 1],
        ["rows", "Počet řad", 2, 1, 5, 1],
        ["gap", "Mezera mezi miskami a u stěny (mm)", 1, 0.1, 5],
        ["wall", "Tloušťka stěn a dna (mm)", 2, 1, 6],
      ],
      build(next) {
        const isNewGrid = drawer?.cols !== next.cols || drawer.rows !== next.rows;
        drawer = next;
        if (isNewGrid) {
          const fresh = singleTrays(next.cols, next.rows);
          setTrays(fresh, fresh.slice(0, 1));
          made.begin(fresh);
        }
        return trayParts(trays, next);
      },
    }),
    exportPack(parts) {
      if (!drawer) return;
      const files = parts.map((tray) => {
        const alone = { ...tray, pos: [0, tray.pos[1], 0] as const };
        return [`${tray.name}.stl`, binaryStl([printerPositions(alone)])] as const;
      });
      const plan = strToU8(drawerPlan(placedTrays(trays, drawer), drawer));
      const pack = zipSync({ ...Object.fromEntries(files), "Planek.svg": plan }, { level: 3 });
      download(pack, "Organizer-do-zasuvky.zip", "application/zip");
    },
  };
}
