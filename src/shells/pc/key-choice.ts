/** The keys that are in force on this device. */
import { answerKeys, keysChanged } from "../../core/platform/command-keys.ts";
import { isDefined } from "../../core/platform/commands.ts";
import { onSettingElsewhere, readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { isPcShell } from "../../core/platform/pc-layout.ts";
import { BINDINGS, type CommandBinding, keyInForce } from "./key-bindings.ts";
import { type KeyMap, readKeyMap, writeKeyMap } from "./key-map.ts";

const KEYS_STORAGE = "trelmo-pc-keys";

export interface KeyChoice {
  current(): KeyMap;
  /** Without a store the choice lasts as long as the page. */
  change(next: KeyMap): void;
  /** What a person can choose a key for: a tool that isn't there yet keeps its key unseen. */
  offered(): readonly CommandBinding[];
}

export function loadKeyChoice(): KeyChoice {
  const stored = () => readKeyMap(BINDINGS, readSetting(KEYS_STORAGE));
  let map = stored();
  onSettingElsewhere(KEYS_STORAGE, () => {
    map = stored();
    keysChanged();
  });
  const none: KeyMap = new Map();
  answerKeys((command) => keyInForce(isPcShell() ? map : none, command));
  return {
    current: () => map,
    change(next) {
      map = next;
      writeSetting(KEYS_STORAGE, writeKeyMap(map));
      keysChanged();
    },
    offered: () => BINDINGS.filter(({ command }) => isDefined(command)),
  };
}
