/** The stock of extra items, edited in place. */
import "./extras.css";
import { cents } from "../../core/model/money.ts";
import type { ExtraItem } from "../../core/model/workshop-records.ts";
import { fieldsOf, numberField, withUnit } from "../../core/platform/controls.ts";
import { byId, make, own } from "../../core/platform/elements.ts";
import { loadExtras, saveExtra, saveExtras, withExtra } from "../../core/store/extras.ts";
import { setNotice } from "../notices.ts";

/** Returns the function that shows the list again, after somebody else has changed it. */
export function setupExtrasStock(): () => void {
  const fields = fieldsOf("extras-form");
  fields.onSubmit(() => {
    const name = fields.text("name");
    if (!name) return;
    const added = { name, priceCents: cents(fields.number("price")), stock: pieces(fields.optional("stock")) };
    store(withExtra(loadExtras(), added));
    fields.form.reset();
    renderExtrasStock();
  });
  renderExtrasStock();
  return renderExtrasStock;
}

function renderExtrasStock(): void {
  const items = loadExtras();
  byId("extras-empty").hidden = items.length > 0;
  byId("extras-list").replaceChildren(...items.map(extraRow));
}

/** Shows the list after another window or device has changed it, but not under the hand of somebody who types in it. */
export function followExtras(): void {
  const list = byId("extras-list");
  if (!list.querySelector("input:focus")) renderExtrasStock();
  // The next field has the keyboard a moment later.
  else list.addEventListener("focusout", () => setTimeout(followExtras), { once: true });
}

function extraRow(item: ExtraItem): HTMLElement {
  const row = make("div", "extra-row");
  const name = own(make("b", "", item.name));
  const price = numberField(`Cena ${item.name}`, item.priceCents / 100, "any");
  const stock = numberField(`Skladem ${item.name}`, item.stock, "1");
  stock.placeholder = "nesleduji";
  const showStock = (count: number | null) => row.classList.toggle("sold-out", count === 0);
  showStock(item.stock);

  let shown = item;
  row.addEventListener("change", () => {
    if ([price, stock].some(({ validity }) => validity.rangeUnderflow)) {
      setNotice("Cena ani počet kusů nemůžou být záporné. Zůstalo, co tu bylo.");
      renderExtrasStock();
      return;
    }
    const changed = { priceCents: cents(price.valueAsNumber || 0), stock: pieces(numberIn(stock)) };
    const { item: stored, isKept } = saveExtra({ ...shown, ...changed }, shown);
    if (!isKept) setNotice(REFUSED);
    shown = stored;
    price.value = String(stored.priceCents / 100);
    stock.value = String(stored.stock ?? "");
    showStock(stored.stock);
  });
  const remove = make("button", "icon quiet", "✕");
  remove.title = "Smazat položku";
  remove.onclick = () => {
    store(loadExtras().filter(({ id }) => id !== item.id));
    renderExtrasStock();
  };
  row.append(name, withUnit(price, "Kč/ks"), withUnit(stock, "ks skladem"), remove);
  return row;
}

function store(items: readonly ExtraItem[]): void {
  if (!saveExtras(items)) setNotice(REFUSED);
}

const REFUSED = "Zařízení odmítlo položky uložit. Zkontroluj volné místo.";

const numberIn = ({ valueAsNumber }: HTMLInputElement) => (Number.isNaN(valueAsNumber) ? null : valueAsNumber);
const pieces = (count: number | null) => (count === null ? null : Math.max(0, Math.round(count)));
