/** The dialog between a model and the printer: checks, an estimate, and the ways to send it. */
import "./print.css";
import { USUAL_PRINTER } from "../core/model/bed-fit.ts";
import { PRINTABLE_MATERIALS } from "../core/model/materials.ts";
import { sentenceOf } from "../core/model/refusal.ts";
import { loadActivePrinter } from "../core/platform/active-printer.ts";
import { attempt } from "../core/platform/attempt.ts";
import { type CheckRow, checkRow } from "../core/platform/check-rows.ts";
import { define } from "../core/platform/commands.ts";
import { option } from "../core/platform/controls.ts";
import { openDialog } from "../core/platform/dialogs.ts";
import { button, byId, dialog, onPress, select } from "../core/platform/elements.ts";
import { createModelReader } from "../core/platform/model-reader.ts";
import { isPcCompanion } from "../core/platform/native-host.ts";
import { isAnswered, on, raise } from "../core/platform/page-events.ts";
import type { Session } from "../core/session/session.ts";
import { estimateInWorker } from "./estimate/estimate-client.ts";
import { profileForPrinter } from "./estimate/profile.ts";
import { madeGcode } from "./made-gcode.ts";
import { CHECKING, supportChecks } from "./mid-air/support-checks.ts";
import { setupNetworkPrinter } from "./network-printer.ts";
import { estimateText, modelChecks, type PrintFigures, stockRow } from "./print-checks.ts";
import type { CheckSupports } from "./printing-interface.ts";
import { type SendingHost, sendToSlicer, sliceForPrinter } from "./sending.ts";
import { slicerOpener } from "./slicer/open-slicer.ts";
import type { OpenSlicer, SlicerHost } from "./slicer/slicer-dialog.ts";
import { spoolGrams } from "./spool-stock.ts";

declare module "../core/platform/page-events.ts" {
  interface PageEvents {
    /** Opens the print dialog for the open project. */
    "trelmo:print": undefined;
  }
}

/** Those that every printer can print come first. */
const materialsOnOffer = () =>
  [...PRINTABLE_MATERIALS].sort(([, a], [, b]) => Number(a.isDelicate) - Number(b.isDelicate)).map(([code]) => code);

interface PrintHost extends SendingHost, SlicerHost, Pick<Session, "loadWith"> {
  /** Brings what the other devices have sent by now. */
  meetDevices(): Promise<unknown>;
}

/** Returns what other rooms ask of it: its slicer, and whether a file prints without supports. */
export function setupPrint(host: PrintHost): { openSlicer: OpenSlicer; checkSupports: CheckSupports } {
  const { editor, getProject, toast } = host;
  const openSlicer = slicerOpener(host, host);
  const box = dialog("print-dialog");
  const material = select("print-material");
  material.append(...materialsOnOffer().map((code) => option(code, code)));
  const list = byId("print-checks");
  const line = byId("print-estimate");
  const close = () => box.close();

  function open(): void {
    if (!getProject()) {
      toast("Nejdřív otevři projekt.");
      return;
    }
    // A tool that isn't there has no button.
    button("print-quote-btn").hidden = !isAnswered("trelmo:quote");
    openDialog(box);
    void check();
    void host.meetDevices();
  }

  const check = createModelReader(box, editor, {
    meanwhile() {
      showChecks([CHECKING]);
      line.textContent = "Počítám čas a spotřebu…";
    },
    read: estimate,
  });
  on("zelvorn:document-came", () => {
    if (!getProject()) close();
    else if (box.open) void check();
  });
  on("zelvorn:printer-came", () => {
    if (box.open) void check();
  });

  function showChecks(supports: readonly CheckRow[]): void {
    const { rows, printable } = modelChecks(editor.inspect(), loadActivePrinter(), supports);
    list.replaceChildren(...rows.map((row) => checkRow(row, check)));
    for (const id of ["print-open", "print-slice"]) button(id).disabled = !printable;
  }

  async function estimate(signal: AbortSignal): Promise<void> {
    const chosen = material.value;
    const [stock, supports] = await Promise.all([
      spoolGrams(chosen),
      supportChecks(editor, "", "of the scene", signal),
    ]);
    if (signal.aborted) return;
    showChecks(supports);
    // Its line comes last, so it has its room from the beginning.
    const place = stock?.any ? list.appendChild(document.createElement("li")) : undefined;
    function onProgress(share: number): void {
      if (!signal.aborted) line.textContent = `Počítám čas a spotřebu… ${Math.round(share * 100)} %`;
    }
    try {
      const print = await reckoned(chosen, onProgress, signal);
      if (signal.aborted) return;
      line.textContent = estimateText(print, chosen);
      const row = stockRow(print.grams, chosen, stock);
      if (row) place?.replaceWith(checkRow(row));
    } catch (error) {
      if (signal.aborted) return;
      line.textContent = `Odhad času se nepovedl: ${sentenceOf(error)}`;
      place?.remove();
    }
  }

  /** A printer in the network runs the app's own G-code; other slicers lay more lines, and lay them in shorter pieces. */
  async function reckoned(
    chosen: string,
    onProgress: (share: number) => void,
    signal: AbortSignal,
  ): Promise<PrintFigures> {
    if (network.isUsed()) await sliceForPrinter(host, chosen, { onProgress, signal });
    const made = madeGcode(editor);
    if (made?.settings.material.label === chosen) return { ...made.settings, ...made.stats, isSliced: true };
    const printer = loadActivePrinter();
    const profile = profileForPrinter(printer, chosen);
    const { seconds, ...print } = await estimateInWorker(editor.printTriangles(), profile, onProgress, signal);
    const minutes = (seconds / 60) * (printer?.timeFactor || 1);
    return { ...print, minutes, layerHeight: profile.layerHeight, infillPct: 100 * profile.infill, isSliced: false };
  }

  button("print-open").textContent = isPcCompanion() ? "🖨 Otevřít ve sliceru" : "📤 Poslat do aplikace tiskárny";
  material.onchange = check;
  define("print", { run: open });
  on("trelmo:print", open);
  button("print-quote-btn").onclick = () => {
    close();
    raise("trelmo:quote");
  };
  button("print-slice").onclick = () => {
    const { speed } = loadActivePrinter() ?? USUAL_PRINTER;
    close();
    openSlicer("", getProject()?.name ?? "", { material: material.value, speed });
  };
  onPress("print-open", () => attempt((signal) => sendToSlicer(host, { signal, done: close }), "Připravuji 3MF…"));
  const network = setupNetworkPrinter(host, material, { done: close, changed: check });
  return { openSlicer, checkSupports: (scope, ...how) => supportChecks(editor, scope, "of the scene", ...how) };
}
