/** The parts of the model with their filaments. */
import { czechNumber } from "../../core/model/numbers.ts";
import { hoursText } from "../../core/model/orders.ts";
import { make, own } from "../../core/platform/elements.ts";
import type { MaterialChoice } from "./material-choice.ts";
import { type Materials, materialSelect } from "./material-select.ts";
import { type ChosenPart, mainShare, type PartEstimate } from "./quote-lines.ts";

interface PartRowHost {
  readonly part: ChosenPart;
  readonly materials: Materials;
  /** What is known of the part now, with the time that the printer really takes. */
  estimate(): PartEstimate | undefined;
  /** The part itself is to be printed from something else. */
  chosen(choice: MaterialChoice): void;
  /** Its further filaments are others now. */
  changed(): void;
}

export interface PartRow {
  readonly element: HTMLElement;
  /** After the part was estimated anew. */
  showEstimate(): void;
}

const MOST_FOR_EXTRA = 50;

export function partRow({ part, materials, estimate, chosen, changed }: PartRowHost): PartRow {
  const element = make("div", "wizard-part");
  const box = make("input");
  box.type = "checkbox";
  box.name = `priced ${part.id}`;
  box.checked = part.isPriced;
  const name = own(make("span", "", part.name));
  const head = make("label", "check");
  head.append(box, name);
  const filaments = make("div", "wizard-rows");
  const state = make("small");
  const add = make("button", "quiet", "＋ další filament (vícebarevný tisk)");
  const foot = make("div", "wizard-part-foot");
  foot.append(state, add);
  element.append(head, materialSelect(materials, part.choice, chosen, `material ${part.id}`), filaments, foot);

  box.addEventListener("input", () => {
    part.isPriced = box.checked;
    showEstimate();
  });
  add.onclick = () => {
    const share = Math.min(Math.max(Math.floor(mainShare(part) / 2), 1), MOST_FOR_EXTRA);
    part.extra.push({ choice: part.choice, share });
    showFilaments();
    changed();
  };
  showFilaments();
  return { element, showEstimate };

  function showEstimate() {
    element.classList.toggle("off", !part.isPriced);
    const known = estimate();
    if (!known) {
      state.textContent = "počítám…";
      return;
    }
    if (known.error) {
      state.textContent = "bez odhadu";
      return;
    }
    const used = `~${czechNumber(known.grams)} g · ${hoursText(known.hours)}`;
    state.textContent = part.extra.length ? `${used} · hlavní filament ${mainShare(part)} %` : used;
  }

  function showFilaments() {
    filaments.replaceChildren(...part.extra.map(filamentRow));
    showEstimate();
  }

  function filamentRow(filament: ChosenPart["extra"][number]): HTMLElement {
    const row = make("div", "wizard-filament");
    const share = make("input");
    Object.assign(share, { type: "number", min: "1", max: "99", value: String(filament.share) });
    share.ariaLabel = "Podíl filamentu v %";
    share.addEventListener("input", () => {
      filament.share = Math.min(Math.max(share.valueAsNumber || 1, 1), 99);
      showEstimate();
      changed();
    });
    const remove = make("button", "icon quiet", "✕");
    remove.title = "Odebrat filament";
    remove.onclick = () => {
      part.extra = part.extra.filter((each) => each !== filament);
      showFilaments();
      changed();
    };
    const picker = materialSelect(materials, filament.choice, (choice) => {
      filament.choice = choice;
      changed();
    });
    row.append(picker, share, remove);
    return row;
  }
}
