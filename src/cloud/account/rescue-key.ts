/** Shows the sync key as the way back to the data when the password is forgotten: a password cannot be restored. */
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog } from "../../core/platform/elements.ts";
import { download, plainText } from "../../core/platform/files.ts";
import { toast } from "../../core/platform/toast.ts";
import { getSyncKey, syncUser } from "./account-store.ts";

export function setupRescueKey(): void {
  button("recovery-copy").onclick = () =>
    copyText(getSyncKey(), "Záchranný klíč zkopírován.", "Kopírování není dostupné, opiš si klíč.");
  button("recovery-save").onclick = save;
}

/** `fresh` right after the account was made. */
export function showRescueKey(fresh = false): void {
  byId("recovery-intro").textContent = fresh
    ? "Účet je založený. Heslo nejde obnovit, proto si teď ulož tenhle klíč (vytiskni, vyfoť nebo stáhni do souboru)."
    : "Tímhle klíčem se k datům dostaneš i bez hesla.";
  byId("recovery-key").textContent = getSyncKey();
  openDialog(dialog("rescue-key-dialog"));
}

export async function copyText(text: string, done: string, refused: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    toast(done);
  } catch {
    toast(refused);
  }
}

function save(): void {
  const lines = [
    "Zelvorn – záchranný klíč",
    `Účet: ${syncUser() || "—"}`,
    `Klíč: ${getSyncKey()}`,
    "",
    "Když zapomeneš heslo, otevři pod přihlášením „Zapomenuté heslo? Přihlásit záchranným klíčem“ a vlož tento klíč.",
    "Kdo tento klíč má, vidí tvoje data. Nikomu ho neposílej.",
  ];
  download(plainText(lines.map((line) => `${line}\n`).join("")), "Zelvorn-zachranny-klic.txt", "text/plain");
}
