/** The buttons and keys of the mesh editor: what each needs and what it does. */
import { compact, extrudeFaces, faceNormal, type SelectionMode, transformVerts } from "../../core/geometry/mesh-ops.ts";
import { add, length, mean, scaled, sum, unit } from "../../core/geometry/vectors.ts";
import type { Vec3 } from "../../core/model/types.ts";
import { button, byId, input } from "../../core/platform/elements.ts";
import type { EditedMesh } from "./edited-mesh.ts";
import type { ModalTransform, TransformHost } from "./modal-transform.ts";
import { isMet, type Need, OPERATIONS } from "./operations.ts";
import { AXES, type AxisName, type Move, scaledAbout, type TransformKind, turnedAbout } from "./transform-rules.ts";
import type { ViewHand } from "./view-hand.ts";

interface ButtonsHost extends TransformHost {
  readonly modal: ModalTransform;
  readonly hand: ViewHand;
  /** Shows what is selected now. */
  showSelection(): void;
  /** Changes the mesh as one undo step, and says `done`. */
  change(act: Parameters<EditedMesh["run"]>[0], done?: string): void;
  cancelTransform(): boolean;
}

const TOGGLES = { multi: "mesh-edit-multi", move: "mesh-edit-move" };
/** In degrees. */
const TURN = 15;

export function setupMeshButtons(host: ButtonsHost, signal: AbortSignal) {
  const { edited, modal, hand, change, showSelection, rebuild } = host;
  const needs = new Map<HTMLButtonElement, Need>();

  function command(target: HTMLButtonElement, need: Need, act: () => void) {
    needs.set(target, need);
    target.addEventListener("click", act, { signal });
  }

  /** Moves the selected vertices in one step. */
  function step(moveAround: (pivot: Vec3) => Move) {
    change(({ mesh }) => {
      const verts = edited.selectedVerts();
      const pivot = mean([...verts].map((vertex) => mesh.verts[vertex]!));
      transformVerts(mesh, verts, moveAround(pivot), host.isSymmetric());
      return undefined;
    });
  }

  /** Lifts the faces in place; then the mouse pulls them along their common normal. */
  function extrudeAndMove() {
    if (modal.isRunning() || hand.isDragging()) return;
    const faces = [...edited.selection].map(Number);
    const normal = sum(faces.map((face) => faceNormal(edited.mesh, face)));
    edited.checkpoint();
    edited.select({ selection: extrudeFaces(edited.mesh, faces, 0) });
    compact(edited.mesh);
    rebuild();
    // Faces all around a solid have no common normal.
    modal.start("move", { label: "Vytažení", direction: length(normal) > 1e-6 ? unit(normal) : undefined });
  }

  function select(act: () => void) {
    modal.confirm();
    act();
    showSelection();
  }

  function travel(act: () => void) {
    // What is being moved is the newest step.
    if (host.cancelTransform()) return;
    act();
    rebuild();
  }

  for (const choice of buttonsWith("mode")) {
    command(choice, "nothing", () => select(() => edited.setMode(choice.dataset.meshMode as SelectionMode)));
  }
  for (const tool of buttonsWith("modal")) {
    command(tool, "something", () => {
      if (!hand.isDragging()) modal.start(tool.dataset.meshModal as TransformKind);
    });
  }
  command(button("mesh-edit-extrude-move"), "faces", extrudeAndMove);
  for (const [name, { needs, done, act }] of Object.entries(OPERATIONS)) {
    command(button(`mesh-edit-${name}`), needs, () => {
      const amount = input("mesh-edit-amount").valueAsNumber || 0;
      const bevelWidth = input("mesh-edit-bevel-width").valueAsNumber || 0;
      change((state) => act(state, { amount, bevelWidth }), done);
    });
  }
  for (const nudge of buttonsWith("nudge")) {
    const [axis, sign] = [...(nudge.dataset.meshNudge ?? "")] as [AxisName, string];
    command(nudge, "something", () => {
      const millimetres = input("mesh-edit-step").valueAsNumber || 1;
      const way = scaled(AXES[axis], sign === "-" ? -millimetres : millimetres);
      step(() => (point) => add(point, way));
    });
  }
  for (const size of buttonsWith("scale")) {
    command(size, "something", () => step((pivot) => scaledAbout(pivot, Number(size.dataset.meshScale))));
  }
  for (const turn of buttonsWith("rotate")) {
    const axis = AXES[turn.dataset.meshRotate as AxisName];
    command(turn, "something", () => step((pivot) => turnedAbout(pivot, axis, TURN)));
  }
  command(button("mesh-edit-all"), "nothing", () => select(() => edited.selectAll()));
  command(button("mesh-edit-none"), "nothing", () => select(() => edited.select({ selection: [] })));
  for (const id of Object.values(TOGGLES)) {
    const toggle = button(id);
    toggle.ariaPressed = "false";
    command(toggle, "nothing", () => {
      toggle.ariaPressed = String(toggle.ariaPressed !== "true");
    });
  }
  const hasMouse = document.documentElement.classList.contains("pc");
  button(TOGGLES.move).textContent = hasMouse ? "✥ Táhnout myší" : "✥ Tažení prstem";
  button(TOGGLES.move).title = hasMouse
    ? "Zapni a pak chyť výběr levým tlačítkem a táhni (stejné jako klávesa G)"
    : "Tažením prstem posouváš výběr";
  button("mesh-edit-undo").addEventListener("click", () => travel(() => edited.undo()), { signal });
  button("mesh-edit-redo").addEventListener("click", () => travel(() => edited.redo()), { signal });

  return {
    isOn: (toggle: keyof typeof TOGGLES) => button(TOGGLES[toggle]).ariaPressed === "true",
    refresh() {
      for (const [target, need] of needs) target.disabled = !isMet(need, edited);
      for (const choice of buttonsWith("mode")) choice.ariaPressed = String(choice.dataset.meshMode === edited.mode);
      button("mesh-edit-undo").disabled = !edited.canUndo;
      button("mesh-edit-redo").disabled = !edited.canRedo;
    },
  };
}

const buttonsWith = (data: string) =>
  byId("mesh-edit-dialog").querySelectorAll<HTMLButtonElement>(`button[data-mesh-${data}]`);
