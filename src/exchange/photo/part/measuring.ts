/** The scale of the photo, from two points whose distance the person knows. */
import { calibrationSize } from "../../../core/model/photo-outline.ts";
import { Refusal } from "../../../core/model/refusal.ts";
import { attemptNow } from "../../../core/platform/attempt.ts";
import { button, byId, input, showText } from "../../../core/platform/elements.ts";
import type { PhotoDesk } from "./photo-desk.ts";
import { isPartSize } from "./photo-draft.ts";
import { isTap, type PhotoStage, type PhotoTool, type Picture } from "./photo-stage.ts";
import { drawDot, drawPath } from "./picture.ts";

export function setupMeasuring(desk: PhotoDesk, stage: PhotoStage, toast: (text: string) => void) {
  const known = input("photo-known");
  let active = false;

  function setActive(next: boolean) {
    active = next;
    desk.refresh();
  }

  const tool: PhotoTool = {
    pointerUp(press, end) {
      if (end !== "lifted" || !isTap(press)) return;
      const calibration = desk.draft.calibration ?? NOT_MEASURED;
      // A third point begins another pair.
      const points = calibration.points.length < 2 ? calibration.points : [];
      desk.save({ calibration: { ...calibration, points: [...points, press.point] } });
    },
    draw(picture) {
      drawMeasured(picture, desk.draft.calibration?.points ?? []);
    },
  };

  function apply() {
    const { photo, draft } = desk;
    const points = draft.calibration?.points ?? [];
    const distance = known.valueAsNumber;
    if (!photo) return;
    const size = calibrationSize(draft.outline ?? [], points, distance, photo.width, photo.height);
    if (!isPartSize(size)) throw new Refusal("Vypočtené rozměry musí být 1 až 1 000 mm.");
    active = false;
    desk.edit({ ...size, calibration: { points, known: distance, applied: true } });
    // On a small phone the result is scrolled away.
    input("photo-width").labels?.[0]?.scrollIntoView({ block: "nearest" });
  }

  button("photo-calibrate").onclick = () => {
    stage.resetView();
    active = true;
    desk.show({ calibration: NOT_MEASURED });
    // What to do first stands above the number that comes after it.
    byId("photo-scale-status").scrollIntoView();
  };
  button("photo-calibration-apply").onclick = () => attemptNow(apply, toast);
  known.addEventListener("keydown", ({ key }) => {
    if (key === "Enter") attemptNow(apply, toast);
  });
  button("photo-calibration-cancel").onclick = () => setActive(false);

  return {
    tool,
    isActive: () => active,
    cancel() {
      active = false;
    },
    refresh() {
      const { calibration } = desk.draft;
      byId("photo-calibration-controls").hidden = !active;
      byId("photo-calibrate").hidden = active;
      const hint = active
        ? "Klepni na první a druhý bod známé vzdálenosti. Měř ve stejné rovině jako obrys."
        : calibration?.applied
          ? `Měřítko dopočteno ze vzdálenosti ${calibration.known} mm. Ověř výsledné rozměry.`
          : "Zadej změřené rozměry nebo použij známou vzdálenost.";
      showText("photo-scale-status", hint);
    },
  };
}

const NOT_MEASURED = { points: [], known: 0, applied: false } as const;

function drawMeasured(picture: Picture, points: Parameters<typeof drawPath>[1]): void {
  drawPath(picture, points, { color: "#f6ba61", width: 3 });
  for (const [index, point] of points.entries()) drawDot(picture, point, { active: true, label: String(index + 1) });
}
