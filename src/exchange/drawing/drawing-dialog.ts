/** The model, or one part of it, as a drawing on a sheet of A4: to look at, to save, to print. */
import "./drawing.css";
import { isPrinted } from "../../core/model/for-others.ts";
import { Refusal, sentenceOf } from "../../core/model/refusal.ts";
import { define } from "../../core/platform/commands.ts";
import { option } from "../../core/platform/controls.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, select } from "../../core/platform/elements.ts";
import { download, filename } from "../../core/platform/files.ts";
import { createModelReader } from "../../core/platform/model-reader.ts";
import { on } from "../../core/platform/page-events.ts";
import { createWorkerClient } from "../../core/platform/worker-requests.ts";
import type { Session } from "../../core/session/session.ts";
import type { FullEditor } from "../../editor/editor-interface.ts";
import type { DrawingFiles, DrawingRequest } from "./drawing-worker.ts";

/**
 * Only these members of the session and the editor are used here, so a caller may hand over any
 * object that has them.
 */
interface DrawingHost extends Pick<Session, "getProject" | "toast"> {
  readonly editor: Pick<FullEditor, "drawingParts" | "whenReady">;
}

/**
 * Adds the event to the known page events by declaration merging. It carries no data, since the
 * drawing reads the open project by itself.
 */
declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** Opens the technical drawing of the open project. */
    "trelmo:drawing": undefined;
  }
}

/**
 * The worker is built inside a function, so it is the client that decides when one starts. The
 * address is resolved against this module, not against the page.
 */
const drawer = createWorkerClient<DrawingRequest, DrawingFiles>(
  () => new Worker(new URL("./drawing-worker.ts", import.meta.url), { type: "module", name: "drawing" }),
  "Výkres se nepodařilo vytvořit. Zkus to znovu.",
  { rest: 0 },
);

/**
 * The name has already been made fit for a file and has no ending: the project "Držák / typ 2"
 * gives "Držák-typ-2", to which each button adds its own.
 */
interface Drawing extends DrawingFiles {
  /** The beginning of its file names. */
  readonly name: string;
}

/**
 * Wires the dialog up once. The drawing on show is the state that its functions share: show alone
 * sets it, and the three buttons read it at the moment of the click.
 */
export function setupDrawing({ editor, getProject, toast }: DrawingHost) {
  const box = dialog("drawing-dialog");
  const scope = select("drawing-scope");
  const sheet = byId("drawing-sheet", HTMLImageElement);
  // Undefined while a drawing is being made and after a failure, so that an outdated one can't be
  // saved or printed.
  let drawing: Drawing | undefined;

  function open() {
    const project = getProject();
    if (!project) return toast("Nejdřív otevři projekt.");
    const parts = project.document.bodies.filter(isPrinted);
    // The choices are built anew at each opening, which brings the selection back to the first
    // one, the whole model. Its value is the empty string.
    scope.replaceChildren(new Option("Celý model", ""), ...parts.map(({ name, id }) => option(name, id)));
    openDialog(box);
    void render();
  }

  // Each outcome goes through show: the waiting text, the finished drawing or the sentence about
  // an error. It is a constant, so open may only run once the setup has got past this line.
  const render = createModelReader(box, editor, {
    meanwhile: () => show(undefined, "Počítám přesnou geometrii…"),
    async read(signal) {
      try {
        show(await draw(signal));
      } catch (error) {
        // A reading that was given up stays silent, or its late error would replace what a newer
        // one has shown.
        if (!signal.aborted) show(undefined, sentenceOf(error));
      }
    },
  });

  // Collects the geometry of the chosen scope and has the worker draw it. A scope without geometry
  // is refused before the worker is asked, and read shows the sentence.
  async function draw(signal: AbortSignal): Promise<Drawing> {
    const parts = editor.drawingParts(scope.value);
    if (!parts.length) throw new Refusal("Model zatím nemá žádný díl.");
    const project = getProject();
    const part = project?.document.bodies.find(({ id }) => id === scope.value);
    // With the whole model chosen, no body is found and the sheet takes the name of the project;
    // with one part chosen, it takes that of the part.
    const title = part?.name ?? project?.name ?? "";
    // The buffers are moved to the worker instead of being copied. A moved buffer is empty on this
    // side, so the parts must not be read after the request.
    const transfer = parts.flatMap(({ corners, edges }) => [corners.buffer, ...(edges ? [edges.buffer] : [])]);
    const files = await drawer.ask({ parts, title }, { signal, transfer });
    return { ...files, name: filename(title, 60, "vykres") };
  }

  // Keeps the drawing, the status, the buttons and the picture in step. Called without a drawing,
  // it disables the buttons and hides the sheet.
  function show(next: Drawing | undefined, status = ""): void {
    drawing = next;
    byId("drawing-status").textContent = status;
    for (const id of ["drawing-dxf", "drawing-svg", "drawing-print"]) button(id).disabled = !next;
    // Frees the picture shown before, which would otherwise stay in memory as long as the page. An
    // address that is empty or already freed does no harm here.
    URL.revokeObjectURL(sheet.src);
    sheet.hidden = !next;
    // As a picture, the sheet can neither run anything nor slow the page down.
    if (next) sheet.src = URL.createObjectURL(new Blob([next.svg], { type: "image/svg+xml" }));
  }

  scope.onchange = render;
  button("drawing-dxf").onclick = () => {
    if (drawing) download(drawing.dxf, `${drawing.name}.dxf`, "application/dxf");
  };
  button("drawing-svg").onclick = () => {
    if (drawing) download(drawing.svg, `${drawing.name}-vykres.svg`, "image/svg+xml");
  };
  button("drawing-print").onclick = () => {
    if (drawing && !print(drawing)) toast("Prohlížeč zablokoval okno tisku. Stáhni SVG a vytiskni ho.");
  };
  define("drawing", { run: open });
  on("trelmo:drawing", open);
  return { open };
}

/**
 * The sheet is exactly as large as the page. As an inline element it would get some space below it
 * for the text line, which could push out a second, empty page.
 */
const PAGE = `
  @page { size: A4 landscape; margin: 0 }
  body { margin: 0 }
  svg { display: block }
`;

/** Opens the sheet in a window of its own and prints it there; false when the browser allows no such window. */
function print({ svg, name }: Drawing): boolean {
  // This runs directly in the click, without waiting for anything first, because browsers tend to
  // block windows that open later.
  const page = window.open("", "_blank");
  if (!page) return false;
  const style = page.document.createElement("style");
  style.textContent = PAGE;
  page.document.title = name;
  page.document.head.append(style);
  // The sheet is parsed as XML into a document of its own, and adopting it moves it into the new
  // window.
  const sheet = new DOMParser().parseFromString(svg, "image/svg+xml").documentElement;
  page.document.body.append(page.document.adoptNode(sheet));
  // The pause gives the new window time to lay out the sheet. The result true therefore says that
  // the window has opened, not that anything was printed.
  setTimeout(() => page.print(), 300);
  return true;
}
