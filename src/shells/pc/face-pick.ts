/** A double click on a part picks the face under the mouse, as soon as the exact kernel knows the part's faces. */
import { runCommand } from "../../core/platform/commands.ts";
import { byId } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import { isPcEditor } from "../../core/platform/pc-layout.ts";
import type { Editor } from "../../editor/editor-interface.ts";
import type { CursorTip } from "./cursor-tip.ts";

/** Who waits longer has forgotten the click. */
const GIVE_UP_MS = 30_000;
/** A shorter wait needs no explanation. */
const SAY_AFTER_MS = 400;

export function setupFacePick(editor: Editor, tip: CursorTip): void {
  let wanted: MouseEvent | undefined;
  let isComputing = false;

  function forget(): void {
    wanted = undefined;
    isComputing = false;
    tip.release();
  }

  byId("viewport").addEventListener("dblclick", (event) => {
    if (!isPcEditor() || !(event.target instanceof HTMLCanvasElement)) return;
    // With another part behind this one the editor still asks which was meant: the one in front.
    if (!byId("selection-choice").hidden) raise("trelmo:pick-front", event);
    const { body, busy, mode, mesh, surfaceTool } = editor.state();
    if (!body || busy || mode !== "body" || surfaceTool) return;
    if (!mesh) {
      wanted = event;
      setTimeout(() => wanted === event && tip.hold("Připravuji plochy dílu…", event), SAY_AFTER_MS);
    }
    runCommand("pickFace");
  });
  // Whatever the person does next means something else, and may have turned the model.
  for (const type of ["pointerdown", "keydown", "wheel"]) {
    document.addEventListener(type, forget, { capture: true, passive: true });
  }
  editor.follow(({ mode, busy }) => {
    if (!wanted) return;
    const place = wanted;
    if (busy) {
      isComputing = true;
    } else if (mode === "face") {
      forget();
      // After everybody has seen that faces can be picked.
      if (performance.now() - place.timeStamp < GIVE_UP_MS) queueMicrotask(() => raise("trelmo:pick-front", place));
    } else if (isComputing) {
      // The faces can be picked at the end of this turn, or not at all.
      setTimeout(() => wanted === place && editor.state().mode !== "face" && forget());
    }
  });
}
