import { byId } from "../../core/platform/elements.ts";
import type { CadStatus } from "../cad-interface.ts";

const TEXTS: Record<CadStatus, string> = {
  loading: "Načítám přesné CAD jádro (22 MB)…",
  working: "Počítám geometrii…",
  ready: "Přesné CAD jádro je připravené.",
  error: "Operace byla odmítnuta. Původní model je zachovaný.",
  idle: "Přesné operace se načtou při prvním použití.",
};

export function showKernelStatus(status: CadStatus): void {
  byId("cad-status").dataset.state = status;
  show(TEXTS[status]);
}

/** How far a computation of many parts has come. */
export function showProgress(part: number, count: number): void {
  const isWorking = byId("cad-status").dataset.state === "working";
  if (count > 1 && isWorking) show(`Počítám geometrii… ${part} / ${count}`);
}

/** The dialogs repeat the panel's line, which they cover. */
function show(text: string): void {
  for (const line of document.querySelectorAll("#cad-status, [data-cad-status]")) line.textContent = text;
}
