/** Shaping a part by its vertices, edges and faces. The project changes only when the result is applied. */
import "../workbench.css";
import "./mesh-edit.css";
import { fromTriangles, MAX_FACES, type PolyMesh, type SelectionMode } from "../../core/geometry/mesh-ops.ts";
import { cornersOf } from "../../core/geometry/three-surface.ts";
import { Refusal } from "../../core/model/refusal.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { openDialog, trelmoAsk } from "../../core/platform/dialogs.ts";
import { button, dialog, onPress } from "../../core/platform/elements.ts";
import { createWorkbench, type InProject } from "../../core/store/workbench.ts";
import type { MeshEditHost, SurfaceSource } from "../../editor/tools-interface.ts";
import { outdated, workedPart } from "../worked-part.ts";
import { EditedMesh } from "./edited-mesh.ts";
import { createWorkspace, type MeshWorkspace } from "./mesh-workspace.ts";
import { packedMesh } from "./packed-mesh.ts";

const MODES: readonly unknown[] = ["vert", "edge", "face"] satisfies SelectionMode[];

export function setupMeshEdit(host: MeshEditHost & InProject): {
  open(mode?: SelectionMode, isAgreed?: boolean): Promise<void>;
} {
  const { getPart, commit, toast } = host;
  const box = dialog("mesh-edit-dialog");
  const bench = createWorkbench({ ...packedMesh, outdated });
  let workspace: MeshWorkspace | undefined;
  let wasAsked = false;

  async function open(mode?: SelectionMode, isAgreed = false) {
    if (box.open) return;
    const part = getPart();
    if (!part) return;
    const piece = workedPart("mesh", host, part);
    const left = await bench.take(piece);
    if (box.open) return;
    attemptNow(() => {
      const edited = left ?? new EditedMesh(meshOf(part), "face");
      if (MODES.includes(mode)) edited.setMode(mode!);
      workspace = createWorkspace({ part, edited, toast, changed: bench.changed });
      bench.begin(piece, () => (edited.hasEdits ? edited : undefined));
      wasAsked = isAgreed;
      openDialog(box);
      workspace.resize(true);
    }, toast);
  }

  /** Whatever is neither applied nor given up stays for the next time, however the dialog was closed. */
  function close() {
    workspace?.dispose();
    workspace = undefined;
    if (bench.leave()) toast("Rozdělané úpravy najdeš při dalším otevření.");
    box.close();
  }

  async function apply() {
    const edited = workspace;
    if (!edited) return;
    edited.settle();
    if (!edited.hasEdits()) {
      close();
      return;
    }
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
    edited.tryTo(async () => {
      if (!(await commit(edited.result(), { asGiven: !isClosed, isAgreed: wasAsked }))) return;
      toast("Úprava sítě použita.");
      bench.end(host.saved());
      close();
    });
  }

  button("mesh-edit-cancel").onclick = async () => {
    if (workspace?.hasEdits() && !(await trelmoAsk("Zahodit úpravy sítě?", "", "Zahodit"))) return;
    bench.end();
    close();
  };
  onPress("mesh-edit-apply", apply);
  box.oncancel = (event) => {
    event.preventDefault();
    if (!workspace?.cancelTransform()) close();
  };
  box.onclose = () => {
    if (!box.open) close();
  };
  return { open };
}

/** The displayed surface in the part's own millimetres, as polygons. */
function meshOf({ source, scale }: SurfaceSource): PolyMesh {
  const mesh = fromTriangles(cornersOf(source, scale), 0.0001 * Math.max(...scale));
  if (mesh.faces.length > MAX_FACES) {
    throw new Refusal(`Díl má příliš mnoho ploch (${mesh.faces.length}). Úprava sítě zvládne nejvýš ${MAX_FACES}.`);
  }
  return mesh;
}
