/** Straightens a photo taken at an angle, by the four corners of a flat rectangular surface. */
import type { Vec2 } from "../../../core/model/types.ts";
import { attemptNow } from "../../../core/platform/attempt.ts";
import { button, byId } from "../../../core/platform/elements.ts";
import { emptySurface, encodeJpeg } from "../photo-image.ts";
import type { PhotoDesk } from "./photo-desk.ts";
import { straightened } from "./photo-draft.ts";
import type { PhotoStage, PhotoTool } from "./photo-stage.ts";
import { drawDot, drawLoupe, drawPath } from "./picture.ts";
import { straighten, straightenedSize } from "./straightened-pixels.ts";

const START: readonly Vec2[] = [
  [0.12, 0.12],
  [0.88, 0.12],
  [0.88, 0.88],
  [0.12, 0.88],
];

interface StraighteningHost {
  readonly desk: PhotoDesk;
  readonly stage: PhotoStage;
  toast(text: string): void;
  /** The photo is another one now. */
  done(): void;
}

export function setupStraightening({ desk, stage, toast, done }: StraighteningHost) {
  let corners: readonly Vec2[] | undefined;
  let before = START;

  function setCorners(next: readonly Vec2[] | undefined) {
    corners = next;
    desk.refresh();
  }

  const tool: PhotoTool = {
    handles: () => corners ?? [],
    pointerDown() {
      before = corners ?? START;
    },
    pointerMove(press) {
      if (press.handle < 0) stage.pan(press);
      else setCorners(corners?.with(press.handle, press.point));
    },
    pointerUp(_, end) {
      if (end === "cancelled") setCorners(before);
    },
    draw(picture) {
      if (!corners) return;
      drawPath(picture, corners, { color: "#70c4ff", width: 2, fill: "#276de033" });
      for (const [index, corner] of corners.entries()) drawDot(picture, corner, { label: String(index + 1) });
      drawLoupe(picture);
    },
  };

  function apply() {
    const { photo } = desk;
    if (!photo || !corners) return;
    const source = emptySurface(photo.width, photo.height);
    source.pen.drawImage(photo, 0, 0);
    const size = straightenedSize(corners, photo);
    const result = emptySurface(size.width, size.height);
    const pixels = result.pen.createImageData(size.width, size.height);
    straighten(source.pen.getImageData(0, 0, photo.width, photo.height), corners, pixels);
    result.pen.putImageData(pixels, 0, 0);
    const image = encodeJpeg(result.surface);

    desk.startPhotoTask();
    corners = undefined;
    done();
    desk.replacePhoto(result.surface, straightened(desk.draft, image));
    toast("Plocha srovnána. Znovu označ obrys a zadej měřítko.");
  }

  button("photo-perspective").onclick = () => {
    if (!desk.photo) return;
    stage.resetView();
    setCorners(START);
    // On a phone they would be below the edge.
    byId("photo-perspective-actions").scrollIntoView({ block: "nearest" });
  };
  button("photo-perspective-cancel").onclick = () => setCorners(undefined);
  button("photo-perspective-apply").onclick = () => attemptNow(apply, toast);

  return {
    tool,
    isActive: () => corners !== undefined,
    cancel() {
      corners = undefined;
    },
    refresh() {
      byId("photo-perspective-actions").hidden = !corners;
    },
  };
}
