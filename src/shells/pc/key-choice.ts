/** The keys that are in force on this device. */
import { isDefined } from "../../core/platform/commands.ts";
import { onSettingElsewhere, readSetting, writeSetting } from "../../core/platform/key-value.ts";
import { BINDINGS, type CommandBinding } from "./key-bindings.ts";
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
  });
  return {
    current: () => map,
    change(next) {
      map = next;
      writeSetting(KEYS_STORAGE, writeKeyMap(map));
    },
    offered: () => BINDINGS.filter(({ command }) => isDefined(command)),
  };
}
