/** Where the app runs: inside the Android app, in the window of the desktop companion, or in a browser. */

/** The Android app puts this object into the page. Its presence marks that app; what a version of it lacks is absent. */
export interface NativeHost {
  hasRecoveredPhoto?(): boolean;
  clearRecoveredPhoto?(): void;
  /** Only the answer `true` opens the transfer. */
  beginDownload(name: string, type: string): unknown;
  beginShare?(name: string, type: string): unknown;
  writeDownloadChunk(base64: string): void;
  finishDownload(): void;
  cancelDownload(): void;
  openUpdateUrl?(address: string): void;
  /** Prints a page that stands alone, or saves it as a PDF. */
  printHtml?(html: string, title: string): void;
  /** The account's login fingerprint, an empty text after logging out. The host reports prints with it. */
  setSyncKey?(token: string): void;
  /** `kind` says what the notification is about; a new one takes the place of the last of its kind. */
  sendLocalNotification?(title: string, body: string, kind: string): void;
  hasPostNotificationsPermission?(): unknown;
  requestPostNotificationsPermission?(): void;
  /** The host reads the notifications of printer apps as these preferences say, a record as JSON. */
  saveNotificationPrefs?(json: string): void;
  isNotificationAccessEnabled?(): unknown;
  openNotificationAccess?(): void;
  /** The prints that it found there, a list as JSON. */
  getCapturedPrints?(): string;
  dismissCapturedPrint?(id: string): void;
  clearCapturedPrints?(): void;
}

declare module "./page-events.ts" {
  interface PageEvents {
    /** The Android app has come back to the foreground. */
    "trelmo-resume": undefined;
  }
}

declare global {
  interface Window {
    TrelmoNative?: NativeHost;
  }
}

export const nativeHost = (): NativeHost | undefined => window.TrelmoNative;

/** What the Android app answers; undefined outside of it, where its version lacks the method, and when that fails. */
export function askHost<Answer>(ask: (host: NativeHost) => Answer): Answer | undefined {
  const host = nativeHost();
  try {
    return host && ask(host);
  } catch {
    return undefined;
  }
}

/** The page is served by the desktop companion. */
export const isPcCompanion = (): boolean => location.host === "127.0.0.1:18790";

/** What the app runs in: its Android host, the desktop companion on one of two systems, or any browser. */
export type AppHost = "android" | "windows" | "linux" | "browser";

export function appHost(): AppHost {
  if (nativeHost()) return "android";
  if (!isPcCompanion()) return "browser";
  return /windows/i.test(navigator.userAgent) ? "windows" : "linux";
}

/** The page comes from this computer, be it the companion or a development server. */
export const isServedLocally = (): boolean => ["127.0.0.1", "localhost", "[::1]"].includes(location.hostname);
