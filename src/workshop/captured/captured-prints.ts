/** Prints that were noticed in a printer's app and wait to be logged: those of the Android app, and samples made here. */
import { isRecord } from "../../core/model/checks.ts";
import { readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { askHost } from "../../core/platform/native-host.ts";
import type { CapturedEntry } from "../print-log/log-sources.ts";

export interface CapturedPrint extends CapturedEntry {
  readonly id: string;
  /** In milliseconds. */
  readonly createdAt?: number;
}

const LOCAL_KEY = "trelmo-captured-local-v1";
const MOST_LOCAL = 30;

/** The newest first, each once; the Android app knows more about a print than the page. */
export function getAllCapturedPrints(): CapturedPrint[] {
  const prints = new Map<string, CapturedPrint>();
  for (const print of [...parsed(askHost((host) => host.getCapturedPrints?.())), ...loadLocalCapturedPrints()]) {
    if (!prints.has(print.id)) prints.set(print.id, print);
  }
  const time = ({ createdAt }: CapturedPrint) => Number(createdAt) || 0;
  return [...prints.values()].sort((a, b) => time(b) - time(a));
}

export function addCapturedPrint(print: CapturedPrint): void {
  saveLocalCapturedPrints([print, ...loadLocalCapturedPrints()]);
}

export function dismissCapturedPrint(id: string): void {
  askHost((host) => host.dismissCapturedPrint?.(id));
  saveLocalCapturedPrints(loadLocalCapturedPrints().filter((print) => print.id !== id));
}

export function clearCapturedPrints(): void {
  askHost((host) => host.clearCapturedPrints?.());
  saveLocalCapturedPrints([]);
}

const loadLocalCapturedPrints = () => parsed(readSetting(LOCAL_KEY));
const saveLocalCapturedPrints = (prints: readonly CapturedPrint[]) =>
  writeSetting(LOCAL_KEY, JSON.stringify(prints.slice(0, MOST_LOCAL)));

function parsed(text: string | null | undefined): CapturedPrint[] {
  try {
    const list: unknown = JSON.parse(text || "[]");
    return Array.isArray(list)
      ? list.filter((print) => isRecord(print) && typeof print.id === "string" && print.id)
      : [];
  } catch {
    return [];
  }
}
