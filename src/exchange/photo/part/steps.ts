/** The four steps: what each asks for, and why the next one has to wait. */
import { button, byId, showText } from "../../../core/platform/elements.ts";
import type { Step } from "./photo-draft.ts";

interface StepFacts {
  readonly step: Step;
  readonly hasPhoto: boolean;
  readonly isStraightening: boolean;
  /** The outline is being found. */
  readonly isFinding: boolean;
  readonly outlineFault: string;
  readonly recipeFault: string;
  readonly isComputing: boolean;
  readonly isReady: boolean;
  readonly isCreating: boolean;
  /** The part is in the project already. */
  readonly isMade: boolean;
  readonly isUnsaved: boolean;
}

interface StepTexts {
  readonly title: string;
  readonly task: string;
  next(facts: StepFacts): string;
  /** What is missing before the next step, or an empty text. */
  missing(facts: StepFacts): string;
  readonly ready: string;
}

const READY = "Připraveno k dalšímu kroku";

const STEPS: Record<Step, StepTexts> = {
  1: {
    title: "Vyfoť díl shora.",
    task: "Celý předmět v záběru. Rovná plocha a co nejmenší perspektiva.",
    next: () => "Vybrat obrys →",
    missing({ hasPhoto, isStraightening }) {
      if (!hasPhoto) return "Nejdřív přidej fotografii";
      return isStraightening ? "Dokonči srovnání plochy" : "";
    },
    ready: "Fotka připravena",
  },
  2: {
    title: "Obkresli okraj dílu",
    task: "Posuň modré body. Pro nepravidelný díl zvol Obkreslit ručně.",
    next: () => "Zadat rozměry →",
    missing: ({ outlineFault }) => outlineFault,
    ready: READY,
  },
  3: {
    title: "Rozměry ze skutečného dílu.",
    task: "Zadej milimetry. Výšku změř ručně; z fotky ji nelze určit.",
    next: () => "Vytvořit 3D náhled →",
    missing: ({ recipeFault }) => recipeFault,
    ready: READY,
  },
  4: {
    title: "Tvůj díl ve 3D.",
    task: "Zkontroluj tvar, otvory a rozměry před vložením do editoru.",
    next({ isCreating, isMade }) {
      if (isCreating) return "Vkládám…";
      return isMade ? "Aktualizovat díl →" : "Vložit do editoru →";
    },
    missing({ isComputing, isReady }) {
      if (isComputing) return "Počítám 3D díl…";
      return isReady ? "" : "Čekám na platný výsledek";
    },
    ready: "Uzavřené CAD těleso · připraveno",
  },
};

export function showSteps(facts: StepFacts): void {
  const { step, isCreating, isUnsaved, isFinding } = facts;
  const texts = STEPS[step];
  const missing = texts.missing(facts);
  byId("photo-content").dataset.step = String(step);
  showText("photo-title", isFinding ? "Automatický obrys" : texts.title);
  showText("photo-task", isFinding ? "Dvěma prsty přibliž. Návrh použij až po kontrole." : texts.task);
  showText("photo-step-label", `KROK ${step} ZE 4`);
  showText("photo-status", isUnsaved ? "Zkontroluj zadané hodnoty" : missing || texts.ready);
  byId("photo-status").classList.toggle("invalid", isUnsaved);

  const next = button("photo-next");
  showText("photo-next", texts.next(facts));
  next.disabled = missing !== "" || isCreating || isFinding;
  const previous = button("photo-prev");
  showText("photo-prev", step === 1 ? "← Editor" : "← Zpět");
  previous.setAttribute("aria-label", step === 1 ? "Zpět do editoru" : "Předchozí krok");
  previous.disabled = isCreating;

  for (const control of document.querySelectorAll<HTMLElement>("[data-photo-step]")) {
    const number = Number(control.dataset.photoStep);
    control.classList.toggle("active", number === step);
    control.classList.toggle("done", number < step);
    if (number === step) control.setAttribute("aria-current", "step");
    else control.removeAttribute("aria-current");
  }
  for (const panel of document.querySelectorAll<HTMLElement>("[data-photo-panel]")) {
    panel.hidden = panel.dataset.photoPanel !== String(step);
  }
  byId("photo-stage").hidden = step === 4;
  byId("photo-image-tools").hidden = !facts.hasPhoto;
  byId("photo-view-tools").hidden = !facts.hasPhoto || step === 4;
  button("photo-camera-button").classList.toggle("primary", !facts.hasPhoto);
  byId("photo-placeholder").hidden = facts.hasPhoto;
}
