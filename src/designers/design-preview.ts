/** What the configurator shows of a design: the rotatable picture, its measures, and whether the bed has room for it. */
import { checkBedFit } from "../core/model/bed-fit.ts";
import { czechNumber } from "../core/model/numbers.ts";
import { loadActivePrinter } from "../core/platform/active-printer.ts";
import { byId } from "../core/platform/elements.ts";
import { createDesignView, type DesignView } from "./design-view.ts";
import { type Metrics, meshMetrics, type ShownPart } from "./shown-part.ts";

interface DesignPreview {
  /** Returns the measures of what is shown. The same design with other values keeps the side to which it was turned. */
  show(parts: readonly ShownPart[], isSameDesign: boolean): Metrics;
  /** The picture is about to be replaced. */
  setBusy(busy: boolean): void;
  hide(): void;
  /** Releases what the picture holds. */
  clear(): void;
}

export function createDesignPreview(): DesignPreview {
  const canvas = byId("design-view", HTMLCanvasElement);
  const facts = byId("design-facts");
  const fit = byId("design-fit");
  let view: DesignView | undefined;

  /** They keep their room, so that nothing below them jumps while somebody types. */
  const reveal = (element: HTMLElement, shown: boolean) => {
    element.style.visibility = shown ? "" : "hidden";
  };
  const setBusy = (busy: boolean) => canvas.classList.toggle("busy", busy);

  function hide() {
    setBusy(false);
    reveal(canvas, false);
    reveal(facts, false);
  }
  hide();

  function draw(parts: readonly ShownPart[], isSameDesign: boolean) {
    setBusy(false);
    try {
      view ??= createDesignView(canvas);
      view.show(parts, isSameDesign ? view.side() : undefined);
      reveal(canvas, true);
    } catch {
      // Without 3D a design can still be measured and exported.
      reveal(canvas, false);
    }
  }

  return {
    show(parts, isSameDesign) {
      draw(parts, isSameDesign);
      const metrics = meshMetrics(parts);
      const { x, y, z, volumeCm3, gramsPla, triangles } = metrics;
      byId("design-extents").textContent = `${[x, z, y].map((length) => czechNumber(length, 1)).join(" × ")} mm`;
      byId("design-volume").textContent = `${czechNumber(volumeCm3, 1)} cm³`;
      byId("design-weight").textContent = `${czechNumber(gramsPla, 1)} g`;
      byId("design-triangles").textContent = String(triangles);
      const { text, level } = checkBedFit(x, y, z, loadActivePrinter());
      fit.textContent = text;
      fit.className = `bed-fit-pill fit-${level}`;
      reveal(facts, true);
      return metrics;
    },
    setBusy,
    hide,
    clear: () => view?.show([]),
  };
}
