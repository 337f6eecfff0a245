/** Files dropped anywhere on the window go, by their kind, to the tool that reads them. */
import { byId } from "./elements.ts";
import { MODEL_FILE } from "./files.ts";
import { raise } from "./page-events.ts";

declare module "./page-events.ts" {
  interface PageEvents {
    /** A reference photo for under the model. */
    "trelmo:underlay-file": { file: File };
    /** An STL or STEP model; `preferNew` suggests a new project. */
    "trelmo:import-file": { file: File; preferNew: boolean };
    /** An SVG or DXF outline for the sketcher. */
    "trelmo:outline-file": { file: File };
    "trelmo:import-backup": { file: File };
    /** Anything at all, for the workshop's inbox to find out what it is. */
    "trelmo:inbox-file": { file: File };
  }
}

interface FileDropHost {
  toast(message: string): void;
  /** Without an account there is nobody whose a file could become. */
  isLoggedIn(): boolean;
  /** Whether the editor shows an open project. */
  isEditing(): boolean;
  /** Whether the inbox is shown, which takes every file. */
  isSorting(): boolean;
}

const isOutline = ({ name }: File) => /\.(svg|dxf)$/i.test(name);
const isImage = ({ name, type }: File) =>
  type.startsWith("image/") || /\.(png|jpe?g|webp|gif|bmp|avif|hei[cf])$/i.test(name);
const isModel = ({ name, type }: File) => MODEL_FILE.test(name) || type === "model/stl";
const isBackup = ({ name, type }: File) => /\.json$/i.test(name) || type === "application/json";

export function setupFileDrop({ toast, isLoggedIn, isEditing, isSorting }: FileDropHost): void {
  const overlay = byId("file-drop-overlay");
  /** Elements entered and not left yet: the pointer enters the next one before it leaves the last. */
  let depth = 0;
  /** A picture of the page itself is dragged as a file too. */
  let isOwn = false;

  function show(entered: number) {
    depth = Math.max(0, entered);
    overlay.hidden = depth === 0;
  }

  function handle(file: File) {
    if (!isLoggedIn()) toast("Nejdřív se přihlas a pak soubor přetáhni znovu.");
    else if (isSorting()) {
      raise("trelmo:inbox-file", { file });
      // Before the pictures: browsers call both kinds of outline an image.
    } else if (isOutline(file)) {
      if (isEditing()) raise("trelmo:outline-file", { file });
      else toast("Obrys ze SVG / DXF vložíš v otevřeném projektu: otevři projekt a přetáhni soubor znovu.");
    } else if (isImage(file)) {
      if (isEditing()) raise("trelmo:underlay-file", { file });
      else toast("Podklad vložíš v otevřeném projektu: otevři projekt a přetáhni obrázek znovu.");
    } else if (isModel(file)) {
      raise("trelmo:import-file", { file, preferNew: !isEditing() });
    } else if (isBackup(file)) {
      raise("trelmo:import-backup", { file });
    } else {
      toast(
        `Soubor „${file.name}“ neumím přetáhnout. Podporované: obrázky (podklad), STL, STEP a záloha projektu (.json).`,
      );
    }
  }

  function follow(type: "dragenter" | "dragleave" | "dragover" | "drop", act: (event: DragEvent) => void) {
    window.addEventListener(type, (event) => {
      if (!isOwn && event.dataTransfer?.types.includes("Files")) act(event);
    });
  }

  window.addEventListener("dragstart", () => {
    isOwn = true;
  });
  // A picture that is removed while it is dragged never ends its drag; the next press does.
  for (const end of ["dragend", "pointerdown"]) {
    window.addEventListener(end, () => {
      isOwn = false;
    });
  }
  follow("dragenter", () => {
    const dialog = shownDialog();
    if (!dialog || dialog.id === "underlay-dialog") show(depth + 1);
  });
  follow("dragleave", () => show(depth - 1));
  follow("dragover", (event) => {
    event.preventDefault();
    if (event.dataTransfer) event.dataTransfer.dropEffect = "copy";
  });
  follow("drop", (event) => {
    event.preventDefault();
    show(0);
    const [file, ...others] = event.dataTransfer?.files ?? [];
    const dialog = shownDialog();
    if (!file) return;
    if (others.length) toast(`Vkládám jen soubor „${file.name}“. Ostatní přetáhni po jednom.`);
    if (!dialog) handle(file);
    else if (dialog.id === "underlay-dialog" && isImage(file)) raise("trelmo:underlay-file", { file });
  });
}

const shownDialog = () => document.querySelector("dialog[open]");
