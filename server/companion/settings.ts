import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { type Environment, settingsOf } from "../environment.ts";

export interface CompanionSettings {
  port: number;
  backupFolder: string;
  backupsKept: number;
  /** The cloud API that the app on this computer uses. */
  cloudUrl: string;
}

export function readCompanionSettings(env: Environment): CompanionSettings {
  const { text, whole } = settingsOf(env);
  const cloudUrl = text("CLOUD_URL", "http://127.0.0.1:4180/api").replace(/\/+$/, "");
  if (!/^https?:\/\//.test(cloudUrl) || !URL.canParse(cloudUrl))
    throw new Error(`CLOUD_URL must be an address such as https://example.org/api, not "${cloudUrl}".`);
  return {
    // The app recognises the companion by this port.
    port: 18790,
    backupFolder: resolve(text("BACKUP_DIR", join(homedir(), "Zelvorn", "zalohy"))),
    backupsKept: whole("BACKUPS_KEPT", 10, 1, 1000),
    cloudUrl,
  };
}
