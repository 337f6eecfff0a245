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
}

declare global {
  interface Window {
    TrelmoNative?: NativeHost;
  }
}

export const nativeHost = (): NativeHost | undefined => window.TrelmoNative;
