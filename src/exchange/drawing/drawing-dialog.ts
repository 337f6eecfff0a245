/** The model, or one part of it, as a drawing on a sheet of A4: to look at, to save, to print. */
import "./drawing.css";
import { attemptNow } from "../../core/platform/attempt.ts";
import { define } from "../../core/platform/commands.ts";
import { button, byId, dialog, select } from "../../core/platform/elements.ts";
import { download, filename } from "../../core/platform/files.ts";
import { on } from "../../core/platform/page-events.ts";
import type { Session } from "../../core/session/session.ts";
import type { DrawingSegment, FullEditor } from "../../editor/editor-interface.ts";
import { layoutDrawing } from "./drawing.ts";
import { drawingDXF } from "./drawing-dxf.ts";
import { drawingSVG } from "./drawing-svg.ts";
import { type Silhouette, silhouetteOf } from "./silhouette.ts";

interface DrawingHost extends Pick<Session, "getProject" | "toast"> {
  readonly editor: Pick<FullEditor, "drawingEdges" | "printTriangles" | "whenReady">;
}

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    /** Opens the technical drawing of the open project. */
    "trelmo:drawing": undefined;
  }
}

interface Drawing {
  readonly svg: string;
  readonly model: readonly [edges: readonly DrawingSegment[], silhouette: Silhouette];
  /** The beginning of its file names. */
  readonly name: string;
}

export function setupDrawing({ editor, getProject, toast }: DrawingHost) {
  const box = dialog("drawing-dialog");
  const scope = select("drawing-scope");
  const sheet = byId("drawing-sheet", HTMLImageElement);
  let drawing: Drawing | undefined;
  let waiting = new AbortController();

  function open() {
    const project = getProject();
    if (!project) return toast("Nejdřív otevři projekt.");
    const parts = project.document.bodies.filter(({ hidden, reference }) => !hidden && !reference);
    const names = parts.map(({ name, id }) => {
      const option = new Option(name, id);
      option.translate = false;
      return option;
    });
    scope.replaceChildren(new Option("Celý model", ""), ...names);
    if (!box.open) box.showModal();
    void render();
  }

  /** An exact part can be drawn when its surface is there. */
  async function render() {
    waiting.abort();
    waiting = new AbortController();
    const { signal } = waiting;
    show(undefined, "Počítám přesnou geometrii…");
    await editor.whenReady(signal);
    if (!signal.aborted) attemptNow(draw, (refusal) => show(undefined, refusal));
  }

  function draw() {
    const triangles = editor.printTriangles(scope.value);
    if (!triangles.length) return show(undefined, "Model zatím nemá žádný díl.");
    const model = [editor.drawingEdges(scope.value), silhouetteOf(triangles)] as const;
    const project = getProject();
    const part = project?.document.bodies.find(({ id }) => id === scope.value);
    const title = part?.name ?? project?.name ?? "";
    show({ svg: drawingSVG(layoutDrawing(...model), { title }), model, name: filename(title, 60, "vykres") });
  }

  function show(next: Drawing | undefined, status = ""): void {
    drawing = next;
    byId("drawing-status").textContent = status;
    for (const id of ["drawing-dxf", "drawing-svg", "drawing-print"]) button(id).disabled = !next;
    URL.revokeObjectURL(sheet.src);
    sheet.hidden = !next;
    // As a picture, the sheet can neither run anything nor slow the page down.
    if (next) sheet.src = URL.createObjectURL(new Blob([next.svg], { type: "image/svg+xml" }));
  }

  scope.onchange = render;
  box.onclose = () => waiting.abort();
  button("drawing-dxf").onclick = () => {
    if (drawing) download(drawingDXF(...drawing.model), `${drawing.name}.dxf`, "application/dxf");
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

const PAGE = `
  @page { size: A4 landscape; margin: 0 }
  body { margin: 0 }
  svg { display: block; width: 297mm; height: 210mm }
`;

/** Opens the sheet in a window of its own and prints it there; false when the browser allows no such window. */
function print({ svg, name }: Drawing): boolean {
  const page = window.open("", "_blank");
  if (!page) return false;
  const style = page.document.createElement("style");
  style.textContent = PAGE;
  page.document.title = name;
  page.document.head.append(style);
  const sheet = new DOMParser().parseFromString(svg, "image/svg+xml").documentElement;
  page.document.body.append(page.document.adoptNode(sheet));
  setTimeout(() => page.print(), 300);
  return true;
}
