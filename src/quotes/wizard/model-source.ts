/** Gets grams and hours from the model: every part is estimated for the chosen printer, material and settings. */
import { PLA } from "../../core/model/materials.ts";
import { isForResin, timeFactorOf } from "../../core/model/nozzle.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import { hoursText } from "../../core/model/orders.ts";
import type { Bodies } from "../../core/model/types.ts";
import type { PrinterRecord } from "../../core/model/workshop-records.ts";
import { madeField } from "../../core/platform/controls.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { enter } from "../../core/platform/kept-controls.ts";
import type { FullEditor } from "../../editor/editor-interface.ts";
import type {
  CheckSupports,
  EstimateInWorker,
  ProfileForPrinter,
  SlicedPrint,
} from "../../printing/printing-interface.ts";
import { chosenMaterial, genericChoice, type MaterialChoice, matchingChoice, spoolChoice } from "./material-choice.ts";
import type { Materials } from "./material-select.ts";
import { estimateParts } from "./part-estimates.ts";
import { createPartFigures } from "./part-figures.ts";
import { type PartRow, partRow } from "./part-rows.ts";
import { setupPrintSettings } from "./print-settings.ts";
import { type ChosenPart, extraShares, modelLines, type QuoteLine } from "./quote-lines.ts";

interface ModelSourceHost {
  readonly editor: FullEditor;
  estimateInWorker: EstimateInWorker;
  profileForPrinter: ProfileForPrinter;
  checkSupports?: CheckSupports | undefined;
  materials(): Materials;
  printer(): Partial<PrinterRecord>;
  /** The price is another one now. */
  changed(): void;
}

export function createModelSource(host: ModelSourceHost) {
  const { editor, estimateInWorker, profileForPrinter, materials, printer, changed } = host;
  const settings = setupPrintSettings();
  const status = byId("wizard-status");
  const same = button("wizard-same-material");
  const figures = createPartFigures();
  let parts: readonly ChosenPart[] = [];
  let rows: readonly PartRow[] = [];
  let running = new AbortController();
  /** Why the model may need supports. */
  let doubts: readonly string[] = [];

  const extra = () => parts.map((part) => part.extra);
  function showExtra(made: ReturnType<typeof extra>) {
    for (const [i, part] of parts.entries()) part.extra = made[i] ?? [];
    showParts();
  }
  const filaments = madeField("quote-wizard-form", "filaments", showExtra, "Další filamenty");

  const materialOf = (choice: MaterialChoice) => chosenMaterial(choice, materials().spools);

  function choose(part: ChosenPart, choice: MaterialChoice) {
    const isSame = materialOf(part.choice) === materialOf(choice);
    part.choice = choice;
    // Another spool of the same material prints just the same.
    if (isSame) return;
    figures.forget(part.id);
    start();
  }

  function showParts() {
    rows = parts.map((part) =>
      partRow({
        part,
        materials: materials(),
        estimate() {
          const known = figures.known().get(part.id);
          return known && { ...known, hours: known.hours * timeFactorOf(printer()) };
        },
        chosen: (choice) => choose(part, choice),
        changed: () => filaments.change(extra()),
      }),
    );
    byId("wizard-parts").replaceChildren(...rows.map(({ element }) => element));
    same.hidden = parts.length < 2;
  }

  function showEstimates() {
    for (const row of rows) row.showEstimate();
  }

  /** Estimates what isn't known yet. An earlier run gives way. */
  function start() {
    running.abort();
    running = new AbortController();
    void estimate(running.signal);
  }

  async function estimate(signal: AbortSignal) {
    const { layerHeight, infill, walls } = settings.read();
    const chosen = printer();
    const waiting = parts
      .filter(({ id }) => !figures.isEstimated(id))
      .map(({ id, choice }) => {
        const overrides = { layerHeight, infill: infill / 100, walls };
        return { id, profile: profileForPrinter(chosen, materialOf(choice), overrides) };
      });
    status.textContent = "Počítám gramy a čas tisku…";
    showEstimates();
    changed();
    const checking = host.checkSupports?.("", signal, chosen.nozzle);
    await estimateParts(editor, estimateInWorker, waiting, {
      onProgress(place, share) {
        const pct = Math.round(share * 100);
        if (signal.aborted) return;
        status.textContent =
          waiting.length > 1
            ? `Počítám přesný odhad (díl ${place + 1}/${waiting.length})… ${pct} %`
            : `Počítám přesný odhad… ${pct} %`;
      },
      onPart(id, estimate) {
        figures.add(id, estimate);
        showEstimates();
      },
      signal,
    });
    const checks = (await checking) ?? [];
    if (signal.aborted) return;
    doubts = checks.filter(({ level }) => level !== "ok").map(({ text }) => text);
    status.textContent = figures.sliced ? slicedText(figures.sliced, chosen) : profileText(chosen);
    changed();
  }

  same.onclick = () => {
    const [first] = parts;
    if (!first) return;
    for (const select of document.querySelectorAll<HTMLElement>("#wizard-parts [name^=material]")) {
      enter(select, first.choice);
    }
  };

  return {
    /** A model that was sliced for this printer begins with the settings and the material of that print. */
    open(bodies: Bodies, print?: SlicedPrint) {
      const isForPrinter = !print?.printerName || print.printerName === printer().name;
      const sliced = isForPrinter ? print : undefined;
      const { spools } = materials();
      const usual = spools[0] ? spoolChoice(spools[0]) : genericChoice(PLA.label);
      const choice = sliced ? matchingChoice({ grams: 0, type: sliced.material, color: "" }, spools) : usual;
      parts = bodies.map(({ id, name }) => ({ id, name: name || "Díl", isPriced: true, choice, extra: [] }));
      figures.begin(
        parts.map(({ id }) => id),
        sliced,
      );
      if (sliced) settings.show(sliced);
      filaments.begin(extra());
      showParts();
    },
    start,
    /** The printer or its settings have changed: nothing is known any more. */
    forget: figures.clear,
    stop: () => running.abort(),
    /** Undefined while a part that is to be priced isn't estimated. */
    lines(): readonly QuoteLine[] | undefined {
      const known = figures.known();
      const isComplete = parts.every(({ id, isPriced }) => !isPriced || known.has(id));
      return isComplete ? modelLines(parts, known, materials().spools) : undefined;
    },
    estimated() {
      const known = figures.known();
      return parts.map((part) => ({
        name: part.name,
        estimate: known.get(part.id),
        extraShares: part.isPriced ? extraShares(part) : 0,
      }));
    },
    settings: settings.read,
    doubts: () => doubts,
  };
}

const slicedText = ({ hours }: SlicedPrint, printer: Partial<PrinterRecord>): string =>
  `Podle naslicovaného modelu: ${hoursText(hours * timeFactorOf(printer))} tisku.`;

function profileText(printer: Partial<PrinterRecord>): string {
  const { name = "", speed, timeFactor = 1, nozzle } = printer;
  if (isForResin(nozzle)) return "";
  const profile =
    /kobra 3/i.test(name) || !speed
      ? "Anycubic Kobra 3 V2 (ověřeno proti OrcaSliceru: průměrná odchylka 2–3 %)"
      : `${name} (${speed} mm/s)`;
  if (timeFactor === 1) return `Odhad stejným postupem jako slicer, profil ${profile}.`;
  // Somebody may have typed it.
  return timeFactorOf(printer) === 1
    ? `Odhad stejným postupem jako slicer, profil ${profile}. Dřívější oprava ×${czechNumber(timeFactor)} už neplatí, odhad se řídí tryskou.`
    : `Odhad stejným postupem jako slicer, profil ${profile}, oprava ×${czechNumber(timeFactor)} podle skutečných tisků.`;
}
