/** Shows what stands where, once, when a project is first opened in a PC's window. */
import "./first-tour.css";
import { define } from "../../core/platform/commands.ts";
import { button, byId } from "../../core/platform/elements.ts";
import { isInSight } from "../../core/platform/in-sight.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { isPcEditor } from "../../core/platform/pc-layout.ts";
import { closeFloating } from "./floating-panels.ts";
import { placeBeside } from "./tour-place.ts";

const TOUR: readonly { readonly target: string; readonly title: string; readonly text: string }[] = [
  {
    target: "pc-add-toggle",
    title: "Přidej díl",
    text: "Tady přidáš kostku, válec a další tvary, nebo vložíš hotový model STL / STEP.",
  },
  {
    target: "viewport",
    title: "Posouvej a otáčej",
    text: "Díl chyť myší a táhni po podložce. Tahem mimo díl otáčíš pohledem, kolečkem přibližuješ.",
  },
  {
    target: "pc-right",
    title: "Vlastnosti vpravo",
    text: "Tady se vždy ukáže, co jde s vybranou věcí dělat: rozměry, pozice, barva, úpravy tvaru.",
  },
  {
    target: "viewport",
    title: "Dvojklik = plocha",
    text: "Dvojklikem na díl vybereš jeho plochu. Pak vpravo přidáš díru, text nebo barvu. Esc tě vrátí zpět.",
  },
  {
    target: "header-export",
    title: "Hotovo? Export",
    text: "Hotový model pošleš do tiskárny tlačítkem Export. Klávesové zkratky najdeš pod otazníkem (?).",
  },
];

const OFFER_MS = 900;

/** Only one of them speaks at a time. */
const hasRoom = () => isPcEditor() && !isInSight("lesson");

export function setupFirstTour(): void {
  const card = byId("pc-tour");
  let wasOffered = false;

  function show(step: number): void {
    const { target, title, text } = TOUR[step]!;
    const place = document.getElementById(target);
    mark(place);
    byId("pc-tour-title").textContent = title;
    byId("pc-tour-text").textContent = text;
    byId("pc-tour-step").textContent = `${step + 1} / ${TOUR.length}`;
    const isLast = step === TOUR.length - 1;
    const next = button("pc-tour-next");
    next.textContent = isLast ? "Hotovo" : "Další";
    next.onclick = () => (isLast ? finish() : show(step + 1));
    card.hidden = false;
    const { left, top } = placeBeside(place?.checkVisibility() ? place.getBoundingClientRect() : undefined, {
      width: innerWidth,
      height: innerHeight,
    });
    card.style.left = `${left}px`;
    card.style.top = `${top}px`;
  }

  function end(): void {
    card.hidden = true;
    mark(null);
  }
  function finish(): void {
    end();
    writeSetting(DEVICE_SETTINGS.firstTour, "1");
  }

  /** Leaving the workspace ends the tour unseen, and so does a lesson; it is offered once in each run of the app. */
  function follow(): void {
    if (!hasRoom()) {
      if (!card.hidden) end();
      return;
    }
    if (wasOffered) return;
    wasOffered = true;
    // Where nothing can be remembered, the tour would come back every time.
    if (readSetting(DEVICE_SETTINGS.firstTour) === "1" || !writeSetting(DEVICE_SETTINGS.firstTour, "0")) return;
    setTimeout(() => hasRoom() && card.hidden && show(0), OFFER_MS);
  }

  button("pc-tour-skip").onclick = finish;
  define("tour", {
    run() {
      closeFloating();
      show(0);
    },
  });
  new MutationObserver(follow).observe(document.body, { attributeFilter: ["class"] });
  follow();
}

function mark(target: Element | null): void {
  for (const marked of document.querySelectorAll(".pc-tour-target")) marked.classList.remove("pc-tour-target");
  target?.classList.add("pc-tour-target");
}
