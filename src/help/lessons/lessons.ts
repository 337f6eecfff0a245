/** Short lessons that teach a first model by making it: the app is watched, and every step ticks itself off. */
import "./lessons.css";
import { counted } from "../../core/model/phrases.ts";
import type { RecipeNode } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, make } from "../../core/platform/elements.ts";
import { isInSight, setInSight } from "../../core/platform/in-sight.ts";
import { on } from "../../core/platform/page-events.ts";
import { hasMouse } from "../../core/platform/pc-layout.ts";
import type { Editor } from "../../editor/editor-interface.ts";
import { LESSONS, type Lesson, type LessonState, stepReached } from "./lesson-list.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** Opens the choice of lessons. */
    "trelmo:lessons": undefined;
  }
}

/**
 * How often a running lesson looks at the app's state, in milliseconds. A step done by hand
 * therefore ticks off at most about this long afterwards.
 */
const CHECK_MS = 700;

/**
 * What the lessons need from the app around them: the editor to read, a way to announce the end,
 * and the history that shows which operations a part has been through.
 */
interface LessonsHost {
  editor: Editor;
  toast(text: string): void;
  /** The edit history of an exact part. */
  historySteps(recipe: RecipeNode): readonly { readonly node: RecipeNode }[];
}

export function setupLessons(host: LessonsHost): void {
  const picker = dialog("lessons-dialog");
  const panel = byId("lesson-panel");
  const showStep = createStepView(panel);
  // Watches only between start and stop. The callback can be named before its declaration because
  // function declarations are hoisted.
  const dialogs = new MutationObserver(follow);

  /** A step may lead into a dialog, under which everything else lies: the panel goes along. */
  function follow(): void {
    // Content under a modal dialog can't be clicked, so the panel has to live inside the open one.
    // With several open, the first in document order is taken; with none, the panel returns to the
    // body.
    const home = document.querySelector("dialog[open]") ?? document.body;
    // Moves the panel only when its parent really changes, so that it isn't taken out and put back
    // for nothing.
    if (panel.parentElement !== home) home.prepend(panel);
  }
  let running: Lesson | undefined;
  let step = 0;
  let timer = 0;

  function start(lesson: Lesson): void {
    // Has to come before render, which puts the panel into any dialog still open; otherwise it
    // would land in the picker and vanish with it.
    picker.close();
    // Who found the lessons below the samples has scrolled past the button for the first step.
    scrollTo({ top: 0 });
    running = lesson;
    step = 0;
    // Only changes of the open attribute are reported. Moving the panel changes the child list
    // instead, so follow doesn't set itself off again.
    dialogs.observe(document.body, { subtree: true, attributeFilter: ["open"] });
    render();
    // Starting a second lesson while one is running must not leave two timers. The initial 0
    // matches no timer and is ignored.
    clearInterval(timer);
    timer = window.setInterval(check, CHECK_MS);
    // Ticks off at once whatever is already fulfilled, without waiting for the first interval.
    check();
  }

  function check(): void {
    if (!running) return;
    const next = stepReached(running, step, readState(host));
    // Nothing is redrawn while the step stays the same, which is the outcome of most checks.
    if (next === step) return;
    step = next;
    render();
    // The toast hangs on a step reached by checking; skipping onto the final step shows the
    // panel's ending without it.
    if (running.steps[step]?.final) host.toast(`🎉 Lekce „${running.title}“ je hotová!`);
  }

  // Serves both leaving early and closing a finished lesson. Running is cleared first, since
  // render takes its absence as the sign to hide the panel.
  function stop(): void {
    running = undefined;
    dialogs.disconnect();
    clearInterval(timer);
    render();
  }

  function render(): void {
    panel.hidden = !running;
    setInSight("lesson", Boolean(running));
    if (!running) return;
    follow();
    showStep(running, step);
  }

  picker.querySelector(".lesson-list")?.append(...LESSONS.map((lesson) => lessonCard(lesson, () => start(lesson))));
  button("lesson-stop").onclick = stop;
  button("lesson-close").onclick = stop;
  button("lesson-skip").onclick = () => {
    // The view hides this button on a final step, so a lesson whose last step is marked final
    // can't be skipped past its end.
    step += 1;
    render();
  };
  const choose = () => openDialog(picker);
  define("lessons", { run: choose });
  on("trelmo:lessons", choose);
}

function lessonCard({ title, time, steps }: Lesson, start: () => void): HTMLButtonElement {
  const card = make("button", "lesson-card");
  // The closing step isn't counted as work: a list of six entries is announced as five steps.
  card.append(make("b", "", title), make("span", "muted", `${counted(steps.length - 1, "step")} · ${time}`));
  card.onclick = start;
  return card;
}

/**
 * Looks the fixed elements up once and returns the function that fills them for a given lesson and
 * step index.
 */
function createStepView(panel: HTMLElement) {
  const [skip, stop, close] = [button("lesson-skip"), button("lesson-stop"), button("lesson-close")];
  const bar = panel.querySelector<HTMLElement>(".lesson-progress i")!;
  const show = (selector: string, content: string) => {
    panel.querySelector(selector)!.textContent = content;
  };
  return ({ title, steps }: Lesson, current: number) => {
    const { text, pc, final = false } = steps[current]!;
    const count = steps.length - 1;
    show(".lesson-head b", `🎓 ${title}`);
    show(".lesson-head span", final ? "hotovo" : `krok ${current + 1} / ${count}`);
    // The wording for a mouse is used only where there is a mouse and the step has one; otherwise
    // the general text stands in.
    show("p", (hasMouse() && pc) || text);
    // Shows the steps already done, not the one in progress: with six entries, index 0 gives 0%,
    // index 2 gives 40% and index 5 gives 100%.
    bar.style.width = `${Math.round((100 * current) / count)}%`;
    skip.hidden = stop.hidden = final;
    close.hidden = !final;
  };
}

/** Reads no text off the page: that may be in English. */
function readState({ editor, historySteps }: LessonsHost): LessonState {
  // An editor that isn't available is not asked for its bodies. The list is then empty, which
  // makes the count and the height 0 and the history empty.
  const bodies = editor.available ? editor.bodiesSnapshot() : [];
  const selected = bodies.find(({ id }) => editor.available && id === editor.selectedId());
  return {
    editor: isInSight("design"),
    bodies: bodies.length,
    maxHeight: Math.max(0, ...bodies.map(({ size }) => size[1])),
    history: selected?.type === "cad" ? historySteps(selected.cad.root).map(({ node }) => node) : [],
    face: editor.state().face,
    dialog: document.querySelector("dialog[open]")?.id ?? "",
    sketchClosed: document.querySelector("#poly-create:enabled") !== null,
  };
}
