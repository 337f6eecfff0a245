/** The first step: a photo is taken or chosen, turned, or taken away. */
import { sentenceOf } from "../../../core/model/refusal.ts";
import { attemptNow } from "../../../core/platform/attempt.ts";
import { filePicker } from "../../../core/platform/controls.ts";
import { button } from "../../../core/platform/elements.ts";
import { emptySurface, encodeJpeg, openPhoto, readPhotoImage } from "../photo-image.ts";
import type { PhotoDesk } from "./photo-desk.ts";
import { freshDraft, photographed, type Traced, turned } from "./photo-draft.ts";
import type { PhotoStage } from "./photo-stage.ts";

interface IntakeHost {
  readonly desk: PhotoDesk;
  readonly stage: PhotoStage;
  getClearance(): number;
  toast(text: string): void;
  /** Another photo comes: whatever was being done to the old one ends. */
  begin(): void;
  isStraightening(): boolean;
  mapPast(act: (step: Traced) => Traced): void;
}

export function setupIntake({ desk, stage, getClearance, toast, begin, isStraightening, mapPast }: IntakeHost): void {
  async function take(file: File) {
    const isCurrent = desk.startPhotoTask();
    try {
      const { data } = await readPhotoImage(file);
      const photo = await openPhoto(data);
      if (!isCurrent()) return;
      begin();
      stage.resetView();
      desk.replacePhoto(photo, photographed(data, getClearance(), desk.draft.notes));
      toast("Fotka je připravená. Pokračuj výběrem obrysu.");
    } catch (error) {
      if (isCurrent()) toast(sentenceOf(error));
    }
  }

  for (const name of ["photo-camera", "photo-gallery"]) {
    filePicker(`${name}-button`, name, (file) => void take(file));
  }

  function turn() {
    const { photo } = desk;
    if (!photo || isStraightening()) return;
    const { surface, pen } = emptySurface(photo.height, photo.width);
    pen.translate(photo.height, 0);
    pen.rotate(Math.PI / 2);
    pen.drawImage(photo, 0, 0);
    const image = encodeJpeg(surface);
    desk.startPhotoTask();
    mapPast(turned);
    stage.resetView();
    desk.replacePhoto(surface, { ...turned(desk.draft), image });
  }
  button("photo-rotate").onclick = () => attemptNow(turn, toast);

  button("photo-remove").onclick = () => {
    desk.startPhotoTask();
    begin();
    stage.resetView();
    desk.replacePhoto(undefined, freshDraft(getClearance(), desk.draft.notes));
  };
  button("photo-fit").onclick = stage.resetView;
  button("photo-help").onclick = () =>
    toast("Vyfoť rovinný obrys shora. Rozměry určíš měřením. Vytvoří se vytažený profil, ne sken skrytých stran.");
}
