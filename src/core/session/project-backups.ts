/** A project as one file: out of the app at any time, and back as a new project. */
import { MAX_PROJECT_BYTES } from "../model/mesh-data.ts";
import { parseProject, serializeProject } from "../model/project-document.ts";
import { button, input } from "../platform/elements.ts";
import { download, filename, readProjectFile } from "../platform/files.ts";
import { on } from "../platform/page-events.ts";
import type { Session } from "./session.ts";

/** Downloads the open project as it is in memory: this must help exactly when saving fails. */
export function downloadBackup({ getProject, toast }: Session): void {
  const project = getProject();
  if (!project) return;
  const file = new Blob([serializeProject(project)]);
  download(file, `${filename(project.name)}.zelvorn.json`, "application/json");
  toast(
    file.size > MAX_PROJECT_BYTES
      ? "Záloha má přes 32 MB a nepůjde načíst zpět. Rozděl projekt na menší."
      : "Záloha projektu připravena ke stažení",
  );
}

export function setupBackupImport(session: Session): void {
  const importFile = (file: File) =>
    void session.run(() => session.importProject(() => readProjectFile(file, parseProject)));
  const picker = input("file");
  button("import-project").addEventListener("click", () => picker.click());
  picker.addEventListener("change", () => {
    const [file] = picker.files ?? [];
    if (file) importFile(file);
    picker.value = "";
  });
  on("trelmo:import-backup", ({ file }) => importFile(file));
}
