/** The two ways from the open model to a printer: through a slicer or a printer's app, or as G-code over the network. */
import { type ActivePrinter, checkBedFit, USUAL_PRINTER } from "../core/model/bed-fit.ts";
import { Refusal } from "../core/model/refusal.ts";
import { loadActivePrinter } from "../core/platform/active-printer.ts";
import { trelmoAsk } from "../core/platform/dialogs.ts";
import { filename, share } from "../core/platform/files.ts";
import { isPcCompanion, nativeHost } from "../core/platform/native-host.ts";
import { timeLimit, unlessAborted } from "../core/platform/waiting.ts";
import type { Session } from "../core/session/session.ts";
import type { FullEditor } from "../editor/editor-interface.ts";
import { sendDirectly } from "./direct-printer.ts";
import { makeGcode } from "./made-gcode.ts";
import { supportChecks } from "./mid-air/support-checks.ts";
import { notePrinterAt, printerAt } from "./printer-link.ts";
import type { NetworkPrinter } from "./printer-request.ts";
import type { SliceResult, SliceWatch } from "./printing-interface.ts";
import { missingTop, missingWalls } from "./slicer/left-out.ts";
import { onPrinter } from "./slicer/slice-settings.ts";

export interface SendingHost extends Pick<Session, "getProject" | "toast"> {
  readonly editor: FullEditor;
}

interface Sending {
  readonly signal: AbortSignal;
  /** Called once the model is on its way. */
  done(): void;
}

export async function sendToSlicer(
  { editor, getProject, toast }: SendingHost,
  { signal, done }: Sending,
): Promise<void> {
  const project = getProject();
  if (!project) return;
  const name = `${filename(project.name)}.3mf`;
  const model = await unlessAborted(editor.export3MF(project.name), signal);
  if (!isPcCompanion()) {
    done();
    const way = await share(model, name, "model/3mf");
    // The Android app tells by itself how the file fares.
    if (nativeHost()) return;
    if (way === "shared") toast("3MF je předaný. Pokračuj v aplikaci tiskárny nebo ve sliceru.");
    if (way === "saved") toast("3MF je stažený. Otevři ho ve sliceru nebo v aplikaci tiskárny.");
    return;
  }
  const { opened, path } = await askCompanion("print", model, name, { "Content-Type": "model/3mf" }, signal);
  done();
  if (opened) {
    toast("Model se otevírá ve sliceru.");
    return;
  }
  const isCopied = await navigator.clipboard.writeText(String(path)).then(
    () => true,
    () => false,
  );
  toast(
    isCopied
      ? `Slicer už je otevřený – soubor je připravený. Ve sliceru dej Soubor → Importovat (Ctrl+I) a vlož cestu (je ve schránce): ${path}`
      : `Slicer už je otevřený – soubor je připravený. Ve sliceru dej Soubor → Importovat (Ctrl+I) a napiš cestu: ${path}`,
  );
}

/** The G-code that a printer in the network gets. */
export function sliceForPrinter({ editor, getProject }: SendingHost, material: string, watch: SliceWatch) {
  const printer = loadActivePrinter() ?? { ...USUAL_PRINTER, name: "tiskárna" };
  const speed = printer.speed || USUAL_PRINTER.speed;
  const modelName = getProject()?.name ?? "";
  return makeGcode(editor, "", { ...onPrinter(printer), material, speed, modelName }, watch);
}

export async function sendToNetworkPrinter(
  host: SendingHost,
  target: NetworkPrinter,
  material: string,
  { signal, done }: Sending,
): Promise<void> {
  const { getProject, toast } = host;
  const project = getProject();
  if (!project) return;
  // Other devices may choose another one meanwhile.
  const printer = loadActivePrinter();
  const sliced = await sliceForPrinter(host, material, { signal });
  const fault = missingTop(sliced);
  if (fault) throw new Refusal(fault);
  const { fits, level, text } = checkBedFit(...sliced.stats.sizeMm, printer ?? USUAL_PRINTER);
  if (!fits && !(await trelmoAsk("Model se na podložku nevejde", text, "Poslat přesto"))) return;
  const supports = await supportChecks(host.editor, "", "under the model", signal);
  signal.throwIfAborted();
  const roundBed = fits && level === "warn" && reachesBeyondCircle(sliced) && text;
  const needed = supports.find(({ level }) => level !== "ok")?.text;
  for (const doubt of [otherPrinter(target.url, printer), roundBed, missingWalls(sliced), needed]) {
    if (doubt && !(await trelmoAsk("Tisk se nemusí povést", doubt, "Poslat přesto"))) return;
  }
  // The browser may keep it to itself that the file has arrived.
  notePrinterAt(target.url, printer);
  const name = `${filename(project.name)}.gcode`;
  let isWaiting: boolean;
  if (isPcCompanion()) {
    const headers = {
      "X-Printer-Kind": target.kind,
      "X-Printer-Url": target.url,
      "X-Printer-Key": target.key,
      "X-Printer-Start": target.start ? "1" : "0",
    };
    ({ isWaiting = false } = await askCompanion("printer-upload", sliced.gcode, name, headers, signal));
  } else {
    isWaiting = await sendDirectly(target, sliced.gcode, name, signal);
  }
  done();
  if (!target.start) toast("G-code nahrán do tiskárny.");
  else toast(isWaiting ? "G-code je v tiskárně, ale tisk nezačal. Spusť ho na ní." : "Odesláno – tisk se spouští.");
}

/** What a person tells printers apart by. */
const SEEN = ["name", "bedX", "bedY", "bedZ", "nozzle"] as const;

/** The address belongs to this device, the default printer to everybody in the workshop. */
function otherPrinter(address: string, printer: ActivePrinter | undefined): string | undefined {
  const before = printerAt(address);
  if (!before || !printer) return undefined;
  // Earlier versions kept no id, and may still run in another window.
  const by = before.id === undefined || printer.id === undefined ? "name" : "id";
  if (before[by] === printer[by]) return undefined;
  // It was deleted and added again, or got its id since.
  if (SEEN.every((field) => before[field] === printer[field])) return undefined;
  return `G-code je pro tiskárnu ${printer.name}, tahle adresa ale dosud patřila tiskárně ${before.name}. Když ho pošleš, dostane ho ta, která na ní je. Výchozí tiskárnu dílny změníš v Nastavení → Tiskárny.`;
}

/** Whether a corner lies outside of a round bed; a round part has none where its sizes alone would let it. */
const reachesBeyondCircle = ({ layers, bed }: SliceResult): boolean =>
  layers.some(({ outer }) =>
    outer.some((path) =>
      path.some((x, i) => i % 2 === 0 && Math.hypot(x - bed.x / 2, path[i + 1]! - bed.z / 2) > bed.x / 2),
    ),
  );

/** The companion gives a printer two minutes of its own. */
const TIME_LIMIT = 150_000;

interface CompanionAnswer {
  readonly opened?: boolean;
  /** Where the model lies. */
  readonly path?: string;
  readonly isWaiting?: boolean;
}

async function askCompanion(
  service: "print" | "printer-upload",
  body: string | Uint8Array<ArrayBuffer>,
  name: string,
  headers: Readonly<Record<string, string>>,
  signal: AbortSignal,
): Promise<CompanionAnswer> {
  const answer = await fetch(`/__quomar/${service}`, {
    method: "POST",
    headers: { ...headers, "X-File-Name": encodeURIComponent(name) },
    body,
    signal: timeLimit(TIME_LIMIT, signal),
  }).catch(() => {
    throw new Refusal("Aplikace v počítači neodpovídá. Zkontroluj, že běží.");
  });
  const content: unknown = await answer.json().catch(() => ({}));
  const fields = (typeof content === "object" && content) || {};
  if (answer.ok) return { ...fields };
  throw new Refusal("error" in fields && fields.error ? String(fields.error) : `HTTP ${answer.status}`);
}
