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
  /** The account's login fingerprint, an empty text after logging out. The host reports prints with it. */
  setSyncKey?(token: string): void;
  /** `kind` says what the notification is about; a new one takes the place of the last of its kind. */
  sendLocalNotification?(title: string, body: string, kind: string): void;
}

declare global {
  interface Window {
    TrelmoNative?: NativeHost;
  }
}

export const nativeHost = (): NativeHost | undefined => window.TrelmoNative;

/** The page is served by the desktop companion. */
export const isPcCompanion = (): boolean => location.host === "127.0.0.1:18790";
