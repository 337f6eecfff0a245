/** The player in an article: a drawing that moves by itself, a tab for each, and its caption. */
import "./stages.css";
import { make } from "../../../core/platform/elements.ts";
import { markTabs } from "../../../core/platform/tabs.ts";
import { buildStageDef, type StageId } from "./catalogue.ts";
import type { WikiDemo } from "./drawing.ts";

export function createAnimatedStage(stageId: StageId, pc: boolean): HTMLElement {
  const { demos } = buildStageDef(stageId, pc);
  // The first demonstration is shown at the start; later this holds the one on view, which the
  // replay button needs.
  let [current] = demos;

  const stage = make("div", "wiki-stage");
  const tabs = make("div", "wiki-demo-tabs");
  tabs.role = "tablist";
  const viewport = make("div", "wiki-stage-viewport");
  const caption = make("span");
  const pause = control("⏸", "Pozastavit / spustit animaci", "Pozastavit nebo spustit animaci");
  const replay = control("↻", "Přehrát animaci od začátku");

  // The class on the stage is the only record of the pause. The button reads it back when it is
  // pressed, so class and symbol are changed here together.
  function setPaused(paused: boolean): void {
    stage.classList.toggle("paused", paused);
    pause.textContent = paused ? "▶" : "⏸";
  }

  /** A fresh copy of the drawing begins with its first frame. */
  function show(demo: WikiDemo): void {
    // Every way into a drawing passes here: the start, a tab and the replay. New markup means new
    // elements, whose animations begin at zero, and the pause is lifted first so that the new
    // drawing does not stand still.
    current = demo;
    setPaused(false);
    // Constant markup of this app.
    viewport.innerHTML = demo.svg;
    caption.textContent = demo.caption;
    // The tabs are made again each time, so that the mark of the chosen one follows from `demo`
    // alone.
    tabs.replaceChildren(
      ...demos.map((other) => {
        const tab = make("button", "wiki-demo-tab", other.label);
        tab.role = "tab";
        markTabs([tab], () => other === demo);
        tab.onclick = () => show(other);
        return tab;
      }),
    );
  }

  replay.onclick = () => show(current);
  pause.onclick = () => setPaused(!stage.classList.contains("paused"));

  const controls = make("div", "wiki-demo-ctrl");
  controls.append(replay, pause);
  const bar = make("div", "wiki-stage-bar");
  bar.append(tabs, controls);
  const dot = make("i", "wiki-demo-dot");
  dot.ariaHidden = "true";
  const line = make("p", "wiki-demo-caption");
  line.append(dot, caption);
  stage.append(bar, viewport, line);
  show(current);
  return stage;
}

/**
 * The spoken label is the title unless another is given, as for the pause button, whose title has
 * a slash in it.
 */
function control(symbol: string, title: string, label = title): HTMLButtonElement {
  const button = make("button", "wiki-anim-btn quiet icon", symbol);
  button.title = title;
  button.ariaLabel = label;
  return button;
}
