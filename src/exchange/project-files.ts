/** The open project as files: the backup that comes back as a new project, and what the export dialog makes of the model. */
import { MAX_PROJECT_BYTES } from "../core/model/limits.ts";
import { parseProject, serializeProject } from "../core/model/project-document.ts";
import { define } from "../core/platform/commands.ts";
import { fileChoice } from "../core/platform/controls.ts";
import { onPress } from "../core/platform/elements.ts";
import { download, filename, readProjectFile } from "../core/platform/files.ts";
import { on } from "../core/platform/page-events.ts";
import type { Session } from "../core/session/session.ts";
import type { Editor } from "../editor/editor-interface.ts";
import { type ExportHost, setupExportDialog } from "./export-dialog.ts";

interface ProjectFilesHost extends Omit<ExportHost, "editor">, Pick<Session, "importProject" | "run"> {
  readonly editor: Editor;
}

export function setupProjectFiles(host: ProjectFilesHost): void {
  define("downloadBackup", { isPossible: () => Boolean(host.getProject()), run: () => downloadBackup(host) });
  onPress("error-backup", () => downloadBackup(host));
  setupBackupImport(host);
  if (host.editor.available) setupExportDialog({ ...host, editor: host.editor });
}

/** Downloads the open project as it is in memory: this must help exactly when saving fails. */
function downloadBackup({ getProject, toast }: ProjectFilesHost): void {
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

function setupBackupImport({ run, importProject }: ProjectFilesHost): void {
  const importFile = (file: File) => void run(() => importProject(() => readProjectFile(file, parseProject)));
  define("openBackup", { run: fileChoice("file", importFile) });
  on("trelmo:import-backup", ({ file }) => importFile(file));
}
