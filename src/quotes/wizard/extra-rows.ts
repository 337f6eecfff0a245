/** The bought pieces that go into one product: magnets, screws, inserts. */
import { cents } from "../../core/model/money.ts";
import type { QuoteExtra } from "../../core/model/workshop-records.ts";
import { madeField, numberField, option, withUnit } from "../../core/platform/controls.ts";
import { button, byId, make } from "../../core/platform/elements.ts";
import { loadExtras, saveExtras, withPrice } from "../../core/store/extras.ts";
import { isNamed } from "../../core/store/named-list.ts";
import type { QuoteBreakdown } from "../pricing.ts";

type Entry = { -readonly [Field in keyof QuoteExtra]: QuoteExtra[Field] };

export function setupExtraRows() {
  const list = byId("wizard-extras");
  let entries: Entry[] = [];
  const made = madeField("quote-wizard-form", "extras", show, "Další položky");
  const changed = () => made.change(entries);

  function show(next: Entry[]) {
    entries = next;
    list.replaceChildren(...entries.map(extraRow));
  }

  button("wizard-add-extra").onclick = () => {
    const entry: Entry = { name: "", priceCents: 0, perPiece: 1, stockId: null };
    entries.push(entry);
    const row = extraRow(entry);
    list.append(row);
    row.querySelector("input")?.focus();
  };

  function extraRow(entry: Entry): HTMLElement {
    const row = make("div", "wizard-extra");
    const name = make("input");
    Object.assign(name, { maxLength: 80, placeholder: "Např. magnet 10×3 mm", ariaLabel: "Název položky" });
    name.value = entry.name;
    name.setAttribute("list", "wizard-extra-names");
    const price = numberField("Cena za kus (Kč)", entry.priceCents / 100 || null, "any");
    price.placeholder = "Kč/ks";
    const count = numberField("Počet na 1 výrobek", entry.perPiece, "1");
    const stock = make("small");
    const remove = make("button", "icon quiet", "✕");
    remove.title = "Odebrat";

    name.addEventListener("change", () => {
      entry.name = name.value.trim();
      const item = entry.name ? loadExtras().find(isNamed(entry.name)) : undefined;
      entry.stockId = item?.id ?? null;
      if (item?.priceCents && !price.value) {
        entry.priceCents = item.priceCents;
        price.value = String(item.priceCents / 100);
      }
      stock.textContent = typeof item?.stock === "number" ? `skladem ${item.stock} ks` : "";
      changed();
    });
    price.addEventListener("input", () => {
      entry.priceCents = cents(price.valueAsNumber || 0);
      changed();
    });
    count.addEventListener("input", () => {
      entry.perPiece = count.valueAsNumber || 0;
      changed();
    });
    remove.onclick = () => {
      entries = entries.filter((each) => each !== entry);
      row.remove();
      changed();
    };
    row.append(name, withUnit(price, "Kč/ks"), withUnit(count, "ks na výrobek"), remove, stock);
    return row;
  }

  return {
    /** Those that cost or count anything. */
    entries: (): readonly QuoteExtra[] => entries.filter(({ name, perPiece }) => name && perPiece > 0),
    clear() {
      show([]);
      made.begin([]);
      byId("wizard-extra-names").replaceChildren(...loadExtras().map(({ name }) => option("", name)));
    },
  };
}

/** Notes what the pieces cost for the next quote, and returns them with the items that they are taken from. */
export function rememberExtras(extras: QuoteBreakdown["extraLines"]): QuoteExtra[] {
  let items = loadExtras();
  const known = extras.map(({ name, priceCents, perPiece, stockId }) => {
    if (priceCents > 0) items = withPrice(items, name, priceCents);
    const item = priceCents > 0 ? items.find(isNamed(name)) : undefined;
    return { name, priceCents, perPiece, stockId: item?.id ?? stockId ?? null };
  });
  if (extras.length) saveExtras(items);
  return known;
}
