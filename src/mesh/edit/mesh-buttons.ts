/** What the mesh editor can do, each thing once: its button, its key, what it needs and what it does. */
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
type Toggle = keyof typeof TOGGLES;

/** `mod` is Ctrl or Command. */
const KEYS = new Map([
  ["vert", "1"],
  ["edge", "2"],
  ["face", "3"],
  ["move", "g"],
  ["rotate", "r"],
  ["scale", "s"],
  ["inset", "i"],
  ["bevel", "b"],
  ["delete", "delete"],
]);

interface Command {
  readonly target: HTMLButtonElement;
  isPossible(): boolean;
  act(): void;
}
/** In degrees. */
const TURN = 15;

export function setupMeshButtons(host: ButtonsHost, signal: AbortSignal) {
  const { edited, modal, hand, change, showSelection, rebuild } = host;
  const commands: Command[] = [];
  const byKey = new Map<string, Command>();
  const on: Record<Toggle, boolean> = { multi: false, move: false };

  function command(target: HTMLButtonElement, need: Need | (() => boolean), act: () => void, ...keys: string[]) {
    const isPossible = typeof need === "function" ? need : () => isMet(need, edited);
    const own = { target, isPossible, act };
    commands.push(own);
    for (const key of keys) byKey.set(key, own);
    target.addEventListener("click", act, { signal });
  }
  /** The key of a command by its name, if it has one. */
  const keyOf = (name: string) => [KEYS.get(name) ?? []].flat();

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
    const mode = choice.dataset.meshMode as SelectionMode;
    command(choice, "nothing", () => select(() => edited.setMode(mode)), ...keyOf(mode));
  }
  for (const tool of buttonsWith("modal")) {
    const kind = tool.dataset.meshModal as TransformKind;
    const start = () => {
      if (!hand.isDragging()) modal.start(kind);
    };
    command(tool, "something", start, ...keyOf(kind));
  }
  command(button("mesh-edit-extrude-move"), "faces", extrudeAndMove, "e");
  for (const [name, { needs, done, act }] of Object.entries(OPERATIONS)) {
    const operate = () => {
      const amount = input("mesh-edit-amount").valueAsNumber || 0;
      const bevelWidth = input("mesh-edit-bevel-width").valueAsNumber || 0;
      change((state) => act(state, { amount, bevelWidth }), done);
    };
    command(button(`mesh-edit-${name}`), needs, operate, ...keyOf(name));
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
  const selectAll = () => select(() => edited.selectAll());
  const selectNone = () => select(() => edited.select({ selection: [] }));
  command(button("mesh-edit-all"), "nothing", selectAll);
  command(button("mesh-edit-none"), "nothing", selectNone);
  for (const [name, id] of Object.entries(TOGGLES) as [Toggle, string][]) {
    const toggle = button(id);
    toggle.ariaPressed = "false";
    command(toggle, "nothing", () => {
      on[name] = !on[name];
      toggle.ariaPressed = String(on[name]);
    });
  }
  const hasMouse = document.documentElement.classList.contains("pc");
  button(TOGGLES.move).textContent = hasMouse ? "✥ Táhnout myší" : "✥ Tažení prstem";
  button(TOGGLES.move).title = hasMouse
    ? "Zapni a pak chyť výběr levým tlačítkem a táhni (stejné jako klávesa G)"
    : "Tažením prstem posouváš výběr";
  const undo = () => travel(() => edited.undo());
  const redo = () => travel(() => edited.redo());
  command(button("mesh-edit-undo"), () => edited.canUndo, undo, "mod+z");
  command(button("mesh-edit-redo"), () => edited.canRedo, redo, "mod+shift+z", "mod+y");

  return {
    isOn: (toggle: Toggle) => on[toggle],
    /** Does what the key stands for; false of a key without a meaning. */
    press(keys: string): boolean {
      if (keys === "a") {
        if (edited.selection.size) selectNone();
        else selectAll();
        return true;
      }
      const command = byKey.get(keys);
      // A drag can be given up, and nothing else.
      if (command?.isPossible() && (!hand.isDragging() || keys === "mod+z")) command.act();
      return command !== undefined;
    },
    refresh() {
      for (const { target, isPossible } of commands) target.disabled = !isPossible();
      for (const choice of buttonsWith("mode")) choice.ariaPressed = String(choice.dataset.meshMode === edited.mode);
    },
  };
}

const buttonsWith = (data: string) =>
  byId("mesh-edit-dialog").querySelectorAll<HTMLButtonElement>(`button[data-mesh-${data}]`);
