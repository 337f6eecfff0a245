/**
 * What a person can do, each thing once. Whoever does the work defines the command; every button with its name in
 * `data-command` runs it, and is grey while it isn't possible, wherever the button stands.
 */
import { COMMANDS, type CommandName, type Need } from "./command-table.ts";
import { toast } from "./toast.ts";

interface CommandWork {
  /** What it does; until an answer that takes time has come, it can't be chosen again. */
  run(): unknown;
  /** What it needs beside `needs` in the table. */
  isPossible?(): boolean;
  /** Only of a command that switches something: whether that is on. */
  isOn?(): boolean;
  /** It lasts until it is chosen again, which is always possible. */
  readonly isMode?: true;
  /** Only of a command whose buttons say what is set: their text. */
  text?(): string;
}

const works = new Map<CommandName, CommandWork>();
const running = new Set<CommandName>();
/** Until the workspace is there, nothing that needs one is possible. */
let meets: (need: Need) => boolean = () => false;

export function define(name: CommandName, work: CommandWork): void {
  works.set(name, work);
  commandsChanged();
}

/** Says how the things that commands need are found out. */
export function answerNeeds(answer: (need: Need) => boolean): void {
  meets = answer;
  commandsChanged();
}

/** Whether its tool is part of this app. */
export const isDefined = (name: CommandName): boolean => works.has(name);

export function isPossible(name: CommandName): boolean {
  const work = works.get(name);
  if (!work || running.has(name)) return false;
  if (work.isMode && work.isOn?.()) return true;
  const { needs } = COMMANDS[name];
  return (!needs || meets(needs)) && (work.isPossible?.() ?? true);
}

/** Undefined of a command that switches nothing. */
export const isOn = (name: CommandName): boolean | undefined => works.get(name)?.isOn?.();

/** Does nothing while it isn't possible, or says what is missing. */
export function runCommand(name: CommandName): void {
  if (isPossible(name)) void finish(name, works.get(name)?.run());
  else if (COMMANDS[name].asksForPart && meets("rest") && !meets("part")) toast("Nejdřív vyber díl.");
}

async function finish(name: CommandName, work: unknown): Promise<void> {
  if (!(work instanceof Promise)) return;
  running.add(name);
  commandsChanged();
  try {
    await work;
  } finally {
    running.delete(name);
    commandsChanged();
  }
}

let isWaiting = false;

/** Something has changed by which commands are possible or on; their buttons follow, once for a whole turn. */
export function commandsChanged(): void {
  if (!isWaiting) queueMicrotask(showButtons);
  isWaiting = true;
}

const shownTexts = new WeakMap<HTMLElement, string>();

function showButtons(): void {
  isWaiting = false;
  for (const button of document.querySelectorAll<HTMLButtonElement>("button[data-command]")) showButton(button);
}

/** Brings a button in line with its command; one that was just made need not wait for the next change. */
export function showButton(button: HTMLButtonElement): void {
  const name = button.dataset.command as CommandName;
  const work = works.get(name);
  button.disabled = !isPossible(name);
  const text = work?.text?.();
  // The same text stays, or its translation would flicker.
  if (text !== undefined && shownTexts.get(button) !== text) button.textContent = text;
  if (text !== undefined) shownTexts.set(button, text);
  const state = work?.isOn?.();
  if (state === undefined) return;
  if (button.role === "menuitemcheckbox") button.ariaChecked = String(state);
  else button.ariaPressed = String(state);
}

export function followCommandButtons(): void {
  document.addEventListener("click", ({ target }) => {
    const button = target instanceof Element ? target.closest<HTMLButtonElement>("button[data-command]") : null;
    if (button) runCommand(button.dataset.command as CommandName);
  });
}
