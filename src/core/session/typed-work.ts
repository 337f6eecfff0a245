/**
 * What somebody types into a dialog, or into a form on a screen, is theirs until it is sent or given up. It stands there
 * again when the same is opened soon, whether one press of Escape was too many or the page was lost. Whoever closes the
 * dialog themselves, or comes back on another day, begins anew, and finds it one press away.
 */
import { LEFT, PUT_ASIDE } from "../platform/dialogs.ts";
import { make } from "../platform/elements.ts";
import {
  A_MOMENT,
  controlAt,
  controlsIn,
  enter,
  entryIn,
  MUCH_WORK,
  valuesIn,
  workIn,
} from "../platform/kept-controls.ts";
import { raise } from "../platform/page-events.ts";
import { toast } from "../platform/toast.ts";
import { createWorkbench, type Piece, type Workbench } from "../store/workbench.ts";

interface Entry {
  /** What stood there before. Where that is another value now, the entry doesn't fit; null for a control that came later. */
  readonly from: string | null;
  readonly value: string;
  readonly work: number;
}

/** In the order in which they were made, as one may depend on another. */
type Entries = ReadonlyMap<string, Entry>;

interface Left {
  readonly typed: Entries;
  /** It comes back by itself until then; later it is on offer. */
  readonly until: number;
}

interface Sheet {
  readonly piece: Piece;
  readonly bench: Workbench<Left>;
  before: ReadonlyMap<string, string>;
  /** What stood there once the work of last time was back. */
  back: ReadonlyMap<string, string>;
  readonly entries: Map<string, Entry>;
  /** Somebody has pressed a button since they typed: a dialog that closes then has done its work. */
  isSent: boolean;
  /** More was typed than what came back. */
  hasNews: boolean;
  /** Its dialog was closed by hand, without having been sent. */
  isPutAside: boolean;
  /** What lies there from last time, as long as nobody has taken it up. */
  offered?: Left | undefined;
  /** Tells of it. */
  line?: HTMLElement;
}

/** Whoever comes back after lunch goes on; on another day they begin something else more often than not. */
const BACK_WITHIN_MS = 12 * 3_600_000;

const FORMS = "[data-screen] form[id]:not(dialog form)";

/** Dialogs that are open, and forms that were looked at. Both name the record that they are about in `data-about`. */
const sheets = new Map<HTMLElement, Sheet>();
const benches = new Map<HTMLElement, Workbench<Left>>();

const workOf = (entries: Entries): number => [...entries.values()].reduce((sum, { work }) => sum + work, 0);

const isMuch = (entries: Entries): boolean => workOf(entries) >= MUCH_WORK;

function benchOf(root: HTMLElement): Workbench<Left> {
  const asItIs = (left: Left) => left;
  // Nobody is asked for the sake of what is only on offer.
  const isAskedAbout = ({ typed, until }: Left) => until > Date.now() && isMuch(typed);
  const bench = benches.get(root) ?? createWorkbench({ pack: asItIs, unpack: asItIs, isMuch: isAskedAbout });
  benches.set(root, bench);
  return bench;
}

/** What a person has entered and nobody has changed since. */
function entered(root: HTMLElement, { entries }: Sheet): Entries {
  const values = valuesIn(root);
  return new Map([...entries].filter(([key, { from, value }]) => value !== from && values.get(key) === value));
}

/** What is kept of it, if it took more than a moment. */
function leftIn(root: HTMLElement, sheet: Sheet): Left | undefined {
  const typed = entered(root, sheet);
  if (workOf(typed) <= A_MOMENT) return sheet.offered;
  return { typed, until: sheet.isPutAside ? 0 : Date.now() + BACK_WITHIN_MS };
}

function record(root: HTMLElement, sheet: Sheet, key: string, entry: Entry) {
  const { entries, bench, piece } = sheet;
  if (!entries.size) bench.begin(piece, () => leftIn(root, sheet));
  entries.delete(key);
  entries.set(key, entry);
  sheet.isSent = false;
  bench.changed();
}

function giveBack(root: HTMLElement, sheet: Sheet, { typed }: Left) {
  // Of what is only being made nothing can have changed meanwhile: such a dialog begins as it was used last.
  const isNew = root instanceof HTMLDialogElement && !root.dataset.about;
  sheet.before = valuesIn(root);
  for (const [key, entry] of typed) {
    const control = controlsIn(root).get(key);
    if (!control || sheet.entries.has(key)) continue;
    const before = sheet.before.get(key) ?? null;
    const from = before === entry.value ? entry.from : before;
    if (isNew || from === null || from === entry.from) {
      enter(control, entry.value);
      record(root, sheet, key, { ...entry, from });
    } else if (entry.work >= MUCH_WORK) raise("zelvorn:merge-notes", [outdatedNote(root, control, entry)]);
  }
  sheet.back = valuesIn(root);
}

/** All is as it began, but for what has changed since. */
function giveUp(root: HTMLElement, { before, back, entries }: Sheet, { typed }: Left) {
  const values = valuesIn(root);
  const origins = new Map([...before, ...[...entries].map(([key, { from }]) => [key, from] as const)]);
  // What came back may have changed the rest, which therefore comes after it.
  for (const key of new Set([...typed.keys(), ...before.keys()])) {
    if (values.get(key) !== back.get(key)) continue;
    const control = controlsIn(root).get(key);
    const origin = origins.get(key);
    if (control && typeof origin === "string") enter(control, origin);
    entries.delete(key);
  }
}

/** One press gives up what has come back, or brings what is on offer. */
function tellOf(root: HTMLElement, sheet: Sheet, left: Left, isBack: boolean) {
  const text = make("span");
  const swap = make("button");
  function show() {
    text.textContent = isBack ? "Rozdělané úpravy z minula jsou zpátky." : "Z minula tu zůstaly rozdělané úpravy.";
    swap.textContent = isBack ? "Začít znovu" : "Vrátit";
  }
  swap.onclick = () => {
    sheet.offered = undefined;
    (isBack ? giveUp : giveBack)(root, sheet, left);
    isBack = !isBack;
    show();
  };
  show();
  sheet.line = make("p", "left-work");
  sheet.line.append(text, swap);
  const head = root.querySelector("dialog h2")?.closest("dialog > :not(form), dialog > form > *");
  if (head) head.after(sheet.line);
  else root.prepend(sheet.line);
}

function putAway(root: HTMLElement) {
  sheets.get(root)?.line?.remove();
  sheets.delete(root);
}

/** The record has been changed elsewhere since, and that stands. */
function outdatedNote(root: HTMLElement, control: HTMLElement, { value }: Entry) {
  const title = root.querySelector("h2")?.textContent?.trim() ?? "";
  return {
    text: control.matches("[type=hidden]")
      ? `${title}: co tu bylo rozepsané, se mezitím změnilo jinde.`
      : `${title}: mezitím se tu něco změnilo jinde. Rozepsané bylo „${value}“.`,
  };
}

/** Whether something stands there that took somebody more than a moment: it is not to be written over without a question. */
export function isTypedInto(root: HTMLElement): boolean {
  const sheet = sheets.get(root);
  return sheet !== undefined && isMuch(entered(root, sheet));
}

/** To be called when the form has done its work without being sent. */
export function typingIsDone(root: HTMLElement): void {
  const sheet = sheets.get(root);
  putAway(root);
  if (sheet?.entries.size) sheet.bench.end(undefined, sheet.piece);
}

/** `projectId` names the project that the dialogs of the shown screen belong to, if they do. */
export function followTyping(projectId: () => string | undefined): void {
  let escaping: Event | undefined;

  function sheetOf(root: HTMLElement): Sheet {
    const known = sheets.get(root);
    if (known) return known;
    const id = `${root.id} ${root.dataset.about ?? ""}`;
    const project = (root instanceof HTMLDialogElement && projectId()) || "workshop";
    const sheet: Sheet = {
      piece: { project, id, shape: "" },
      bench: benchOf(root),
      before: valuesIn(root),
      back: new Map(),
      entries: new Map(),
      isSent: false,
      hasNews: false,
      isPutAside: false,
    };
    sheets.set(root, sheet);
    return sheet;
  }

  async function open(root: HTMLElement) {
    const sheet = sheetOf(root);
    const left = await sheet.bench.take(sheet.piece);
    if (!left?.typed || sheets.get(root) !== sheet) return;
    // Some dialogs still show what was typed.
    const isThere = [...left.typed].every(([key, { value }]) => sheet.before.get(key) === value);
    const isBack = isThere || left.until > Date.now();
    if (!isBack && !isMuch(left.typed)) return;
    if (isBack) giveBack(root, sheet, left);
    else sheet.offered = left;
    sheet.hasNews = false;
    if (!isBack || sheet.entries.size) tellOf(root, sheet, left, isBack);
  }

  function opened(box: HTMLDialogElement) {
    escaping = undefined;
    box.returnValue = "";
    if (controlsIn(box).size) void open(box);
  }

  function closed(box: HTMLDialogElement) {
    const sheet = sheets.get(box);
    const isEscaped = escaping?.target === box && !escaping.defaultPrevented;
    if (!sheet) return;
    sheet.isPutAside = !isEscaped && box.returnValue === PUT_ASIDE;
    if (!isEscaped && sheet.isSent && !sheet.isPutAside && box.returnValue !== LEFT) {
      typingIsDone(box);
      return;
    }
    // A room that leads on to something else speaks of that.
    const isNews = sheet.hasNews && box.returnValue !== LEFT && isMuch(entered(box, sheet));
    sheet.bench.leave();
    putAway(box);
    if (isNews) toast("Rozdělané úpravy najdeš při dalším otevření.");
  }

  function noteEntry({ target, type }: Event) {
    const control = controlAt(target);
    // Fields tell of their changes themselves.
    if (!control || (type === "click" && control === target)) return;
    const root = rootOf(control);
    if (!root) return;
    const sheet = sheetOf(root);
    const key = [...controlsIn(root)].find(([, each]) => each === control)?.[0];
    if (key === undefined) return;
    const from = sheet.entries.get(key)?.from ?? sheet.before.get(key) ?? null;
    record(root, sheet, key, { from, value: entryIn(control), work: workIn(control) });
    sheet.hasNews = true;
  }

  function noteSending({ target }: Event) {
    const box =
      target instanceof Element && (target.matches("form") ? target : target.closest("button"))?.closest("dialog");
    const sheet = box && sheets.get(box);
    if (sheet) sheet.isSent = true;
  }

  /** A form on a screen follows its record as long as nobody types. */
  function lookAt({ target }: Event) {
    const root = target instanceof HTMLElement ? rootOf(target) : undefined;
    if (!root || root instanceof HTMLDialogElement) return;
    const sheet = sheetOf(root);
    if (!sheet.entries.size) sheet.before = valuesIn(root);
  }

  new MutationObserver((changes) => {
    for (const { target, oldValue } of changes) {
      if (target instanceof HTMLDialogElement) {
        if (target.open !== sheets.has(target)) (target.open ? opened : closed)(target);
      } else if (target instanceof HTMLElement && target.dataset.screen && !target.ariaBusy) {
        for (const form of target.querySelectorAll<HTMLElement>(FORMS)) if (!benches.has(form)) void open(form);
      } else if (target instanceof HTMLElement && target.matches(FORMS) && target.dataset.about !== oldValue) {
        // It shows another record from here on.
        sheets.get(target)?.bench.leave();
        putAway(target);
        void open(target);
      }
    }
  }).observe(document.body, {
    subtree: true,
    attributeOldValue: true,
    attributeFilter: ["open", "aria-busy", "data-about"],
  });

  document.addEventListener(
    "cancel",
    (event) => {
      if (event.target instanceof HTMLDialogElement) escaping = event;
    },
    { capture: true },
  );
  for (const type of ["focusin", "pointerdown"]) document.addEventListener(type, lookAt, { capture: true });
  // Ahead of whatever closes the dialog.
  for (const type of ["click", "submit"]) document.addEventListener(type, noteSending, { capture: true });
  for (const type of ["input", "change", "click"]) document.addEventListener(type, noteEntry);
  document.addEventListener("submit", ({ target }) => {
    if (target instanceof HTMLElement && !target.closest("dialog")) typingIsDone(target);
  });
}

function rootOf(control: HTMLElement): HTMLElement | undefined {
  // A field tells of its change when it loses the keyboard, and that may be after its dialog was closed.
  const box = control.closest("dialog");
  return (box ? box.open && box : control.closest<HTMLElement>(FORMS)) || undefined;
}
