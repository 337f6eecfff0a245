/** Tells the makers of the app what went wrong. Nothing is sent before the person presses the button. */
import { define } from "../../core/platform/commands.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import "./error-feeds.ts";
import { sentenceOf } from "../../core/model/refusal.ts";
import { button, byId, dialog, input, onSubmit } from "../../core/platform/elements.ts";
import { type AppHost, appHost } from "../../core/platform/native-host.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import { APP_VERSION } from "../../core/platform/release.ts";
import { toast } from "../../core/platform/toast.ts";
import { typingIsDone } from "../../core/session/typed-work.ts";
import { isLoggedIn } from "../account/account-store.ts";
import { ask } from "../server-request.ts";
import { type ErrorEntry, rememberedErrors } from "./error-ring.ts";
import { onUncaught } from "./uncaught.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    "trelmo:report-problem": undefined;
  }
}

/**
 * What one press of the send button posts as JSON. It is put together at that moment by
 * `problemReport`, so the page, window size and time are those of sending, not of opening the
 * dialog.
 */
interface ProblemReport {
  text: string;
  contact: string;
  version: string;
  platform: string;
  userAgent: string;
  /** Size of the window in layout pixels, and how many device pixels each has. */
  screen: string;
  /** The screen of the app that is shown. */
  page: string;
  /**
   * Empty when the person has unticked the log; otherwise at most the newest twenty.
   */
  errors: readonly ErrorEntry[];
  image: string | null;
  at: string;
}

const PLATFORMS: Record<AppHost, string> = {
  android: "Android aplikace",
  windows: "PC (Windows)",
  linux: "PC (Linux)",
  browser: "Web",
};
const SHORTEST_TEXT = 5;
const SENT_ERRORS = 20;
/**
 * Measured in characters of the image string, not in bytes of the picture.
 */
const LONGEST_IMAGE = 2_500_000;
const NUDGE_PAUSE_MS = 120_000;

export function setupFeedback(): { open(): void } {
  const box = dialog("feedback-dialog");
  const text = byId("feedback-text", HTMLTextAreaElement);
  const shot = input("feedback-shot");
  const say = (message: string) => {
    byId("feedback-status").textContent = message;
  };

  // The text field is left alone, so a description begun earlier is still there. The button must
  // be enabled here, because a successful `send` closes the dialog with it still disabled.
  function open() {
    const { length } = rememberedErrors();
    say(length ? `Zaznamenané chyby: ${length}` : "");
    button("feedback-send").disabled = false;
    // The picture would show a project that isn't even on screen.
    (shot.parentElement as HTMLElement).hidden = shownScreen() !== "editor";
    openDialog(box);
  }

  async function send() {
    // Kept for the comparison after the request. Spaces around it do not count: " ahoj " has four
    // characters left and is refused.
    const description = text.value.trim();
    if (description.length < SHORTEST_TEXT) return say("Napiš prosím aspoň pár slov, co se stalo.");
    // Stays off until the answer comes, so a second press cannot send the same report twice.
    button("feedback-send").disabled = true;
    say("Odesílám…");
    try {
      // `open` hides the parent of this box outside the editor, yet the box may still be ticked
      // from an earlier time. Only a box that is both ticked and visible asks for a picture.
      const json = problemReport(description, shot.checked && shot.checkVisibility());
      const { id } = await ask("/report", { method: "POST", json, expects: "id" }, (status) => `HTTP ${status}`);
      // The field stays editable during the request. Only if it still holds what was sent may it
      // be emptied and the dialog closed.
      if (text.value.trim() === description) {
        typingIsDone(box);
        box.close();
        text.value = "";
      } else {
        // The next report was begun meanwhile.
        say("");
        button("feedback-send").disabled = false;
      }
      toast(`Díky! Hlášení odesláno (číslo ${id}).`);
    } catch (error) {
      // Ends the reason with exactly one full stop: "Chyba" becomes "Chyba." and "Chyba." stays as
      // it is.
      const reason = sentenceOf(error).replace(/\.?$/, ".");
      say(`Odeslání se nepovedlo: ${reason} Zkus to znovu, až budeš online.`);
      button("feedback-send").disabled = false;
    }
  }

  onSubmit("feedback-form", () => void send());
  on("trelmo:report-problem", open);
  define("reportProblem", { run: open });
  suggestReporting();
  return { open };
}

const shownScreen = (): string => document.body.dataset.activeScreen ?? "";

function problemReport(text: string, hasPicture: boolean): ProblemReport {
  return {
    text,
    contact: input("feedback-contact").value.trim(),
    version: APP_VERSION,
    platform: PLATFORMS[appHost()],
    userAgent: navigator.userAgent.slice(0, 300),
    screen: `${innerWidth}×${innerHeight} @${devicePixelRatio}`,
    page: shownScreen(),
    errors: input("feedback-log").checked ? rememberedErrors().slice(-SENT_ERRORS) : [],
    image: hasPicture ? pictureOfModel() : null,
    at: new Date().toISOString(),
  };
}

/** The editor answers while the event is being raised. */
function pictureOfModel(): string | null {
  // The listener writes `image` into this very object, so it can be read right after `raise`. If
  // nobody answers, it stays undefined and the report carries null.
  const request: { image?: string } = {};
  raise("trelmo:screenshot", request);
  // A picture of 2,500,000 characters or more is left out, and the report goes without it.
  return request.image && request.image.length < LONGEST_IMAGE ? request.image : null;
}

function suggestReporting(): void {
  let quietUntil = 0;
  onUncaught(() => {
    // Without an account the settings cannot be opened.
    if (!isLoggedIn() || performance.now() <= quietUntil) return;
    // A failure at 10,000 ms shows the hint and silences those up to and including 130,000 ms.
    // Failures within the pause do not lengthen it.
    quietUntil = performance.now() + NUDGE_PAUSE_MS;
    toast("Něco se pokazilo. Pomůže, když to nahlásíš: Nastavení → O aplikaci → Nahlásit problém.");
  });
}
