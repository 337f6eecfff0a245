/** One opening of the mesh editor: the mesh, its view, and the way from a change to what is shown. */

import { meshBody } from "../../core/geometry/mesh-body.ts";
import { isClosed, triangulate } from "../../core/geometry/mesh-ops.ts";
import { counted } from "../../core/model/phrases.ts";
import { Refusal } from "../../core/model/refusal.ts";
import type { Body } from "../../core/model/types.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { byId, input, showText } from "../../core/platform/elements.ts";
import type { SurfaceSource } from "../../editor/tools-interface.ts";
import type { EditedMesh } from "./edited-mesh.ts";
import { setupMeshButtons } from "./mesh-buttons.ts";
import { setupMeshKeys } from "./mesh-keys.ts";
import { createMeshLayers } from "./mesh-layers.ts";
import { createMeshView } from "./mesh-view.ts";
import { createModalTransform } from "./modal-transform.ts";
import { setupViewHand } from "./view-hand.ts";

export interface MeshWorkspace {
  /** Follows the size of the window; with `fit` the camera shows the whole mesh. */
  resize(fit?: boolean): void;
  /** Ends a transform that still runs, where it is. */
  settle(): void;
  /** Takes a running transform back; returns whether there was one. */
  cancelTransform(): boolean;
  isClosed(): boolean;
  hasEdits(): boolean;
  /** The part with its new surface. */
  result(): Body;
  /** Does it, or shows why not. */
  tryTo(act: () => unknown): void;
  dispose(): void;
}

interface Opening {
  readonly part: SurfaceSource;
  readonly edited: EditedMesh;
  toast(text: string): void;
  /** The mesh is another one now. */
  changed(): void;
}

export function createWorkspace({ part, edited, toast, changed }: Opening): MeshWorkspace {
  const ending = new AbortController();
  const { signal } = ending;
  const smooth = input("mesh-edit-smooth");
  smooth.checked = part.body.smooth === true;

  const layers = createMeshLayers(edited, part.body.color, smooth.checked);
  const view = createMeshView(byId("mesh-edit-viewport"), edited, layers);
  const transforms = {
    edited,
    view,
    isSymmetric: () => input("mesh-edit-symmetry").checked,
    follow() {
      layers.follow();
      view.redraw();
    },
    rebuild,
  };
  const modal = createModalTransform(transforms);
  const hand = setupViewHand(
    {
      ...transforms,
      modal,
      isMoveMode: () => buttons.isOn("move"),
      tap(at, add) {
        edited.tap(view.pick(at, edited.mode), add || buttons.isOn("multi"));
        showSelection();
      },
    },
    signal,
  );
  const buttons = setupMeshButtons({ ...transforms, modal, hand, showSelection, change, cancelTransform }, signal);

  setupMeshKeys({ modal, hand, run: buttons.press }, signal);

  /** After any change of the faces. */
  function rebuild() {
    changed();
    layers.rebuild();
    buttons.refresh();
    view.redraw();
    const { faces, verts } = edited.mesh;
    const size = `${counted(faces.length, "face")} · ${counted(verts.length, "point")}`;
    byId("mesh-edit-info").textContent = {
      closed: `${size} · uzavřené těleso`,
      open: `${size} · ⚠ otevřená síť (k tisku ji uzavři)`,
      "inside out": `${size} · ⚠ těleso obrácené naruby`,
    }[layers.closedness()];
  }

  function showSelection() {
    layers.showSelection();
    buttons.refresh();
    view.redraw();
  }

  /** A refusal stands in the editor, where the person looks. */
  function tryTo(act: () => unknown) {
    showError("");
    attemptNow(act, showError);
  }

  function change(act: Parameters<EditedMesh["run"]>[0], done?: string) {
    modal.confirm();
    tryTo(() => {
      try {
        edited.run(act);
      } finally {
        rebuild();
      }
      if (done) toast(done);
    });
  }

  function cancelTransform(): boolean {
    const wasRunning = modal.isRunning() || hand.isDragging();
    modal.cancel();
    hand.cancelDrag();
    return wasRunning;
  }

  function result(): Body {
    const { indices: index } = triangulate(edited.mesh);
    if (!index.length) throw new Refusal("Síť je prázdná.");
    const { smooth: _, ...body } = part.body;
    return meshBody({ position: edited.mesh.verts.flat(), index }, smooth.checked ? { ...body, smooth: true } : body);
  }

  smooth.addEventListener(
    "change",
    () => {
      layers.setSmooth(smooth.checked);
      view.redraw();
    },
    { signal },
  );
  showError("");
  rebuild();

  return {
    resize: view.resize,
    settle: modal.confirm,
    cancelTransform,
    isClosed: () => isClosed(edited.mesh),
    hasEdits: () => edited.hasEdits || smooth.checked !== (part.body.smooth === true),
    result,
    tryTo,
    dispose() {
      cancelTransform();
      ending.abort();
      view.dispose();
    },
  };
}

const showError = (text: string) => showText("mesh-edit-error", text);
