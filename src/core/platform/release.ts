/** Which version this is, and which of two versions is newer. */

export const APP_VERSION = "2.40.1";
export const APP_VERSION_CODE = 55;

/** What the app's web site says of the newest release. */
export interface UpdateManifest {
  version?: unknown;
  versionCode?: unknown;
  apkUrl?: unknown;
  pageUrl?: unknown;
}

export function isNewer(manifest: unknown): manifest is UpdateManifest {
  if (typeof manifest !== "object" || manifest === null) return false;
  const { version, versionCode } = manifest as UpdateManifest;
  if (typeof versionCode === "number" && Number.isFinite(versionCode) && versionCode > APP_VERSION_CODE) return true;
  if (typeof version !== "string") return false;
  const theirs = numbersOf(version);
  const ours = numbersOf(APP_VERSION);
  for (let part = 0; part < Math.max(theirs.length, ours.length); part++) {
    const difference = (theirs[part] ?? 0) - (ours[part] ?? 0);
    if (difference) return difference > 0;
  }
  return false;
}

const numbersOf = (version: string) => version.split(".").map((part) => Number(part) || 0);
