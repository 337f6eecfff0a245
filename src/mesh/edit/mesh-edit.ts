/** Shaping a part by its vertices, edges and faces. The project changes only when the result is applied. */
import "../workbench.css";
import "./mesh-edit.css";
import { fromTriangles, MAX_FACES, type PolyMesh, type SelectionMode } from "../../core/geometry/mesh-ops.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { trelmoAsk } from "../../core/platform/dialogs.ts";
import { button, dialog, onPress } from "../../core/platform/elements.ts";
import type { MeshEditHost, SurfaceSource } from "../../editor/tools-interface.ts";
import { unfinishedWork } from "../unfinished-work.ts";
import { EditedMesh } from "./edited-mesh.ts";
import { createWorkspace, type MeshWorkspace } from "./mesh-workspace.ts";

const MODES: readonly unknown[] = ["vert", "edge", "face"] satisfies SelectionMode[];

export function setupMeshEdit({ getPart, commit, toast }: MeshEditHost): { open(mode?: SelectionMode): void } {
  const box = dialog("mesh-edit-dialog");
  const unfinished = unfinishedWork<EditedMesh>();
  let workspace: MeshWorkspace | undefined;
  let leave = () => {};

  function open(mode?: SelectionMode) {
    if (box.open) return;
    attemptNow(() => {
      const part = getPart();
      if (!part) return;
      const edited = unfinished.take(part) ?? new EditedMesh(meshOf(part), "face");
      if (MODES.includes(mode)) edited.setMode(mode!);
      workspace = createWorkspace({ part, edited, toast });
      leave = () => {
        if (!edited.canUndo) return;
        unfinished.leave(part, edited);
        toast("Rozdělané úpravy najdeš při dalším otevření.");
      };
      box.showModal();
      workspace.resize(true);
    }, toast);
  }

  function close() {
    workspace?.dispose();
    workspace = undefined;
    box.close();
  }

  async function apply() {
    const edited = workspace;
    if (!edited) return;
    edited.settle();
    const isClosed = edited.isClosed();
    const isSure =
      isClosed ||
      (await trelmoAsk(
        "Síť má díry",
        "Síť není uzavřená, takže nepůjde správně vytisknout. Přesto použít?",
        "Přesto použít",
      ));
    // The answer may come when the editor has long been left.
    if (!isSure || edited !== workspace) return;
    edited.tryTo(() => {
      commit(edited.result(), { asGiven: !isClosed });
      toast("Úprava sítě použita.");
      close();
    });
  }

  button("mesh-edit-cancel").onclick = close;
  onPress("mesh-edit-apply", apply);
  box.oncancel = (event) => {
    event.preventDefault();
    if (workspace?.cancelTransform()) return;
    leave();
    close();
  };
  // However it was closed, nothing of it stays behind.
  box.onclose = () => {
    if (!box.open) close();
  };
  return { open };
}

/** The displayed surface in the part's own millimetres, as polygons. */
function meshOf({ source, scale }: SurfaceSource): PolyMesh {
  const positions = source.getAttribute("position");
  const corners = Float64Array.from({ length: 3 * (source.index?.count ?? positions.count) }, (_, i) => {
    const corner = Math.floor(i / 3);
    return positions.getComponent(source.index?.getX(corner) ?? corner, i % 3) * scale[i % 3]!;
  });
  const mesh = fromTriangles(corners, 0.0001 * Math.max(...scale));
  if (mesh.faces.length > MAX_FACES) {
    throw new Refusal(`Díl má příliš mnoho ploch (${mesh.faces.length}). Úprava sítě zvládne nejvýš ${MAX_FACES}.`);
  }
  return mesh;
}
