import type { Plugin } from "vite";
import { APP_VERSION, APP_VERSION_CODE } from "../src/core/platform/release.ts";

/** Tells older versions of the app, wherever they run, what the site now serves. */
export function releaseManifest(): Plugin {
  return {
    name: "release-manifest",
    generateBundle() {
      const source = JSON.stringify({ version: APP_VERSION, versionCode: APP_VERSION_CODE });
      this.emitFile({ type: "asset", fileName: "latest.json", source });
    },
  };
}
