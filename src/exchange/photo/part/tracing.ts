/** The outline on the photo: its points under the finger, and the panel with the shapes to start from. */

import { distance } from "../../../core/model/photo-outline.ts";
import { counted } from "../../../core/model/phrases.ts";
import type { Vec2 } from "../../../core/model/types.ts";
import { button, byId, showText } from "../../../core/platform/elements.ts";
import type { PhotoDesk } from "./photo-desk.ts";
import type { Traced, WorkingDraft } from "./photo-draft.ts";
import { isTap, type PhotoStage, type PhotoTool, type Picture } from "./photo-stage.ts";
import { toStage } from "./photo-view.ts";
import { drawDot, drawLoupe, drawPath } from "./picture.ts";
import { faultOf, handlesOf, MAX_POINTS, reshaped, withHandleAt } from "./tracing-rules.ts";

const SHAPE_NAMES: Record<WorkingDraft["shape"], string> = {
  rectangle: "obdélník",
  rounded: "zaoblený",
  circle: "ovál",
  custom: "ruční obkreslení",
};

const MAX_STEPS_BACK = 30;

export type Tracing = ReturnType<typeof setupTracing>;

export function setupTracing(desk: PhotoDesk, stage: PhotoStage, toast: (text: string) => void) {
  const panel = byId("photo-outline-tools");
  const shapes = [...document.querySelectorAll<HTMLElement>("[data-photo-shape]")];
  let past: Traced[] = [];
  let selected = -1;
  /** A finger moves the photo and leaves the outline alone. */
  let panning = false;
  /** The outline as it was when the finger came down. */
  let before: readonly Vec2[] | null = null;

  function remember() {
    const { outline, shape, width, depth, height, calibration, holes, region } = desk.draft;
    past = [...past, { outline, shape, width, depth, height, calibration, holes, region }].slice(-MAX_STEPS_BACK);
  }

  /** One step that "↶ Zpět" takes back. */
  function change(changes: Partial<WorkingDraft>, select = -1) {
    remember();
    selected = select;
    desk.edit(changes);
  }

  const tool: PhotoTool = {
    handles: () => handlesOf(desk.draft),
    pointerDown({ handle }) {
      before = desk.draft.outline;
      if (panning || handle < 0) return;
      remember();
      selected = handle;
      desk.refresh();
    },
    pointerMove(press) {
      if (panning || press.handle < 0) return stage.pan(press);
      desk.show({ outline: withHandleAt({ ...desk.draft, outline: before }, press.handle, press.point) });
    },
    pointerUp(press, end) {
      if (end !== "lifted") return desk.show({ outline: before });
      if (panning) return;
      if (press.handle >= 0) return desk.edit();
      const { shape, outline } = desk.draft;
      if (shape !== "custom" || !isTap(press)) return;
      const points = outline ?? [];
      if (points.length >= MAX_POINTS) return toast("Obrys má nejvýše 64 bodů.");
      change({ outline: [...points, press.point] }, points.length);
    },
    draw(picture) {
      drawOutline(picture, desk.draft);
      const isCustom = desk.draft.shape === "custom";
      const handles = handlesOf(desk.draft);
      const size = dotSize(picture, handles);
      for (const [index, point] of handles.entries()) {
        const active = index === selected;
        drawDot(picture, point, { active, size, label: isCustom && !active ? "" : String(index + 1) });
      }
      drawLoupe(picture);
    },
  };

  function openPanel(open: boolean) {
    panel.hidden = !open;
    button("photo-outline-open").setAttribute("aria-expanded", String(open));
  }

  button("photo-outline-open").onclick = () => openPanel(Boolean(panel.hidden));
  button("photo-outline-close").onclick = () => openPanel(false);
  document.addEventListener("keydown", ({ key }) => {
    if (key === "Escape") openPanel(false);
  });
  for (const control of shapes) {
    control.onclick = () => {
      openPanel(false);
      panning = false;
      change(reshaped(desk.draft.outline, control.dataset.photoShape as WorkingDraft["shape"]));
    };
  }
  button("photo-edit-mode").onclick = () => {
    panning = !panning;
    desk.refresh();
  };
  button("photo-undo-point").onclick = () => {
    const last = past.at(-1);
    if (!last) return;
    past = past.slice(0, -1);
    selected = -1;
    desk.edit(last);
  };
  button("photo-clear-region").onclick = () => change(reshaped(null, desk.draft.shape));
  button("photo-delete-point").onclick = () => {
    change({ outline: (desk.draft.outline ?? []).filter((_, index) => index !== selected) });
  };

  return {
    tool,
    closePanel: () => openPanel(false),
    deselect() {
      selected = -1;
    },
    /** What was done to another photo cannot be taken back on this one. */
    forget() {
      past = [];
      selected = -1;
    },
    /** The steps back follow a photo that is turned. */
    mapPast(act: (step: Traced) => Traced) {
      past = past.map(act);
    },
    /** An outline that was found takes the place of the traced one; the sizes of the old one mean nothing for it. */
    take(outline: readonly Vec2[]) {
      panning = false;
      change({ outline, shape: "custom", width: 0, depth: 0, calibration: null, holes: [] });
    },
    refresh() {
      const { draft } = desk;
      const isCustom = draft.shape === "custom";
      const fault = faultOf(draft);
      showText("photo-outline-open", `Obrys: ${SHAPE_NAMES[draft.shape]} · upravit`);
      showText(
        "photo-outline-help",
        isCustom
          ? "Klepáním přidávej body kolem dílu. Body posuneš tažením, vybraný bod odebereš přes − Bod."
          : "Posuň modré rohy k okrajům dílu. Dvěma prsty fotku přibliž a posuň.",
      );
      showText("photo-outline-status", fault || `${counted(draft.outline?.length ?? 0, "point")} · uzavřený obrys`);
      byId("photo-outline-status").classList.toggle("invalid", fault !== "");
      for (const control of shapes) {
        const isActive = control.dataset.photoShape === draft.shape;
        control.classList.toggle("active", isActive);
        control.setAttribute("aria-pressed", String(isActive));
      }
      showText("photo-edit-mode", panning ? "✋ Posouvat fotku" : "↖ Upravit body");
      button("photo-edit-mode").classList.toggle("active", panning);
      button("photo-delete-point").disabled = !isCustom || selected < 0;
    },
  };
}

/** In pixels along the outline. */
const ROOM_FOR_DOT = 22;

/** Many points on a small outline are drawn smaller, or nobody would see the edge between them. */
function dotSize({ box }: Picture, points: readonly Vec2[]): number {
  const places = points.map((point) => toStage(box, point));
  const around = places.reduce((sum, place, i) => sum + distance(place, places.at(i - 1)!), 0);
  return Math.min(1, Math.max(0.4, (around / places.length || ROOM_FOR_DOT) / ROOM_FOR_DOT));
}

const FILL = "#70c4ff33";

/** Orange until the outline can become a part. */
export function drawOutline(picture: Picture, draft: Pick<WorkingDraft, "outline">): void {
  const points = draft.outline ?? [];
  if (!points.length) return;
  const color = faultOf(draft) ? "#e79d4d" : "#70c4ff";
  drawPath(picture, points, { color, width: 2.5, ...(points.length > 2 && { fill: FILL }) });
}
