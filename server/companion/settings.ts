import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { type Environment, settingsOf } from "../environment.ts";

export interface CompanionSettings {
  port: number;
  backupFolder: string;
  backupsKept: number;
}

export function readCompanionSettings(env: Environment): CompanionSettings {
  const { text, whole } = settingsOf(env);
  return {
    // The app recognises the companion by this port.
    port: 18790,
    backupFolder: resolve(text("BACKUP_DIR", join(homedir(), "Zelvorn", "zalohy"))),
    backupsKept: whole("BACKUPS_KEPT", 10, 1, 1000),
  };
}
