import "./shopping.css";
import { spoolSwatch } from "../../core/model/filament-catalog.ts";
import { counted, joined } from "../../core/model/phrases.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, make, ownFilament } from "../../core/platform/elements.ts";
import { download, plainText } from "../../core/platform/files.ts";
import { inLanguage } from "../../core/platform/i18n.ts";
import type { Workshop } from "../workshop.ts";
import { buildShoppingItems, type ShoppingItem, shoppingText, totalCost } from "./shopping-items.ts";

export function setupShoppingList(workshop: Workshop): void {
  const status = byId("shopping-status");
  let text = "";

  button("shopping-open").onclick = openShoppingList;
  button("shopping-copy").onclick = async () => {
    try {
      await navigator.clipboard.writeText(text);
      status.textContent = "Seznam zkopírován do schránky.";
    } catch {
      status.textContent = "Zkopírování není povoleno — použij stažení TXT.";
    }
  };
  button("shopping-download").onclick = () => {
    const isSaved = download(plainText(`${text}\n`), "Nakupni-seznam-filamentu.txt", "text/plain;charset=utf-8");
    status.textContent = isSaved ? "Nákupní seznam stažen." : "";
  };

  function openShoppingList() {
    const items = buildShoppingItems(workshop.spools, workshop.profile);
    text = shoppingText(items, workshop.currency).map(inLanguage).join("\n");
    const hasItems = items.length > 0;
    byId("shopping-empty").hidden = hasItems;
    button("shopping-copy").disabled = button("shopping-download").disabled = !hasItems;
    status.textContent = "";
    const summary = `${counted(items.length, "colour")} k doplnění · odhad ${workshop.currency(totalCost(items))}`;
    byId("shopping-summary").textContent = hasItems ? summary : "";
    byId("shopping-items").replaceChildren(...items.map(itemCard));
    openDialog(dialog("shopping-dialog"));
  }

  function itemCard({ spool, qty, level, need, cost }: ShoppingItem): HTMLElement {
    const card = make("div", "shopping-item");
    card.dataset.level = level;
    card.style.setProperty("--swatch", spoolSwatch(spool));
    const title = ownFilament(make("b", "", spool.label));
    const about = make("small", "", joined(spool.material, spool.brand, spool.color, `skladem ${qty} ks`));
    const price = make("small", "amount", workshop.currency(cost));
    card.append(make("span", "ring"), title, make("b", "amount", `Dokoupit ${need} ks`), about, price);
    return card;
  }
}
