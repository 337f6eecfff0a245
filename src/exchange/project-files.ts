/** The open project as files: the backup that comes back as a new project, and what the export dialog makes of the model. */
import { backupHead, FULL_BACKUP, WORKSHOP_BACKUP } from "../core/model/backup-head.ts";
import { MAX_PROJECT_BYTES } from "../core/model/limits.ts";
import { parseProject, serializeProject } from "../core/model/project-document.ts";
import type { ListedProject } from "../core/model/types.ts";
import { define } from "../core/platform/commands.ts";
import { fileChoice } from "../core/platform/controls.ts";
import { onPress } from "../core/platform/elements.ts";
import { download, filename, readProjectFile } from "../core/platform/files.ts";
import { on, raise } from "../core/platform/page-events.ts";
import type { Session } from "../core/session/session.ts";
import type { Editor } from "../editor/editor-interface.ts";
import { type ExportHost, setupExportDialog } from "./export-dialog.ts";

interface ProjectFilesHost extends Omit<ExportHost, "editor">, Pick<Session, "importProject" | "run"> {
  readonly editor: Editor;
  listProjects(): Promise<readonly ListedProject[]>;
}

export function setupProjectFiles(host: ProjectFilesHost): void {
  define("downloadBackup", { isPossible: () => Boolean(host.getProject()), run: () => void downloadBackup(host) });
  onPress("error-backup", () => void downloadBackup(host));
  setupBackupImport(host);
  if (host.editor.available) setupExportDialog({ ...host, editor: host.editor });
}

/** Downloads the open project as it is in memory: this must help exactly when saving fails. */
async function downloadBackup({ getProject, listProjects, toast }: ProjectFilesHost): Promise<void> {
  const project = getProject();
  if (!project) return;
  const file = new Blob([serializeProject(project)]);
  let warning = "";
  const isSaved = download(file, `${filename(project.name)}.zelvorn.json`, "application/json", () => warning);
  if (file.size > MAX_PROJECT_BYTES) {
    warning = "Záloha má přes 32 MB a nepůjde načíst zpět. Rozděl projekt na menší.";
  } else {
    const others = await listProjects().catch(() => []);
    if (others.some(({ parentId }) => parentId === project.id))
      warning = "Záloha projektu připravena ke stažení. Podprojekty v ní nejsou, každý má svou vlastní.";
  }
  if (isSaved) toast(warning || "Záloha projektu připravena ke stažení");
}

function setupBackupImport({ run, importProject }: ProjectFilesHost): void {
  async function importFile(file: File) {
    const { format } = await backupHead(file);
    // Of more than a project: the inbox says what it holds, and restores it.
    if (format === FULL_BACKUP || format === WORKSHOP_BACKUP) return raise("trelmo:inbox-file", { file });
    return run(() => importProject(() => readProjectFile(file, parseProject)));
  }
  define("openBackup", { run: fileChoice("file", importFile) });
  on("trelmo:import-backup", ({ file }) => void importFile(file));
}
