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
  const line = byId("cad-status");
  line.dataset.state = status;
  line.textContent = TEXTS[status];
}

/** How far a computation of many parts has come. */
export function showProgress(part: number, count: number): void {
  const line = byId("cad-status");
  if (count > 1 && line.dataset.state === "working") line.textContent = `Počítám geometrii… ${part} / ${count}`;
}
