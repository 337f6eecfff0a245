/** Notes pinned to places of the model. They belong to the project's document, not to its bodies, and know no undo. */
import "./comments.css";
import { joined } from "../../core/model/phrases.ts";
import { hashString } from "../../core/model/record-hash.ts";
import { sameDocument } from "../../core/model/same-document.ts";
import type { ModelComment, ProjectRecord, Vec3 } from "../../core/model/types.ts";
import { define } from "../../core/platform/commands.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, make } from "../../core/platform/elements.ts";
import { on, raise } from "../../core/platform/page-events.ts";
import type { Editor } from "../editor-interface.ts";

/**
 * Adds the event's name to the shared list of page events, so that on and raise accept it with its
 * type. It carries no detail.
 */
declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** Shows the comments beside the model, or puts them away. */
    "trelmo:comments": undefined;
  }
}

interface CommentsHost {
  readonly editor: Editor;
  getProject(): ProjectRecord | undefined;
  /**
   * Takes the whole new list, not a single change. The list is read back through getProject right
   * afterwards, so the project should hold it when this returns.
   */
  saveComments(comments: readonly ModelComment[]): void;
  /** The name of the account, or an empty text. */
  getUser(): string;
  /** Tells the account from others, and nobody who it is. */
  getAccount(): string;
  toast(text: string): void;
}

type Comments = readonly ModelComment[];

/**
 * Checked when placing starts: with 299 comments one more can be added, with 300 the button only
 * shows a message. That message has the number written out, so change both together.
 */
const MAX_COMMENTS = 300;
const HINT = "Klikni na „+ Přidat“ a pak na místo na modelu.";
const PLACING_HINT = "Teď klikni na místo na modelu, kam patří komentář. (Esc = zrušit)";

/**
 * Wires the panel, its pins and the press that places a comment. The project stays the one source
 * of the list: each action reads it afresh, saves a new list and draws again. While the panel is
 * open, a loop of animation frames moves the pins and picks up changes from elsewhere.
 */
export function setupComments({ editor, getProject, saveComments, getUser, getAccount, toast }: CommentsHost): {
  toggle(on?: boolean): void;
} {
  const { body } = document;
  const panel = byId("comment-panel");
  const list = byId("comment-list");
  const pinLayer = byId("comment-pins");
  const add = button("comment-add");
  let placing = false;
  let frame = 0;
  let shown: Comments = [];
  let pins: HTMLElement[] = [];

  const comments = (): Comments => getProject()?.document.comments ?? [];

  function render(): void {
    // The list just drawn is remembered together with its pins; both have the same order, and
    // follow relies on pin i belonging to comment i.
    shown = comments();
    const items = shown.map((comment, i) =>
      commentItem({ ...comment, author: authorOf(comment) }, i + 1, {
        // Both actions start from the list at the time of the press, not from the one drawn, so a
        // change that came in between is not overwritten.
        resolve: () => save(comments().map((each) => (each.id === comment.id ? { ...each, done: !each.done } : each))),
        remove: () => save(comments().filter(({ id }) => id !== comment.id)),
      }),
    );
    list.replaceChildren(...(items.length ? items : [make("li", "muted", "Zatím žádné komentáře.")]));
    pins = shown.map(commentPin);
    pinLayer.replaceChildren(...pins);
  }

  // The comment's id goes into the hash, so one account leaves a different signature on each of
  // its comments, and they cannot be matched with each other by it.
  const signature = (id: string) => hashString(`${getAccount()} ${id}`);
  /** Others' names are never known; a comment from before there were signatures counts as one's own. */
  const authorOf = ({ author, by, id }: ModelComment) =>
    author ?? (by === undefined || by === signature(id) ? "Já" : "");

  function save(next: Comments): void {
    saveComments(next);
    render();
  }

  /** Keeps every pin at its place while the view turns, and follows a list that another device has changed. */
  function follow(): void {
    // The next frame is booked first and its number kept, so that toggle can stop the loop by
    // cancelling the latest one.
    frame = requestAnimationFrame(follow);
    const now = comments();
    // Identity is the quick test. Without stored comments a new empty array comes each time, so
    // the contents decide whether to draw again; otherwise the list would be rebuilt in every
    // frame.
    if (now !== shown && !sameDocument(now, shown)) render();
    shown = now;
    shown.forEach(({ pos }, i) => {
      // Without an available view there is no place on the screen, and the pin is hidden, just as
      // when its place is not visible.
      const at = editor.available ? editor.toScreen(pos) : undefined;
      const pin = pins[i]!;
      pin.hidden = !at?.visible;
      if (at) pin.style.translate = `${at.x}px ${at.y}px`;
    });
  }

  function setPlacing(next: boolean): void {
    placing = next;
    add.classList.toggle("active", placing);
    add.ariaPressed = String(placing);
    body.classList.toggle("comment-placing", placing);
    byId("comment-hint").textContent = placing ? PLACING_HINT : HINT;
  }

  // Without an argument it switches to the opposite of what is shown now. Opening needs a project;
  // closing works without one.
  function toggle(open = panel.hidden): void {
    if (open && !getProject()) {
      toast("Nejdřív otevři projekt.");
      return;
    }
    // Both stand in the same place.
    if (open) raise("trelmo:mobile-panel", { open: false });
    panel.hidden = pinLayer.hidden = !open;
    setPlacing(false);
    // Any running loop is stopped before a new one may start. Opening an already open panel would
    // otherwise leave two loops, of which only one could be cancelled.
    cancelAnimationFrame(frame);
    if (!open) return;
    render();
    follow();
  }

  async function place(pos: Vec3): Promise<void> {
    // Placing ends before the dialog opens, so the listeners on the window no longer take presses
    // or Escape for themselves while the text is written.
    setPlacing(false);
    const text = await askForText();
    if (!text) return;
    const author = getUser().slice(0, 60) || "Já";
    const id = crypto.randomUUID();
    // The list is read after the wait for the text, so comments that arrived while the dialog was
    // open are kept.
    save([...comments(), { id, pos, text, author, by: signature(id), at: Date.now() }]);
  }

  add.hidden = byId("comment-hint").hidden = !editor.available;
  add.onclick = () => {
    // The limit stops only the start of placing; a second press on the button can still call it
    // off.
    if (!placing && comments().length >= MAX_COMMENTS) toast("Projekt může mít nejvýše 300 komentářů.");
    else setPlacing(!placing);
  };
  button("comment-close").onclick = () => toggle(false);
  define("comments", { run: () => toggle() });
  on("trelmo:comments", () => toggle());

  // Before anything else on the page: this press selects nothing and turns nothing.
  window.addEventListener(
    "pointerdown",
    (press) => {
      // Only a press on a canvas inside the viewport counts. Buttons and pins lying over the view
      // keep their own behaviour while placing is on.
      const isOnModel = press.target instanceof HTMLCanvasElement && byId("viewport").contains(press.target);
      if (!placing || !isOnModel || !editor.available) return;
      press.preventDefault();
      press.stopImmediatePropagation();
      // Nothing under the pointer gives no position; then placing stays on and the person can try
      // again.
      const pos = editor.pickPoint(press.clientX, press.clientY);
      if (pos) void place(pos);
      else toast("Klikni přímo na díl.");
    },
    { capture: true },
  );
  window.addEventListener(
    "keydown",
    (press) => {
      if (!placing || press.key !== "Escape") return;
      press.stopImmediatePropagation();
      setPlacing(false);
    },
    { capture: true },
  );
  // Closes the panel when the body's classes say that the editor was left or the mobile sheet was
  // opened. Closing may change these classes itself, but the panel is hidden by then, so it does
  // not go round in circles.
  new MutationObserver(() => {
    const hasPlace = body.matches(".workspace-editor:not(.mobile-sheet-open)");
    if (!panel.hidden && !hasPlace) toggle(false);
  }).observe(body, { attributeFilter: ["class"] });

  return { toggle };
}

/** An empty text when the person thought better of it. */
function askForText(): Promise<string> {
  const box = dialog("comment-dialog");
  const field = byId("comment-text", HTMLTextAreaElement);
  openDialog(box);
  // What was left with Escape is still there, and typing writes over it.
  field.select();
  return new Promise((answer) => {
    // Assigned rather than added as a listener, so the handler of an earlier opening is replaced
    // and cannot answer twice.
    box.onclose = () => {
      const isGiven = box.returnValue === "ok";
      answer(isGiven ? field.value.trim() : "");
      // The field is emptied only after a text was given; a dialog left otherwise keeps its draft
      // for next time.
      if (isGiven) field.value = "";
    };
  });
}

function commentItem(comment: ModelComment, number: number, does: { resolve(): void; remove(): void }): HTMLElement {
  // A comment without a stored time is shown with the present one, and one without a mark counts
  // as open.
  const { text, author, at = Date.now(), done = false } = comment;
  const item = make("li", done ? "comment-item done" : "comment-item");
  const words = make("p", "", text);
  const source = make("small", "", joined(author, timeText(new Date(at))));
  // Keeps the browser's page translation away from what people wrote and from names.
  words.translate = source.translate = false;
  const resolve = make("button", "quiet icon resolve", done ? "↺" : "✓");
  resolve.title = resolve.ariaLabel = done ? "Znovu otevřít" : "Vyřešeno";
  resolve.onclick = does.resolve;
  const remove = make("button", "quiet icon remove", "🗑");
  remove.title = remove.ariaLabel = "Smazat";
  remove.onclick = does.remove;
  item.append(make("span", "comment-num", String(number)), words, source, resolve, remove);
  return item;
}

function commentPin({ text, done }: ModelComment, index: number): HTMLElement {
  const pin = make("div", done ? "comment-pin done" : "comment-pin");
  pin.title = text;
  pin.translate = false;
  // The index counts from 0 and the label from 1, which matches the number the list shows for the
  // same comment.
  pin.append(make("span", "", String(index + 1)));
  return pin;
}

const twoDigits = (value: number) => String(value).padStart(2, "0");
/**
 * Months count from 0 in a Date, hence the 1 added: 5 March at 9:07 becomes "5. 3. 09:07". The
 * time is that of the device.
 */
const timeText = (at: Date) =>
  `${at.getDate()}. ${at.getMonth() + 1}. ${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}`;
