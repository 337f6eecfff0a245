/** A double click on a part picks the face under the mouse, as soon as the exact kernel knows the part's faces. */
import { byId } from "../../core/platform/elements.ts";
import { raise } from "../../core/platform/page-events.ts";
import { isPcEditor } from "../../core/platform/pc-layout.ts";
import type { Workspace } from "../workspace.ts";

/** Who waits longer has forgotten the click. */
const GIVE_UP_MS = 30_000;

export function setupFacePick({ editor, commands }: Workspace): void {
  let wanted: MouseEvent | undefined;

  byId("viewport").addEventListener("dblclick", (event) => {
    if (!isPcEditor() || !(event.target instanceof HTMLCanvasElement)) return;
    // With another part behind this one the editor still asks which was meant: the one in front.
    if (!byId("selection-choice").hidden) raise("trelmo:pick-front", event);
    const { body, busy, mode, mesh, surfaceTool } = editor.state();
    if (!body || busy || mode !== "body" || surfaceTool) return;
    if (!mesh) wanted = event;
    commands.pickFace.run();
  });
  // Whatever the person does next means something else, and may have turned the model.
  for (const type of ["pointerdown", "keydown", "wheel"]) {
    document.addEventListener(
      type,
      () => {
        wanted = undefined;
      },
      { capture: true, passive: true },
    );
  }
  editor.follow(({ mode, busy }) => {
    if (!wanted || mode !== "face" || busy) return;
    const place = wanted;
    wanted = undefined;
    // After everybody has seen that faces can be picked.
    if (performance.now() - place.timeStamp < GIVE_UP_MS) queueMicrotask(() => raise("trelmo:pick-front", place));
  });
}
