/** The screen where anything that concerns the workshop is dropped in, and leads to where it belongs. */
import { sentenceOf } from "../../core/model/refusal.ts";
import { choice } from "../../core/platform/controls.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { toast } from "../../core/platform/toast.ts";
import { createResults, type InboxHost } from "./inbox-results.ts";
import { type Incoming, knownByName, type TextMode } from "./incoming.ts";
import { LONGEST_SHOWN_TEXT } from "./reading/document-text.ts";
import { recognise } from "./recognition/recognise.ts";
import { readStoppably } from "./stoppable-reading.ts";

const RECOGNISED: Readonly<Record<Incoming["mode"], string>> = {
  stl: "✓ Rozpoznán 3D model STL.",
  "full-backup": "✓ Rozpoznána automatická záloha Zelvornu.",
  "workshop-backup": "✓ Rozpoznána záloha celé dílny.",
  "project-backup": "✓ Rozpoznána záloha 3D projektu.",
  gcode: "✓ Rozpoznán soubor G-code ze sliceru.",
  invoice: "✓ Automaticky rozpoznáno: Faktura filamentů.",
  "spool-label": "✓ Automaticky rozpoznáno: Štítek cívky.",
  "print-result": "✓ Automaticky rozpoznáno: Výsledek tisku.",
};

export function createInboxScreen(host: InboxHost) {
  const { session, readSlicerFile } = host;
  const typed = byId("inbox-text", HTMLTextAreaElement);
  let shown: Incoming | undefined;
  let isReading = false;
  const resultOf = createResults(host, { say, done: () => show(undefined) });
  const modes = choice("inbox-mode-switch", (mode) => {
    if (shown && "text" in shown) show({ ...shown, mode: mode as TextMode });
  });

  async function readFile(file: File) {
    // The buttons rest while a file is read, but another one can still be dropped.
    if (isReading) return toast(`Ještě čtu předchozí soubor. Pak přidej „${file.name}“ znovu.`);
    setReading(true);
    // A photo may come from before the app was closed; then another screen is shown.
    if (session.screen() !== "inbox") await session.run(() => session.show("inbox"));
    show(undefined);
    say(`Analyzuji ${file.name}…`);
    try {
      const known = await knownByName(file, readSlicerFile, say);
      if (known) {
        const isStep = known.mode === "stl" && !/\.stl$/i.test(file.name);
        say(isStep ? "✓ Rozpoznán CAD model STEP/STP (převod do 3D / STL / 3MF)." : RECOGNISED[known.mode]);
        show(known);
        return;
      }
      const text = await readStoppably(file, say);
      typed.value = text.slice(0, LONGEST_SHOWN_TEXT);
      if (text.trim()) await classify(text, file.name);
      else say("Ze souboru se nepodařilo přečíst žádný text. Zkus ostřejší fotku nebo jiný soubor.");
    } catch (error) {
      say(sentenceOf(error, "Soubor se nepodařilo zpracovat."));
    } finally {
      setReading(false);
    }
  }

  function classifyTyped() {
    if (typed.value.trim()) void classify(typed.value);
    else say("Vlož nejdřív nějaký text k roztřídění.");
  }

  async function classify(text: string, fileName?: string) {
    const classified = await recognise({ text, fileName, currency: host.stock.workshop.currencyCode });
    const mode = classified.kind === "unknown" ? "invoice" : classified.kind;
    say(
      classified.kind === "unknown"
        ? "Typ obsahu nebyl jednoznačný — zvol kategorii níže nebo uprav text."
        : RECOGNISED[mode],
    );
    show({ mode, text: classified });
  }

  function show(incoming: Incoming | undefined) {
    shown = incoming;
    byId("inbox-result-wrap").hidden = !incoming;
    // The next sensible step stands out, and only that.
    button("inbox-pick").classList.toggle("primary", !incoming);
    if (!incoming) return;
    const { title, pill, body, actions } = resultOf(incoming);
    byId("inbox-result-title").textContent = title;
    byId("inbox-kind-pill").textContent = pill;
    byId("inbox-mode-switch").hidden = !("text" in incoming);
    modes.value = incoming.mode;
    byId("inbox-result-body").replaceChildren(...body);
    byId("inbox-result-actions").replaceChildren(...actions);
    actions[0]?.classList.add("primary");
    byId("inbox-result-wrap").scrollIntoView({ block: "nearest" });
  }

  function setReading(reading: boolean) {
    isReading = reading;
    for (const id of ["inbox-pick", "inbox-shoot"]) button(id).disabled = reading;
  }

  return { readFile, classifyTyped };
}

function say(status: string) {
  byId("inbox-status").textContent = status;
}
