/** The fields by which the stock is filtered. */

import { colorHex, DEFAULT_SWATCH, hasCatalogueWord, spoolSwatch } from "../../core/model/filament-catalog.ts";
import { spoolQty } from "../../core/model/stock-rules.ts";
import { fold } from "../../core/model/text-search.ts";
import { qualityLabels } from "../../core/model/workshop-labels.ts";
import type { SpoolQuality } from "../../core/model/workshop-records.ts";
import { choice, offer, option } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, make, select } from "../../core/platform/elements.ts";
import type { Workshop } from "../workshop.ts";
import { isCalled, offeredValues } from "./spool-filter.ts";

const ALL_COLORS = "Všechny barvy";
const isOfApp = (color: string) => !color || hasCatalogueWord(color);

export function setupSpoolFilterBar(workshop: Workshop): void {
  const filterQuality = (value: string) => workshop.filter({ quality: value as SpoolQuality | "" });
  const quality = choice("spool-quality", filterQuality, { "": "Vše", ...qualityLabels });
  const query = input("spool-find");
  const brand = select("spool-brand");
  query.addEventListener("input", () => workshop.filter({ query: query.value }));
  brand.addEventListener("change", () => workshop.filter({ brand: brand.value }));
  button("spool-color-btn").onclick = () => {
    showColors();
    openDialog(dialog("color-filter-dialog"));
  };
  workshop.onRender(showFilters, "spool-find");

  function showFilters() {
    const { filters, spools } = workshop;
    if (query.value !== filters.query) query.value = filters.query;
    quality.value = filters.quality;
    offer(brand, spools, () => [
      new Option("Všechny značky", ""),
      ...offeredValues(spools, "brand").map((value) => option(value, value)),
    ]);
    if (brand.value !== filters.brand) brand.value = filters.brand;
    const name = byId("spool-color-name");
    name.textContent = filters.color || ALL_COLORS;
    name.translate = isOfApp(filters.color);
    name.previousElementSibling?.replaceWith(dot(filters.color));
  }

  function showColors() {
    byId("color-filter-list").replaceChildren(...["", ...offeredValues(workshop.spools, "color")].map(colorRow));
  }

  function colorRow(color: string): HTMLElement {
    const spools = workshop.spools.filter((spool) => isCalled(spool, "color", color));
    const pieces = spools.reduce((sum, spool) => sum + spoolQty(spool), 0);
    const row = make("button");
    row.ariaPressed = String(color === workshop.filters.color);
    const name = make("span", "", color || ALL_COLORS);
    name.translate = isOfApp(color);
    row.append(dot(color), name, make("small", "", `${pieces} ks`));
    row.onclick = () => choose(color);
    return row;
  }

  function choose(color: string) {
    workshop.filter({ color });
    dialog("color-filter-dialog").close();
  }

  function dot(color: string): HTMLElement {
    const element = make("span", "dot");
    if (color) element.style.setProperty("--swatch", swatchOf(color));
    return element;
  }

  function swatchOf(color: string): string {
    const spool = workshop.spools.find((each) => isCalled(each, "color", color));
    const word = fold(color)
      .split(" ")
      .find((each) => colorHex.has(each));
    return spool ? spoolSwatch(spool) : (colorHex.get(word ?? "") ?? DEFAULT_SWATCH);
  }
}
