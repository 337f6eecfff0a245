/** The box in the configurator: its sizes are ordinary fields; lid, dividers, colours and sets have controls of their own. */
import { Refusal, sentenceOf } from "../core/model/refusal.ts";
import { byId, dialog, input, onPress, showFill } from "../core/platform/elements.ts";
import { download } from "../core/platform/files.ts";
import { markTabs } from "../core/platform/tabs.ts";
import { beginWork } from "../core/session/typed-work.ts";
import { type BoxOptions, boxRecipes, type LidType } from "./box-recipes.ts";
import { type DesignTemplate, defineDesign, type ValuesOf } from "./design-template.ts";
import type { Configurator } from "./own-controls.ts";
import { groupTo3MFParts, type ShownPart } from "./shown-part.ts";
import { sizeSet } from "./size-set.ts";

/**
 * The first entry of each row has to be the name of a `BoxOptions` size, because `boxOf` spreads
 * the values read under these names straight into the options.
 */
const SIZES = [
  ["width", "Šířka (mm)", 90, 10, 500],
  ["depth", "Hloubka (mm)", 60, 10, 500],
  ["height", "Výška (mm)", 35, 10, 500],
  ["wall", "Stěna a dno (mm)", 2, 1, 20],
] as const;

interface BoxDesign {
  readonly design: DesignTemplate;
  /** The controls that only a box has. */
  show(shown: boolean): void;
}

/**
 * Connects the box's controls once. The chosen lid is kept in this closure, while the other
 * options are read from the page at each build, so the preview and the size set work from the same
 * state.
 */
export function setupBoxDesign(configurator: Configurator): BoxDesign {
  const lids = [...document.querySelectorAll<HTMLButtonElement>("[data-lid]")];
  // The page has to start with this lid pressed, since the buttons are only marked on a click.
  let lidType: LidType = "snap";
  for (const lid of lids) {
    lid.onclick = () => {
      lidType = lid.dataset.lid as LidType;
      for (const other of lids) other.ariaPressed = String(other === lid);
      byId("box-hinge-note").hidden = lidType !== "hinge";
      // Comes last, so that a rebuild finds the new lid type.
      configurator.update();
    };
  }

  const tabs = [...document.querySelectorAll<HTMLElement>("[data-box-tab]")];
  function showBoxTab(name: string) {
    markTabs(tabs, ({ dataset }) => dataset.boxTab === name);
    for (const panel of document.querySelectorAll<HTMLElement>("[data-box-panel]")) {
      panel.hidden = panel.dataset.boxPanel !== name;
    }
  }
  for (const tab of tabs) tab.onclick = () => showBoxTab(tab.dataset.boxTab ?? "");

  const dividers = slider("box-dividers", "");
  const count = slider("box-set-count", "");
  const shrinking = slider("box-set-step", " %");

  // An empty clearance field reads as NaN, so it falls back to 0.3 just as a zero does.
  const boxOf = (sizes: ValuesOf<typeof SIZES>): BoxOptions => ({
    ...sizes,
    lidType,
    dividers: dividers.valueAsNumber,
    // A fit without any clearance doesn't go together once it is printed.
    clearance: input("box-clearance").valueAsNumber || 0.3,
    bodyColor: input("box-body-color").value,
    lidColor: input("box-lid-color").value,
  });

  // Builds the sizes, analyses their parts one after another in order, and downloads them as one
  // 3MF. `finish` is reached only when all of that succeeded; a failure at any step ends as a
  // sentence for the user.
  async function saveSizeSet() {
    const { readFields, analyzePart, export3MF, say } = configurator;
    const finish = beginWork(dialog("box-template"));
    say("Generuji sadu velikostí 3MF…");
    try {
      const box = boxOf(readFields() as ValuesOf<typeof SIZES>);
      // The slider holds percent and `sizeSet` takes a fraction: 15 becomes 0.15.
      const { parts, built, skipped } = sizeSet(box, count.valueAsNumber, shrinking.valueAsNumber / 100);
      if (!built) throw new Refusal("Žádnou velikost ze sady se nepodařilo sestavit.");
      const shown: ShownPart[] = [];
      for (const part of parts) shown.push(await analyzePart(part));
      // Counts the sizes that were built, not those asked for: three built out of five give
      // `Krabicka-sada-3x`.
      const name = `Krabicka-sada-${built}x`;
      download(await export3MF(groupTo3MFParts(shown), name), `${name}.3mf`, "model/3mf");
      finish();
      say(
        skipped.length
          ? `Staženo ${built} velikostí 3MF (vynechány příliš malé: ${skipped.join(", ")}).`
          : `Sada ${built} velikostí stažena jako barevný 3MF.`,
      );
    } catch (error) {
      say(sentenceOf(error));
    }
  }
  onPress("box-set-save", saveSizeSet);

  return {
    design: defineDesign({
      name: "Konfigurátor krabičky",
      fields: SIZES,
      // Sizes, dividers or a clearance that can't work make `boxRecipes` throw a Refusal, which
      // passes through to the caller.
      build: (sizes) => boxRecipes(boxOf(sizes)),
    }),
    show(shown) {
      byId("box-tabs").hidden = byId("box-shape").hidden = !shown;
      // Runs on hiding too, so the box opens on its shape tab the next time.
      showBoxTab("shape");
    },
  };
}

/** A slider with its value beside it. */
function slider(id: string, unit: string): HTMLInputElement {
  const field = input(id);
  function show() {
    byId(`${id}-shown`).textContent = `${field.value}${unit}`;
    showFill(field);
  }
  field.addEventListener("input", show);
  // The browser fires no `input` event for the starting value, so the text and the fill are set
  // once by hand. A value set from code later would need the same.
  show();
  return field;
}
