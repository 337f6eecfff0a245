/** What is being computed, and a button that stops it: beside the model, and above the buttons of the dialogs that cover it. */
import "./work-note.css";

interface WorkNote {
  say(text: string): void;
  /** Work that is done in a moment is not shown in a dialog. */
  show(isRunning: boolean): void;
}

/** `places` selects the dialogs and panels that the work concerns. */
export function createWorkNote(places: string, stop: () => void): WorkNote {
  const inNotes = (part: string) => document.querySelectorAll<HTMLElement>(`:is(${places}) ${part}`);
  const lines = inNotes("[data-cad-status]");
  const buttons = inNotes("[data-cad-cancel]");
  for (const button of buttons) button.addEventListener("click", stop);
  return {
    say(text) {
      for (const line of lines) line.textContent = text;
    },
    show(isRunning) {
      for (const button of buttons) button.hidden = !isRunning;
    },
  };
}
