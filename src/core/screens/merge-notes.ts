/**
 * What a person should know once the work of several devices or windows has met: of which entries only one could stay. The
 * notes stay on the screen, and over a restart, until somebody has read them.
 */
import "./merge-notes.css";
import { isRecord } from "../model/checks.ts";
import { EXTRAS, kindOf, PROFILE, QUOTE_DESIGN, type RecordKind } from "../model/record-joins.ts";
import type { RecordKey } from "../model/shared-records.ts";
import { button, byId, make } from "../platform/elements.ts";
import { onSettingElsewhere, readStored, removeSetting, writeSetting } from "../platform/key-value.ts";
import { on } from "../platform/page-events.ts";
import type { Session } from "../session/session.ts";
import { openSection } from "./navigation.ts";

export interface MergeNote {
  /** One or two whole sentences. */
  readonly text: string;
  /** The record that the note leads to. */
  readonly key?: RecordKey | undefined;
  /** Nothing has met: the note says it all. */
  readonly isAlone?: boolean;
}

declare module "../platform/page-events.ts" {
  interface PageEvents {
    /** Whoever finds something that could not be joined says so here. */
    "zelvorn:merge-notes": readonly MergeNote[];
  }
}

const ENTRY = "trelmo-merge-notes";

export function setupMergeNotes(session: Session): void {
  let notes: readonly MergeNote[];

  function show(now = storedNotes()) {
    notes = now;
    byId("merge-notes").hidden = notes.length === 0;
    byId("merge-notes-title").hidden = notes.every(({ isAlone }) => isAlone);
    byId("merge-notes-list").replaceChildren(...notes.map((note) => row(session, note)));
  }

  on("zelvorn:merge-notes", (found) => {
    // Two projects may have one name.
    const isKnown = ({ text, key }: MergeNote) => notes.some((note) => note.text === text && note.key === key);
    show([...found.filter((note) => !isKnown(note)), ...notes]);
    writeSetting(ENTRY, JSON.stringify(notes));
  });
  button("merge-notes-done").onclick = () => {
    removeSetting(ENTRY);
    show([]);
  };
  // What was read in one window need not be read in another.
  onSettingElsewhere(ENTRY, () => show());
  show();
}

function row(session: Session, { text, key }: MergeNote): HTMLElement {
  const item = make("li");
  item.append(make("span", "", text));
  const lead = key && leadTo(session, key);
  if (lead) {
    const open = make("button", "quiet", "Ukázat");
    open.onclick = lead;
    item.append(open);
  }
  return item;
}

/** Where a person sees a record of this kind; there is no such place for a single customer. */
const PLACES: Partial<Record<RecordKind, readonly [screen: string, tab?: string]>> = {
  l: ["library"],
  "s:spools": ["stock", "spools"],
  "s:quotes": ["stock", "quotes"],
  "s:prints": ["stock", "quotes"],
  "s:printers": ["settings", "printers"],
  [PROFILE]: ["settings", "printers"],
  [QUOTE_DESIGN]: ["settings", "quotes"],
  [EXTRAS]: ["stock", "spools"],
};

function leadTo(session: Session, key: RecordKey): (() => unknown) | undefined {
  if (key.startsWith("p:")) return () => session.run(() => session.openProject(key.slice(2)));
  const place = PLACES[kindOf(key)];
  return place && (() => openSection(session, ...place));
}

function storedNotes(): readonly MergeNote[] {
  const stored = readStored(ENTRY);
  return Array.isArray(stored) ? stored.filter((note) => isRecord(note) && typeof note.text === "string") : [];
}
