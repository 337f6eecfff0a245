/** Small settings and flags of this device. A browser that refuses the store leaves the defaults in force. */

export function readSetting(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** False in private windows and on full disks: then the setting lasts as long as the page. */
export function writeSetting(key: string, value: string): boolean {
  try {
    localStorage.setItem(key, value);
    return true;
  } catch {
    return false;
  }
}

/** Whether settings outlive the page. */
export function keepsSettings(): boolean {
  const name = "trelmo-probe";
  const kept = writeSetting(name, "1");
  removeSetting(name);
  return kept;
}

export function removeSetting(key: string): void {
  try {
    localStorage.removeItem(key);
  } catch {
    // As above.
  }
}
