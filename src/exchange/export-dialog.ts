/** The model, or one part of it, as a file for slicers, 3D engines and the game; checked before anything is written. */
import "./export-dialog.css";
import { checkBedFit } from "../core/model/bed-fit.ts";
import { czechNumber } from "../core/model/numbers.ts";
import { counted } from "../core/model/phrases.ts";
import { Refusal } from "../core/model/refusal.ts";
import type { ProjectRecord } from "../core/model/types.ts";
import { loadActivePrinter } from "../core/platform/active-printer.ts";
import { attempt } from "../core/platform/attempt.ts";
import { type CheckRow, checkRow } from "../core/platform/check-rows.ts";
import { define } from "../core/platform/commands.ts";
import { option } from "../core/platform/controls.ts";
import { openDialog } from "../core/platform/dialogs.ts";
import { button, byId, dialog, input, select } from "../core/platform/elements.ts";
import { download, type FileContent, filename, share } from "../core/platform/files.ts";
import { createModelReader } from "../core/platform/model-reader.ts";
import { on } from "../core/platform/page-events.ts";
import { unlessAborted } from "../core/platform/waiting.ts";
import type { Session } from "../core/session/session.ts";
import type { FullEditor, Scope } from "../editor/editor-interface.ts";
import type { CheckSupports } from "../printing/printing-interface.ts";

export interface ExportHost extends Pick<Session, "getProject" | "toast"> {
  readonly editor: FullEditor;
  /** Opens the offline slicer for a part, or for everything. */
  readonly openSlicer?: ((scope: Scope, name: string) => void) | undefined;
  readonly checkSupports?: CheckSupports | undefined;
  /** Brings what the other devices have sent by now. */
  meetDevices(): Promise<unknown>;
}

interface ExportKind {
  /** What is said while a file takes a while. */
  readonly begins?: string;
  make(editor: FullEditor, scope: string, name: string): FileContent | Promise<FileContent>;
  /** What follows the name of the part or project. */
  readonly ending: string;
  readonly type: string;
  readonly send: (...file: Parameters<typeof download>) => ReturnType<typeof download | typeof share>;
  done?(): string;
}

const isForGame = () => input("export-glb-game").checked;

const COLOR_3MF = {
  make: (editor, scope, name) => editor.export3MF(name, scope),
  ending: ".3mf",
  type: "model/3mf",
} satisfies Partial<ExportKind>;
const SPRITE_SHEET = {
  make: (editor, id) => editor.exportGameSprite({ mode: "sheet360", id }),
  ending: "-sheet-32.png",
  type: "image/png",
} satisfies Partial<ExportKind>;

/** By the id of their button. */
const KINDS: Readonly<Record<string, ExportKind>> = {
  export: {
    make: (editor, scope) => editor.exportSTL(scope),
    ending: "-mm.stl",
    type: "model/stl",
    send: download,
    done: () => "STL připraveno · při importu zvol mm",
  },
  "export-3mf": {
    ...COLOR_3MF,
    begins: "Připravuji barevný 3MF…",
    send: download,
    done: () => "3MF připraveno. V Anycubic Slicer Next přiřaď barvy ke svým filamentům.",
  },
  "export-share-3mf": { ...COLOR_3MF, begins: "Připravuji 3MF ke sdílení…", send: share },
  "export-sprite-top": {
    begins: "Vykresluji 2.5D PNG sprite…",
    make: (editor, id) => editor.exportGameSprite({ mode: "top", id }),
    ending: "-sprite.png",
    type: "image/png",
    send: download,
    done: () => "2.5D PNG sprite (512×512) stažen.",
  },
  "export-spritesheet": {
    ...SPRITE_SHEET,
    begins: "Vykresluji 360° sprite sheet (32 směrů)…",
    send: download,
    done: () => "360° sprite sheet (8×4, průhledné PNG) stažen pro Orvantis.",
  },
  "export-share-sprite": { ...SPRITE_SHEET, begins: "Připravuji 360° sprite sheet ke sdílení…", send: share },
  "export-glb": {
    make: (editor, scope) => editor.exportGLB(scope, { game: isForGame() }),
    ending: ".glb",
    type: "model/gltf-binary",
    send: download,
    done: () =>
      isForGame()
        ? "Herní model .glb stažen (délka 1, počátek dole uprostřed)."
        : "Model .glb stažen (100 mm = 1 jednotka).",
  },
};

export function setupExportDialog(host: ExportHost): void {
  const { editor, getProject, openSlicer, checkSupports, toast } = host;
  const box = dialog("export-dialog");
  const scope = select("export-scope");
  const buttons = ["export-slice", ...Object.keys(KINDS)].map(button);

  /** Whether the file prints without supports. */
  let supports: readonly CheckRow[] = [];

  function showModel(): void {
    const project = getProject();
    if (!project) {
      box.close();
      return;
    }
    const { value } = scope;
    const parts = project.document.bodies.filter(({ reference }) => !reference);
    scope.replaceChildren(new Option("Celá sestava", ""), ...parts.map(({ name, id }) => option(name, id)));
    if (box.open && parts.some(({ id }) => id === value)) scope.value = value;
    void readModel();
  }

  function open(): void {
    if (!getProject()) return;
    showModel();
    openDialog(box);
    void host.meetDevices();
  }

  function check(): void {
    const { count = 0, triangles, dimensions, errors, warnings } = editor.inspect(scope.value);
    byId("export-summary").textContent = `${counted(count, "solid")} · ${czechNumber(triangles, 0)} trojúhelníků`;
    byId("export-dimensions").textContent = `${dimensions.map((size) => size.toFixed(1)).join(" × ")} mm`;
    const rows: CheckRow[] = [
      ...errors.map((text) => ({ level: "bad", text }) as const),
      ...supports,
      ...warnings.map((text) => ({ level: "warn", text }) as const),
    ];
    const isSound = rows.every(({ level }) => level === "ok");
    if (isSound) rows.push({ level: "ok", text: "Rozměry a definice těles jsou v pořádku." });
    byId("export-checks").replaceChildren(...rows.map((row) => checkRow(row, readModel)));
    const { level: fit, text } = checkBedFit(...dimensions, loadActivePrinter());
    const hidden = dimensions.every((size) => size === 0);
    Object.assign(byId("export-bed-fit"), { textContent: text, className: `pill ${fit}`, hidden });
    byId("export-title").textContent =
      isSound && fit !== "warn" ? "Připraveno pro další krok." : "Než půjdeš dál, projdi si kontrolu.";
    for (const control of buttons) control.disabled = errors.length > 0;
  }

  /** What the file is called: the chosen part, or the project. */
  const exportName = ({ name, document }: ProjectRecord) =>
    document.bodies.find(({ id }) => id === scope.value)?.name ?? name;

  async function write({ make, ending, type, send, done }: ExportKind, signal: AbortSignal): Promise<void> {
    const project = getProject();
    if (!project) return;
    // The model may have changed since the dialog was opened.
    const [error] = editor.inspect(scope.value).errors;
    if (error) throw new Refusal(error);
    const name = exportName(project);
    const file = await unlessAborted(Promise.resolve(make(editor, scope.value, name)), signal);
    const isSent = await send(file, `${filename(name)}${ending}`, type, done);
    box.close();
    if (isSent && done) toast(done());
  }

  // The check itself says what is still being computed.
  const readModel = createModelReader(box, editor, {
    meanwhile() {
      supports = [{ level: "open", text: "Kontroluji, jestli model potřebuje podpěry…" }];
      check();
    },
    async read(signal) {
      check();
      const found = (await checkSupports?.(scope.value, signal)) ?? [];
      if (signal.aborted) return;
      supports = found;
      check();
    },
  });
  define("exportModel", { run: open });
  on("zelvorn:document-came", () => {
    if (box.open) showModel();
  });
  on("zelvorn:printer-came", () => {
    if (box.open) void readModel();
  });
  // What leads elsewhere from here takes the place of this dialog.
  box.addEventListener("click", ({ target }) => {
    if ((target as Element).closest("[data-command]")) box.close();
  });
  scope.onchange = readModel;
  button("export-slice").onclick = () => {
    const project = getProject();
    if (!project) return;
    box.close();
    openSlicer?.(scope.value, exportName(project));
  };
  for (const [id, kind] of Object.entries(KINDS)) {
    button(id).onclick = async () => {
      for (const control of buttons) control.disabled = true;
      await attempt((signal) => write(kind, signal), kind.begins);
      check();
    };
  }
}
