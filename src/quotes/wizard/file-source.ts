/** Gets grams and hours from what a slicer has made. */
import { czechNumber, rounded } from "../../core/model/numbers.ts";
import { hoursText } from "../../core/model/orders.ts";
import { counted, joined } from "../../core/model/phrases.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { fieldsOf, madeField } from "../../core/platform/controls.ts";
import { byId, make } from "../../core/platform/elements.ts";
import type { ReadSlicerFile, UsedFilament } from "../../printing/printing-interface.ts";
import { matchingChoice } from "./material-choice.ts";
import { type Materials, materialSelect } from "./material-select.ts";
import { type ChosenFile, fileLines, type QuoteLine } from "./quote-lines.ts";

const SLATE = "#64748b";

/** `changed` is called when another file counts, or none. */
export function createFileSource(readSlicerFile: ReadSlicerFile, materials: () => Materials, changed: () => void) {
  const fields = fieldsOf("quote-wizard-form");
  const made = madeField<ChosenFile | null>("quote-wizard-form", "slicer", show, "Soubor ze sliceru");
  let file: ChosenFile | null = null;

  function filamentRow({ grams, type, color }: UsedFilament, place: number, { choices }: ChosenFile): HTMLElement {
    const row = make("div", "wizard-part");
    const head = make("div", "wizard-filament-head");
    const dot = make("span", "dot");
    dot.style.setProperty("--swatch", CSS.supports("color", color) ? color : SLATE);
    head.append(dot, make("span", "", joined(`Filament ${place + 1}`, type)));
    const picker = materialSelect(materials(), choices[place] ?? "", (choice) => {
      choices[place] = choice;
      made.change(file);
    });
    row.append(head, picker, make("small", "", `${czechNumber(grams)} g podle sliceru`));
    return row;
  }

  function show(next: ChosenFile | null) {
    file = next;
    if (file) showFacts(file);
    changed();
  }

  function showFacts(read: ChosenFile) {
    const { name, seconds, filaments } = read;
    const time = seconds ? hoursText(seconds / 3600) : "";
    const grams = filaments.reduce((sum, used) => sum + used.grams, 0);
    byId("wizard-file-facts").textContent = joined(
      `📂 ${name}`,
      time || "čas neuveden",
      `${czechNumber(rounded(grams, 1))} g`,
    );
    byId("wizard-filaments").replaceChildren(...filaments.map((used, place) => filamentRow(used, place, read)));
    byId("wizard-status").textContent = time
      ? `Přesně podle sliceru: ${time} tisku. Oprava odhadu času se tu nepoužívá.`
      : "Soubor neobsahuje čas tisku – elektřina a opotřebení se nepočítají.";
  }

  return {
    /** Takes a file over and returns what to say about it; a refusal is an error. */
    async read(chosen: File): Promise<string> {
      const { seconds, filaments } = await readSlicerFile(chosen);
      if (!filaments.length) throw new Refusal("V souboru není spotřeba filamentu.");
      const { spools } = materials();
      const read = {
        name: chosen.name,
        seconds,
        filaments,
        choices: filaments.map((used) => matchingChoice(used, spools)),
      };
      show(read);
      made.change(read);
      const count = counted(filaments.length, "filament");
      return `Načteno ze sliceru: ${seconds ? `${count}, ${hoursText(seconds / 3600)}` : count}.`;
    },
    forget() {
      made.begin(null);
      show(null);
    },
    /** Undefined while the model is what counts. */
    get file() {
      return file;
    },
    lines: (): readonly QuoteLine[] | undefined =>
      file ? fileLines(file, Math.max(1, fields.number("inFile")), materials().spools) : undefined,
  };
}
