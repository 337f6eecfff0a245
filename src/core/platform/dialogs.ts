/**
 * How every dialog opens, and questions in the app's own one. There is one, so a new question answers the one before it with no.
 * A question takes no key but Escape: whoever is typing hasn't read it yet.
 *
 * `close()` says that the work of a dialog is done, and what was typed there is forgotten; one that stays open says so itself
 * (`beginWork`). Whoever closes a dialog in the middle of its work says `close(TO_BE_CONTINUED)`. What was typed comes back for the
 * same `data-about`, the stored record that the dialog shows, or for the same `data-for`, which something new is made for.
 */
import { busyWhile, button, byId, dialog } from "./elements.ts";
import { hasFinger } from "./pc-layout.ts";
import { run } from "./work-queue.ts";

export { toast } from "./toast.ts";

declare module "./page-events.ts" {
  interface PageEvents {
    /** A press has done its work, as every file says that leaves the app. */
    "zelvorn:work-done": undefined;
  }
}

/**
 * Opens a dialog where its work begins, so that Enter does what it is for and never closes it: in the first line to fill in,
 * else on its main button. A finger finds no keyboard over what it came to see. Where the work begins elsewhere, the
 * markup says `autofocus`.
 */
export function openDialog(box: HTMLDialogElement, { isBeside = false } = {}): void {
  if (box.open) return;
  box.tabIndex = -1;
  box.returnValue = "";
  box.addEventListener("cancel", leaveByEscape);
  if (isBeside) box.show();
  else box.showModal();
  // Whoever opens it may still show and hide fields.
  queueMicrotask(() => startIn(box));
}

function leaveByEscape(event: Event) {
  const box = event.target;
  // Its room may have other work for the key; and whoever chooses no file for a field says "cancel", too.
  if (event.defaultPrevented || !(box instanceof HTMLDialogElement)) return;
  event.preventDefault();
  // Some browsers don't know the attribute yet.
  if (!box.matches("[closedby=none]")) box.close(ESCAPED);
}

function startIn(box: HTMLDialogElement) {
  const first = (selector: string) =>
    [...box.querySelectorAll<HTMLElement>(selector)].find((element) => element.checkVisibility());
  const start =
    first("[autofocus]") ?? (hasFinger() ? box : (first("form :read-write") ?? first(".primary:enabled") ?? box));
  start.focus({ preventScroll: true });
  // Typing writes over what a line begins with.
  if (start instanceof HTMLInputElement) start.select();
}

/** While a dialog is at work that must not get lost, neither its own button nor Escape closes it. */
export function holdOpen(box: HTMLDialogElement, isHeld: boolean): void {
  box.setAttribute("closedby", isHeld ? "none" : "closerequest");
  for (const closing of box.querySelectorAll<HTMLButtonElement>("[data-close-dialog]")) closing.disabled = isHeld;
}

interface Question {
  title: string;
  text: string;
  label: string;
  /** What the other button says. */
  otherLabel?: string;
  /** Some questions have a third answer. */
  thirdLabel?: string;
  look: "primary" | "danger";
}

/** Answers the question that was asked last, if nobody has. */
let answerLast: ((label?: string) => void) | undefined;

/** Returns the label that was pressed; whoever closes the dialog wants neither. It stays open while `act` runs, and after a failure. */
function ask({ title, text, label, otherLabel = "Zrušit", thirdLabel = "", look }: Question, act?: () => unknown) {
  answerLast?.();
  return new Promise<string | undefined>((answer) => {
    answerLast = answer;
    const box = dialog("confirm-dialog");
    const [other, third, submit] = [button("confirm-refuse"), button("confirm-third"), button("confirm-submit")];
    function choose(pressed: string) {
      answer(pressed);
      if (answerLast === answer) box.close();
    }
    byId("confirm-title").textContent = title;
    byId("confirm-description").textContent = text;
    other.textContent = otherLabel;
    other.onclick = () => choose(otherLabel);
    third.hidden = !thirdLabel;
    third.textContent = thirdLabel;
    third.onclick = () => choose(thirdLabel);
    submit.textContent = label;
    submit.className = look;
    submit.ariaBusy = null;
    const confirm = async () => {
      await act?.();
      choose(label);
    };
    submit.onclick = () => busyWhile(submit, () => (act ? run(confirm) : confirm()));
    // The event comes a moment after the closing, when the next question may already be shown.
    box.onclose = () => box.open || answer(undefined);
    openDialog(box);
  });
}

/**
 * Asks before a destructive step. The dialog stays open while `act` runs, and after it when it failed. What asks the
 * network is only started by `act`: with the dialog still open, "Zrušit" would promise to stop it.
 */
export function confirmDialog(title: string, text: string, act: () => unknown, label = "Potvrdit"): void {
  void ask({ title, text, label, look: "danger" }, act);
}

/** Asks a question that is answered with yes or no. */
export const trelmoAsk = async (title: string, text = "", label = "Pokračovat"): Promise<boolean> =>
  (await trelmoChoose(title, text, label, "Zrušit")) === label;

/** Asks which of two things to do, or of three. Whoever closes the dialog wants none. */
export const trelmoChoose = <Label extends string>(
  title: string,
  text: string,
  ...[label, otherLabel, thirdLabel = "" as Label]: readonly [Label, Label, Label?]
) => ask({ title, text, label, otherLabel, thirdLabel, look: "primary" }) as Promise<Label | undefined>;

/** What a dialog returns whose work goes on later. One that has done its work returns nothing, and "Zrušit" says so. */
export const TO_BE_CONTINUED = "continued";
/** What it returns when a person was through with it without having sent it. */
export const DISMISSED = "dismissed";
/** Escape loses nothing. */
export const ESCAPED = "escaped";

/** Every button with `data-close-dialog` closes the dialog that it names, also in dialogs that are made later. */
export function followCloseButtons(): void {
  document.addEventListener("click", ({ target }) => {
    const closing = target instanceof Element && target.closest<HTMLButtonElement>("[data-close-dialog]");
    if (closing) dialog(closing.dataset.closeDialog ?? "").close(closing.value || DISMISSED);
  });
}
