import { AXES, type Axis } from "../../core/model/axes.ts";
import { clamped } from "../../core/model/numbers.ts";
import "./model-dimensions.css";
import { define } from "../../core/platform/commands.ts";
import { byId } from "../../core/platform/elements.ts";
import type { EditorContext } from "../editor-context.ts";
import { dimensionLine } from "../scene/dimension-lines.ts";
import type { BodyMesh } from "../scene/displayed-part.ts";
import { lengthText } from "../state/display-units.ts";

interface ModelDimensions {
  isEnabled(): boolean;
  setEnabled(enabled: boolean): void;
  /** Lays the lines out for the camera. `suspended` while something else is written over the model. */
  redraw(suspended: boolean): void;
}

const SPOKEN = [
  (size: string) => `Šířka ${size}`,
  (size: string) => `Výška ${size}`,
  (size: string) => `Hloubka ${size}`,
] as const;
const SMALLEST_VIEW = { width: 100, height: 75 };
/** Half of a tag, with a little air: it stays whole at the edge of the view. */
const TAG = { width: 46, height: 24 };
/** Tags that are nearer than this cover each other. */
const APART = { x: 66, y: 32 };

/** Three lines along the selected part that say its size; a press on one leads to changing it. */
export function setupModelDimensions(
  ctx: EditorContext,
  edit: (axis: Axis) => void,
  show3D: () => void,
): ModelDimensions {
  const viewport = byId("viewport");
  const layer = byId("model-dimensions");
  /** Lies over the left edge of the view while it is open. */
  const rail = byId("workshop-left-tools");
  const cube = byId("view-cube-wrap");
  const paths = [...layer.querySelectorAll("path")];
  const tags = [...layer.querySelectorAll("button")];
  const written: string[] = [];
  let enabled = false;

  function setEnabled(next: boolean): void {
    enabled = next;
    ctx.tell();
    ctx.redraw();
  }
  define("dimensions", {
    isPossible: () => Boolean(ctx.store.current()),
    isOn: () => enabled,
    run() {
      setEnabled(!enabled);
      if (enabled) show3D();
    },
  });
  for (const axis of AXES) tags[axis]!.onclick = () => edit(axis);

  function write(axis: Axis, text: string): void {
    if (written[axis] === text) return;
    written[axis] = text;
    tags[axis]!.textContent = text;
    tags[axis]!.ariaLabel = SPOKEN[axis](text);
  }

  function layOut(mesh: BodyMesh): void {
    const { clientWidth: width, clientHeight: height } = viewport;
    const left = rail.offsetWidth + TAG.width;
    layer.hidden = width < SMALLEST_VIEW.width || height < SMALLEST_VIEW.height;
    if (layer.hidden) return;
    const { body } = mesh.userData;
    const placed: { x: number; y: number }[] = [];
    for (const axis of AXES) {
      const line = dimensionLine(axis, mesh, ctx.camera(), { width, height });
      const tag = tags[axis]!;
      paths[axis]?.setAttribute("d", line?.path ?? "");
      tag.hidden = !line;
      if (!line) continue;
      write(axis, lengthText(body.size[axis], ctx.settings()));
      tag.disabled = body.type === "cad";
      const x = clamped(line.middle[0], left, width - TAG.width);
      const isOverCube = cube.offsetWidth > 0 && x > cube.offsetLeft - TAG.width;
      const lowest = (isOverCube ? cube.offsetTop : height) - TAG.height;
      let y = clamped(line.middle[1], TAG.height, lowest);
      for (const other of placed) {
        if (Math.abs(other.x - x) < APART.x && Math.abs(other.y - y) < APART.y) y = other.y + APART.y;
      }
      placed.push({ x, y });
      tag.style.translate = `${x}px ${y}px`;
    }
  }

  return {
    isEnabled: () => enabled,
    setEnabled,
    redraw(suspended) {
      const mesh = enabled && !suspended ? ctx.meshOf(ctx.store.current()?.id ?? "") : undefined;
      if (mesh && !mesh.userData.pending) layOut(mesh);
      else layer.hidden = true;
    },
  };
}
