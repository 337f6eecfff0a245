/**
 * What a device keeps for all its people. Whatever else is stored on it belongs to the account: it is put aside when somebody
 * else logs in, and comes back with its owner.
 */
export const DEVICE_SETTINGS = {
  language: "trelmo-lang",
  reducedMotion: "trelmo-reduced-motion",
  lowPower: "trelmo-low-power",
  cursorTips: "trelmo-pc-tips",
  /** Hints that were seen. */
  firstTour: "trelmo-pc-tour",
  videoTour: "trelmo-video-tour-v1",
  earlierVideoTour: "trelmo-quick-tour-v1",
  /** A shared project that was opened before anybody had logged in: it belongs to whoever does. */
  waitingProject: "trelmo-shared-waiting",
  /** Whose the other settings are. */
  owner: "trelmo-device-owner",
  /** Who is logged in. They are gone before anybody else can come. */
  syncKey: "trelmo-sync-key",
  syncVersion: "trelmo-sync-version",
  syncUser: "trelmo-sync-user",
  syncDevice: "trelmo-sync-device",
} as const;

/** The same in the databases: a whole one, one of its stores, or one row. */
const DEVICE_ROWS: readonly (readonly string[])[] = [
  // By this a database is known again.
  ["nubrix", "settings", "madeAt"],
  // Says whose the others are.
  ["nubrix", "settings", "holder"],
  // Opens the secrets, which do belong to the account.
  ["trelmo-secrets", "keys"],
  // Solids are found only by whoever has their recipe.
  ["zelvorn-solids"],
  ["zelvorn-put-aside"],
  ["zelvorn-set-aside"],
];

export const isOfDevice = (database: string, store = "", key: unknown = ""): boolean =>
  DEVICE_ROWS.some((kept) => kept.every((part, at) => part === [database, store, key][at]));
