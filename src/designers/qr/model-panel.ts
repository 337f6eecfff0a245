/** The 3D side of the studio: builds the model that the fields describe, shows it, and makes the files for the printer. */
import { HemisphereLight } from "three";
import { nozzleScale } from "../../core/model/nozzle.ts";
import { czechNumber } from "../../core/model/numbers.ts";
import type { QrMatrix } from "../../core/model/qr-modules.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { loadActivePrinter } from "../../core/platform/active-printer.ts";
import { holdOpen } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, showText } from "../../core/platform/elements.ts";
import { beginWork } from "../../core/session/typed-work.ts";
import type { FileWriters } from "../../exchange/exchange-interface.ts";
import { exportGroup3MF, exportGroupSTL } from "../design-exports.ts";
import { createDesignView, type DesignView, lightFrom, type Stage } from "../design-view.ts";
import { createQrBuilder } from "./qr-builder.ts";
import { LONGEST_RELIEF, rasterizeCaption3D } from "./qr-canvas.ts";
import type { QrModelResult, QrStyle } from "./qr-model.ts";
import { isReadable } from "./qr-svg.ts";
import { coloredParts, read3dParams, type StudioValues } from "./studio-values.ts";

/** What the fields say at the moment. */
export interface StudioState {
  /** Undefined while the fields make no code. */
  readonly code: { readonly payload: string; readonly matrix: QrMatrix } | undefined;
  readonly values: StudioValues;
  readonly style: QrStyle;
  readonly is3D: boolean;
  readonly baseName: string;
}

export interface ModelPanelHost {
  state(): StudioState;
  say(text: string): void;
  export3MF: FileWriters["export3MF"];
  trackEvent?: ((name: string, attributes: Readonly<Record<string, string>>) => void) | undefined;
}

interface ModelPanel {
  /** Shows the model of what the fields say; one that has to be built first follows after the pause. */
  update(pause: number): void;
  /** Nobody waits for a model any more. */
  stop(): void;
}

const STAGE: Stage = {
  fieldOfView: 36,
  lights: [
    new HemisphereLight("#ffffff", "#334155", 1.8),
    lightFrom([1.2, 2.2, 2.5], "#ffffff", 1.9),
    lightFrom([-2, 1, -2], "#93c5fd", 0.8),
  ],
};
/** Two lines of the printer's nozzle, in mm; whatever is narrower gets gaps or vanishes. */
const narrowest = () => 0.8 * nozzleScale(loadActivePrinter()?.nozzle);

/** What keeps the code from being read, on the screen as on paper. */
const colorWarning = (values: StudioValues): string =>
  isReadable(values) ? "" : "⚠ Mnoho telefonů tenhle kód nepřečte. Zvol tmavou barvu kódu na světlém pozadí.";

/** What keeps the model from being read once it is printed. */
function warningOf({ finest }: QrModelResult, caption: string): string {
  if ([...caption].length > LONGEST_RELIEF) return `⚠ Popisek je pro 3D moc dlouhý, vejde se ${LONGEST_RELIEF} znaků.`;
  if (finest.module < narrowest()) {
    return `⚠ Políčka kódu mají jen ${czechNumber(finest.module, 1)} mm a nemusí se vytisknout. Zvětši šířku modelu.`;
  }
  if ((finest.letter ?? Infinity) < narrowest()) {
    return "⚠ Písmena popisku jsou na tisk moc jemná. Zkrať popisek, nebo zvětši šířku modelu.";
  }
  return "";
}

const FROM_ABOVE: Vec3 = [0.55, 1.25, 1.35];
/** The code of a standing plate looks forward. */
const FROM_FRONT: Vec3 = [0.45, 0.45, 1.45];

export function createModelPanel({ state, say, export3MF, trackEvent }: ModelPanelHost): ModelPanel {
  const builder = createQrBuilder();
  const measures = byId("qr-metrics");
  let view: DesignView | undefined;
  let shown: QrModelResult | undefined;
  let waiting = 0;
  /** A file is being made. */
  let busy = false;

  function showActions() {
    const isSound = input("qr-width").validity.valid && input("qr-relief").validity.valid;
    for (const id of ["qr-stl", "qr-3mf"]) button(id).disabled = !state().code || busy || !isSound;
    holdOpen(dialog("designer-qr-dialog"), busy);
    button("qr-stop").hidden = !builder.isBuilding();
  }

  const showWarning = (text: string) => showText("qr-warning", text);

  const keyOf = ({ code, values, style }: StudioState) =>
    JSON.stringify([code?.payload, values.ecc, read3dParams(values, style)]);

  /** Returns undefined when the build was stopped, or a newer one took its place. */
  async function build(now: StudioState): Promise<QrModelResult | undefined> {
    const { code, values, style } = now;
    if (!code) return undefined;
    const { caption, ...params } = read3dParams(values, style);
    const answer = builder.build(keyOf(now), () => ({
      ...params,
      matrix: code.matrix,
      captionBitmap: rasterizeCaption3D(caption),
    }));
    showActions();
    try {
      return await answer;
    } finally {
      showActions();
    }
  }

  /** The fields may say something else by now: then another model follows. */
  function render(result: QrModelResult) {
    const now = state();
    if (builder.known(keyOf(now)) !== result) return;
    // Also for who saves the model without having looked at it.
    showWarning(colorWarning(now.values) || warningOf(result, read3dParams(now.values, now.style).caption));
    if (!now.is3D) return;
    const { x, y, z, gramsPla } = result.metrics;
    const size = [x, z, y].map((length) => czechNumber(length, 1)).join(" × ");
    measures.textContent = `${size} mm · ~${czechNumber(gramsPla, 1)} g PLA · ${result.parts.length} díly`;
    const parts = coloredParts(result.parts, now.values);
    try {
      view ??= createDesignView(byId("qr-model", HTMLCanvasElement), STAGE);
      if (shown === result) view.paint(parts.map(({ color }) => color));
      else view.show(parts, now.style === "stand-one" ? FROM_FRONT : FROM_ABOVE);
      shown = result;
      say("✓ 3D model připraven (otáčej tažením).");
    } catch {
      // It can still be measured and saved.
      say("3D zobrazení není dostupné.");
    }
  }

  async function buildAndShow() {
    try {
      const built = await build(state());
      if (built) render(built);
    } catch (error) {
      say(sentenceOf(error));
    }
  }

  function update(pause: number) {
    clearTimeout(waiting);
    showActions();
    const now = state();
    measures.hidden = !now.is3D || !now.code;
    if (measures.hidden) showWarning(now.code ? colorWarning(now.values) : "");
    if (!now.code) {
      builder.stop();
      view?.show([]);
      shown = undefined;
      measures.textContent = "";
    }
    if (!now.code || !now.is3D) return;
    const known = builder.known(keyOf(now));
    if (known) {
      render(known);
      return;
    }
    say("Počítám zaoblený 3D model…");
    waiting = window.setTimeout(buildAndShow, pause);
  }

  function stop() {
    clearTimeout(waiting);
    builder.stop();
  }

  async function save(format: "stl" | "3mf") {
    const now = state();
    const finish = beginWork(dialog("designer-qr-dialog"));
    busy = true;
    say("Generuji zaoblený 3D QR model…");
    try {
      const built = await build(now);
      if (!built) return;
      const { values, style, baseName } = now;
      const parts = coloredParts(built.parts, values);
      const isSaved =
        format === "3mf" ? await exportGroup3MF(export3MF, parts, baseName) : exportGroupSTL(parts, baseName);
      finish();
      trackEvent?.("qr_3d_export", { style, format });
      render(built);
      if (!isSaved) say("");
      else if (format === "3mf") say(`✓ Barevný 3MF stažen (${parts.length} oddělené barevné díly).`);
      else say("✓ 3D STL model stažen.");
    } catch (error) {
      say(sentenceOf(error));
    } finally {
      busy = false;
      showActions();
    }
  }

  button("qr-stl").onclick = () => save("stl");
  button("qr-3mf").onclick = () => save("3mf");
  button("qr-stop").onclick = () => {
    stop();
    say("Výpočet byl zastaven.");
  };
  return { update, stop };
}
