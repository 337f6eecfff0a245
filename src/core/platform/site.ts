/**
 * The service's public address, without a slash at the end: the app's own, unless the build names another with
 * VITE_SITE_URL. Builds for the Android app and the desktop companion, which are served from the device, need that.
 */
export const SITE_URL: string = (import.meta.env.VITE_SITE_URL || (globalThis.location?.origin ?? "")).replace(
  /\/+$/,
  "",
);
