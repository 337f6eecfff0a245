/**
 * What somebody types into a dialog, or into a form on a screen, is theirs until it is sent or given up:
 * 1. Every entry is noted with what stood there before (`noteEntry`), and the workbench stores them while the typing goes on.
 * 2. A dialog says when its work is done: it closes, or calls what `beginWork` gave it. Then they are forgotten. They stay after
 *    Escape, and when the page was lost.
 * 3. When the same is `opened` again soon, they stand there again. Whoever closed the dialog themselves, or comes back on
 *    another day, begins anew, and finds them one press away (`last-time.ts`).
 * 4. A field that was changed elsewhere meanwhile stays so, and the entry that gives way to it is named: there, and when there is
 *    much work in it, on the screen until somebody has read it.
 */
import { DISMISSED, ESCAPED, TO_BE_CONTINUED } from "../platform/dialogs.ts";
import { inLanguage } from "../platform/i18n.ts";
import {
  A_MOMENT,
  controlAt,
  controlsIn,
  enter,
  MUCH_WORK,
  nameOf,
  textOf,
  valueIn,
  valuesIn,
  workIn,
} from "../platform/kept-controls.ts";
import { drop, raise } from "../platform/page-events.ts";
import { toast } from "../platform/toast.ts";
import { createWorkbench, type Piece, type Workbench } from "../store/workbench.ts";
import { hideLastTime, tellOfChanged, tellOfLastTime } from "./last-time.ts";

interface Entry {
  /** What stood there before. Where that is another value now, the entry doesn't fit; null for a control that came later. */
  readonly from: string | null;
  readonly value: string;
  readonly work: number;
}

/** In the order in which they were made, as one may depend on another. */
type Entries = ReadonlyMap<string, Entry>;

interface Kept {
  readonly typed: Entries;
  /** It comes back by itself until then; later it is on offer. */
  readonly until: number;
}

/** A dialog that is open, or a form that was looked at. */
interface Sheet {
  readonly piece: Piece;
  readonly entries: Map<string, Entry>;
  before: ReadonlyMap<string, string>;
  /** What lies there from last time, as long as nobody has taken it up. */
  offered?: Kept | undefined;
}

/** Whoever comes back after lunch goes on; on another day they begin something else more often than not. */
const BACK_WITHIN_MS = 12 * 3_600_000;

const FORMS = "[data-screen] form[id]:not(dialog form)";

const sheets = new Map<HTMLElement, Sheet>();
const benches = new Map<HTMLElement, Workbench<Kept>>();
/** What was made while its dialog was open for something else already, by the ids of the pieces. */
const madeLate = new Set<string>();
let projectOfDialogs: () => string | undefined;

/** `projectId` names the project that the dialogs of the shown screen belong to, if they do. */
export function followTyping(projectId: () => string | undefined): void {
  projectOfDialogs = projectId;
  new MutationObserver((changes) => {
    for (const { target, attributeName, oldValue } of changes) {
      if (target instanceof HTMLDialogElement) {
        const sheet = sheets.get(target);
        if (target.open && !sheet && controlsIn(target).size) void opened(target);
        else if (!target.open && sheet) closed(target, sheet);
      } else if (!(target instanceof HTMLElement)) continue;
      else if (target.dataset.screen && !target.ariaBusy) {
        for (const form of target.querySelectorAll<HTMLElement>(FORMS)) if (!benches.has(form)) void opened(form);
      } else if (attributeName === "data-about" && target.matches(FORMS) && target.dataset.about !== oldValue) {
        // It shows another record from here on.
        putAway(target);
        void opened(target);
      }
    }
  }).observe(document.body, {
    subtree: true,
    attributeOldValue: true,
    attributeFilter: ["open", "aria-busy", "data-about"],
  });
  for (const type of ["focusin", "pointerdown"]) document.addEventListener(type, lookAt, { capture: true });
  for (const type of ["input", "change", "click"]) document.addEventListener(type, noteEntry);
  // What is typed behind the values that are being sent would be gone with them.
  const keepOut = (event: Event) => {
    if ((event.target as Element).closest("form[aria-busy=true]")) drop(event);
  };
  document.addEventListener("beforeinput", keepOut, { capture: true });
  document.addEventListener("submit", ({ target }) => {
    if (target instanceof HTMLElement && !target.closest("dialog")) typingIsDone(target);
  });
}

function pieceOf(root: HTMLElement): Piece {
  const project = (root instanceof HTMLDialogElement && projectOfDialogs()) || "workshop";
  return { project, id: `${root.id} ${root.dataset.about ?? root.dataset.for ?? ""}`, shape: "" };
}

function sheetOf(root: HTMLElement): Sheet {
  const sheet = sheets.get(root) ?? { piece: pieceOf(root), entries: new Map(), before: valuesIn(root) };
  sheets.set(root, sheet);
  return sheet;
}

function benchOf(root: HTMLElement): Workbench<Kept> {
  const asItIs = (kept: Kept) => kept;
  // Nobody is asked for the sake of what is only on offer.
  const isAskedAbout = ({ typed, until }: Kept) => until > Date.now() && isMuch(typed);
  const json = {
    from: ({ typed, until }: Kept) => ({ typed: [...typed], until }),
    to(stored: unknown): Kept {
      const { typed, until } = stored as { typed: [string, Entry][]; until: number };
      return { typed: new Map(typed), until };
    },
  };
  const bench = benches.get(root) ?? createWorkbench({ pack: asItIs, unpack: asItIs, isMuch: isAskedAbout, json });
  benches.set(root, bench);
  return bench;
}

/** A form on a screen follows its record as long as nobody types. */
function lookAt({ target }: Event) {
  const root = target instanceof HTMLElement ? rootOf(target) : undefined;
  if (!root || root instanceof HTMLDialogElement) return;
  const sheet = sheetOf(root);
  if (!sheet.entries.size) sheet.before = valuesIn(root);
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
  record(root, sheet, key, { from, value: valueIn(control), work: workIn(control) });
}

function rootOf(control: HTMLElement): HTMLElement | undefined {
  // A field tells of its change when it loses the keyboard, and that may be after its dialog was closed.
  const box = control.closest("dialog");
  return (box ? box.open && box : control.closest<HTMLElement>(FORMS)) || undefined;
}

function record(root: HTMLElement, sheet: Sheet, key: string, entry: Entry) {
  const { entries, piece } = sheet;
  const bench = benchOf(root);
  if (!entries.size) bench.begin(piece, () => keptOf(root, sheet));
  entries.delete(key);
  entries.set(key, entry);
  bench.changed();
}

/** What is kept of it, if it took more than a moment; in the place of what is on offer, if it is as much. */
function keptOf(root: HTMLElement, sheet: Sheet): Kept | undefined {
  const typed = entered(root, sheet);
  if (sheet.offered ? !isMuch(typed) : workOf(typed) <= A_MOMENT) return sheet.offered;
  const isDismissed = root instanceof HTMLDialogElement && root.returnValue === DISMISSED;
  return { typed, until: isDismissed ? 0 : Date.now() + BACK_WITHIN_MS };
}

/** What a person has entered and nobody has changed since. */
function entered(root: HTMLElement, { entries }: Sheet): Entries {
  const values = valuesIn(root);
  return new Map([...entries].filter(([key, { from, value }]) => value !== from && values.get(key) === value));
}

const workOf = (entries: Entries): number => [...entries.values()].reduce((sum, { work }) => sum + work, 0);

const isMuch = (entries: Entries): boolean => workOf(entries) >= MUCH_WORK;

/** Whether something stands there that isn't sent yet: it is not to be written over without a question. */
export function isTypedInto(root: HTMLElement): boolean {
  const sheet = sheets.get(root);
  return sheet !== undefined && workOf(entered(root, sheet)) > A_MOMENT;
}

function closed(box: HTMLDialogElement, sheet: Sheet) {
  if (![ESCAPED, DISMISSED, TO_BE_CONTINUED].includes(box.returnValue)) {
    typingIsDone(box);
    return;
  }
  // A room that leads on to something else speaks of that.
  const isNews = box.returnValue !== TO_BE_CONTINUED && isMuch(entered(box, sheet));
  putAway(box);
  if (isNews) toast("Rozdělané úpravy najdeš při dalším otevření.");
}

/** To be called when a form has done its work without being sent, or a dialog without being closed. */
export function typingIsDone(root: HTMLElement): void {
  const sheet = sheets.get(root);
  // Whoever sent it may have left since.
  if (!sheet || sheet.entries.size) benchOf(root).end(undefined, sheet?.piece ?? pieceOf(root));
  putAway(root);
  // Who types on there begins anew.
  if (rootOf(root)) sheetOf(root);
}

/**
 * To be called when a dialog begins to make something and stays open; what this returns says that it is made. By then somebody
 * may have left the dialog, opened it for something else or typed on there, and what they have typed stays.
 */
export function beginWork(root: HTMLElement): () => void {
  const { piece, entries } = sheetOf(root);
  const sent = new Map(entries);
  return () => {
    const sheet = sheets.get(root);
    if (sheet?.piece.id !== piece.id) {
      benchOf(root).end(undefined, piece);
      if (sheet) madeLate.add(piece.id);
    } else if ([...sheet.entries].every(([key, { value }]) => sent.get(key)?.value === value)) typingIsDone(root);
  };
}

function putAway(root: HTMLElement) {
  if (sheets.has(root)) benchOf(root).leave();
  hideLastTime(root);
  sheets.delete(root);
}

async function opened(root: HTMLElement) {
  const sheet = sheetOf(root);
  const kept = await benchOf(root).take(sheet.piece);
  if (madeLate.delete(sheet.piece.id)) {
    benchOf(root).end(undefined, sheet.piece);
    return;
  }
  // An earlier version stored the entries alone.
  if (!kept?.typed || sheets.get(root) !== sheet) return;
  const bring = () => bringBack(root, sheet, kept);
  // Some dialogs still show what was typed.
  const isThere = [...kept.typed].every(([key, { value }]) => sheet.before.get(key) === value);
  if (isThere || kept.until > Date.now()) {
    const giveUp = bring();
    if (sheet.entries.size) tellOfLastTime(root, bring, giveUp);
  } else {
    sheet.offered = kept;
    tellOfLastTime(root, bring);
  }
}

/** Returns what gives it up again: then all is as it began, but for what has changed since. */
function bringBack(root: HTMLElement, sheet: Sheet, { typed }: Kept): () => void {
  // Of what is only being made nothing can have changed meanwhile: it begins as it was used last.
  const isNew = !root.dataset.about;
  const { entries, piece } = sheet;
  const before = valuesIn(root);
  sheet.before = before;
  sheet.offered = undefined;
  const changed: string[] = [];
  // One entry that comes back may change the next.
  const newer = new Set(entries.keys());
  for (const [key, entry] of typed) {
    const control = controlsIn(root).get(key);
    if (!control) continue;
    const now = before.get(key) ?? null;
    const from = now === entry.value ? entry.from : now;
    if (!newer.has(key) && (isNew || from === null || from === entry.from)) {
      enter(control, entry.value);
      record(root, sheet, key, { ...entry, from });
    } else if (now !== entry.value) {
      const name = nameOf(control) || titleOf(root);
      const text = textOf(control, entry.value);
      changed.push(text ? `${name} ${inLanguage(`„${text}“`)}` : name);
      if (entry.work >= MUCH_WORK) raise("zelvorn:merge-notes", [givenUpNote(root, name, text)]);
    }
  }
  tellOfChanged(root, changed);
  // Nothing is left of it that could be named once more.
  if (!entries.size && changed.length === typed.size) benchOf(root).end(undefined, piece);
  const back = valuesIn(root);
  return () => {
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
  };
}

const titleOf = (root: HTMLElement): string => root.querySelector("h2")?.textContent?.trim() ?? "";

function givenUpNote(root: HTMLElement, name: string, text: string) {
  const place = [...new Set([titleOf(root), name])].filter(Boolean).join(", ");
  return {
    text: text
      ? `${place}: platí, co je tam teď. Z minula bylo rozepsané „${text}“.`
      : `${place}: platí, co je tam teď, a ne co bylo rozdělané z minula.`,
  };
}
