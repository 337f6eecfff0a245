/** The form for a new line of the stock. */

import { catalogValue, colorHex, colors, isHexColor } from "../../core/model/filament-catalog.ts";
import { MATERIALS, PLA } from "../../core/model/materials.ts";
import { usualCost } from "../../core/model/money.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { knownFinish } from "../../core/model/stock-rules.ts";
import { fold } from "../../core/model/text-search.ts";
import { finishLabels, qualityLabels } from "../../core/model/workshop-labels.ts";
import { choice, fieldsOf, option, pctSlider } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { byId, dialog, select } from "../../core/platform/elements.ts";
import { filamentInLanguage } from "../../core/platform/i18n.ts";
import { setNotice } from "../notices.ts";
import type { Workshop } from "../workshop.ts";
import { enteredSpool, labelTemp, type ReadSpool, USUAL_PRICE } from "./new-spool.ts";
import { type Facet, knownValues } from "./spool-filter.ts";

const BLACK = "#22262e";
const WEIGHTS = [250, 500, 750, 850, 1000, 2000];

interface AddSpoolDialog {
  open(): void;
  /** Opens the form with what was read from a spool's label. */
  openPrefilled(spool: ReadSpool): void;
}

/** The catalogue's own name of a colour that was typed in the language on show. */
const colorCalled = (typed: string) => colors.find((color) => fold(filamentInLanguage(color)) === fold(typed)) ?? typed;

export function setupAddSpool(workshop: Workshop): AddSpoolDialog {
  const fields = fieldsOf("add-spool-form");
  const pct = pctSlider("add-spool-pct");
  const finish = choice("add-spool-finish", undefined, finishLabels);
  const quality = choice("add-spool-quality", undefined, qualityLabels);
  /** What a spool looks like whose colour is several; a wheel chosen by hand takes its place. */
  let pattern = "";

  const materials = [...MATERIALS].map(([code, { name }]) => (name ? new Option(name, code) : option(code, code)));
  select("add-spool-material").append(...materials);
  fields.onChange("material", (material) => fields.fill({ printTemp: MATERIALS.get(material)?.labelTemp }));
  fields.onChange("color", showColor, "input");
  fields.onChange("hex", () => showPattern(""), "input");
  fields.onSubmit(save);

  function openPrefilled(spool: ReadSpool) {
    suggest("stock-brands", "brand");
    suggest("stock-colors", "color");
    fields.form.reset();
    const material = MATERIALS.has(spool.material) ? spool.material : PLA.label;
    fields.fill({
      material,
      brand: spool.brand,
      color: filamentInLanguage(spool.color ?? ""),
      hex: isHexColor(spool.hex) ? spool.hex : BLACK,
      printTemp: labelTemp({ ...spool, material }),
      price: spool.price ?? usualCost(USUAL_PRICE, workshop.currencyCode),
      net: WEIGHTS.includes(spool.net ?? 0) ? spool.net : 1000,
      qty: spool.qty ?? 1,
    });
    showPattern("");
    finish.value = knownFinish(spool.finish);
    quality.value = "good";
    pct.value = 100;
    dialog("add-spool-dialog").dataset.for = JSON.stringify(spool);
    openDialog(dialog("add-spool-dialog"));
  }

  /** The wheel follows a colour that the catalogue knows by name. */
  function showColor(name: string) {
    const swatch = colorHex.get(fold(catalogValue(colorCalled(name), colors))) ?? "";
    if (isHexColor(swatch)) fields.fill({ hex: swatch });
    showPattern(isHexColor(swatch) ? "" : swatch);
  }

  function showPattern(shown: string) {
    pattern = shown;
    fields.form.style.setProperty("--pattern", shown || "none");
  }

  function suggest(list: string, facet: Facet) {
    const values = knownValues(workshop.spools, facet).map(filamentInLanguage);
    byId(list).replaceChildren(...values.map((value) => option("", value)));
  }

  async function save() {
    const { text, number } = fields;
    const spool = enteredSpool({
      label: text("label"),
      material: text("material"),
      brand: text("brand"),
      color: colorCalled(text("color")),
      printTemp: text("printTemp"),
      // The name tells what several colours look like.
      hex: pattern ? "" : text("hex"),
      quality: quality.value,
      finish: finish.value,
      net: number("net"),
      qty: number("qty"),
      pct: pct.value,
      price: number("price"),
    });
    try {
      const id = await workshop.change(["spools"], ({ spools }) => spools.add(spool));
      dialog("add-spool-dialog").close();
      workshop.select(id);
      setNotice(`Cívka „${spool.label}“ přidána do skladu.`);
    } catch (error) {
      setNotice(sentenceOf(error, "Cívku se nepodařilo uložit."));
    }
  }

  return { open: () => openPrefilled({ label: "", material: "PETG" }), openPrefilled };
}
