/** The backups of more than one project. */
export const FULL_BACKUP = "trelmo-full-backup";
export const WORKSHOP_BACKUP = "trelmo-print-workshop";

/** What a backup says of itself before its content, which may be longer than a text can be. */
export async function backupHead(file: Blob): Promise<{ format?: string | undefined; savedAt?: string | undefined }> {
  const start = await file.slice(0, 1000).text();
  const member = (name: string) => new RegExp(`^\\s*\\{[^{[]*"${name}"\\s*:\\s*"([^"]*)"`).exec(start)?.[1];
  return { format: member("format"), savedAt: member("savedAt") };
}
