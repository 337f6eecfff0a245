import { homedir } from "node:os";
import { join, resolve } from "node:path";
import { type Environment, settingsOf } from "../environment.ts";

export interface CompanionSettings {
  port: number;
  backupFolder: string;
  backupsKept: number;
  /** Where models lie that were opened in the slicer. */
  printFolder: string;
  /** The slicer's program; empty for the one that the system opens 3MF files with. */
  slicer: string;
}

export function readCompanionSettings(env: Environment): CompanionSettings {
  const { text, whole } = settingsOf(env);
  return {
    // The app recognises the companion by this port.
    port: 18790,
    backupFolder: resolve(text("BACKUP_DIR", join(homedir(), "Zelvorn", "zalohy"))),
    backupsKept: whole("BACKUPS_KEPT", 10, 1, 1000),
    printFolder: resolve(text("PRINT_DIR", join(homedir(), "Zelvorn", "tisk"))),
    slicer: text("SLICER", ""),
  };
}
