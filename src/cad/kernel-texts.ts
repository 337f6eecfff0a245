import { withPercent } from "../core/model/phrases.ts";
import { Refusal, sentenceOf } from "../core/model/refusal.ts";
import type { CadStatus } from "./cad-interface.ts";

const KERNEL_TEXTS: Record<CadStatus, string> = {
  loading: "Načítám přesné CAD jádro (22 MB)…",
  working: "Počítám geometrii…",
  ready: "Přesné CAD jádro je připravené.",
  error: "Operace byla odmítnuta. Původní model je zachovaný.",
  idle: "Přesné operace se načtou při prvním použití.",
};

export const kernelText = (status: CadStatus, percent?: number): string => withPercent(KERNEL_TEXTS[status], percent);

/** Whoever has stopped the work knows why nothing came of it; other reasons are introduced. */
export const failureText = (error: unknown, introduced: (reason: string) => string): string =>
  error instanceof Refusal && error.reason === "stopped" ? error.message : introduced(sentenceOf(error));
