/** The screen that turns a photo of a flat part into an exact solid: photo, outline, dimensions, 3D part. */
import "./photo.css";
import type { CreateCadClient } from "../../../cad/cad-interface.ts";
import type { PhotoDraft } from "../../../core/model/types.ts";
import { button, byId } from "../../../core/platform/elements.ts";
import { setupPhotoAuto } from "./auto-outline.ts";
import { drawDimensions, setupDimensions } from "./dimensions.ts";
import { setupIntake } from "./intake.ts";
import { setupMeasuring } from "./measuring.ts";
import { setupPartResult } from "./part-result.ts";
import { createPhotoDesk, type PhotoHost } from "./photo-desk.ts";
import { recipeError, type Step } from "./photo-draft.ts";
import { type PhotoTool, setupPhotoStage } from "./photo-stage.ts";
import { showSteps } from "./steps.ts";
import { setupStraightening } from "./straightening.ts";
import { drawOutline, setupTracing } from "./tracing.ts";
import { faultOf } from "./tracing-rules.ts";

export interface PhotoScreenHost extends PhotoHost {
  readonly createCADClient: CreateCadClient;
}

export type PhotoScreen = ReturnType<typeof setupPhoto>;

export function setupPhoto(host: PhotoScreenHost) {
  const { toast } = host;
  let visible = false;

  const desk = createPhotoDesk(host, { refresh, outdated: () => result.drop() });
  const stage = setupPhotoStage(desk, toolInUse);
  const tracing = setupTracing(desk, stage, toast);
  const auto = setupPhotoAuto(desk, stage, tracing);
  const measuring = setupMeasuring(desk, stage, toast);
  const dimensions = setupDimensions(desk);
  const result = setupPartResult(desk, host, host.createCADClient);
  const straightening = setupStraightening({ desk, stage, toast, done: tracing.forget });
  setupIntake({
    desk,
    stage,
    toast,
    getClearance: () => host.getSettings().clearance,
    isStraightening: straightening.isActive,
    mapPast: tracing.mapPast,
    begin: forgetWork,
  });

  /** Without a tool of its own, a step shows the photo and lets it be moved. */
  const looking: PhotoTool = {
    pointerMove: stage.pan,
    draw(picture) {
      if (desk.step !== 3) return;
      drawOutline(picture, desk.draft);
      drawDimensions(picture, desk.draft);
    },
  };
  const measuringOverOutline: PhotoTool = {
    ...measuring.tool,
    draw(picture) {
      looking.draw?.(picture);
      measuring.tool.draw?.(picture);
    },
  };

  function toolInUse(): PhotoTool {
    if (auto.isActive()) return auto.tool;
    if (straightening.isActive()) return straightening.tool;
    if (measuring.isActive()) return measuringOverOutline;
    return desk.step === 2 ? tracing.tool : looking;
  }

  /** What was being done to a photo ends with it. */
  function forgetWork() {
    auto.cancel();
    straightening.cancel();
    measuring.cancel();
    tracing.forget();
  }

  /** Why the screen cannot turn to a step now, or an empty text. */
  function refusal(next: Step): string {
    if (next > 1 && !desk.photo) return "Nejdřív přidej fotografii.";
    return (
      (next > 2 && faultOf(desk.draft)) ||
      (next === 4 && recipeError(desk.draft, desk.photo)) ||
      (straightening.isActive() && "Nejdřív dokonči srovnání plochy.") ||
      (measuring.isActive() && "Dokonči nebo zruš měření.") ||
      ""
    );
  }

  function go(next: Step) {
    if (auto.isActive()) return;
    tracing.closePanel();
    const reason = refusal(next);
    if (reason) return toast(reason);
    tracing.deselect();
    byId("toast").hidden = true;
    desk.setStep(next);
    window.scrollTo(0, 0);
    byId("photo-panels").scrollTo(0, 0);
    if (next === 4) void result.build();
  }

  for (const control of document.querySelectorAll<HTMLElement>("[data-photo-step]")) {
    control.onclick = () => go(Number(control.dataset.photoStep) as Step);
  }
  button("photo-next").onclick = ({ detail }) => {
    // A double click goes one step: the outline after it is only a proposal, and has to be seen.
    if (detail > 1) return;
    if (desk.step === 4) void result.create();
    else go((desk.step + 1) as Step);
  };
  button("photo-prev").onclick = () => {
    if (desk.step === 1) location.hash = "editor";
    else go((desk.step - 1) as Step);
  };

  function refresh() {
    byId("photo-content").hidden = !desk.enabled;
    byId("photo-no-project").hidden = desk.enabled;
    showSteps({
      step: desk.step,
      hasPhoto: desk.photo !== undefined,
      isStraightening: straightening.isActive(),
      isFinding: auto.isActive(),
      outlineFault: faultOf(desk.draft),
      recipeFault: desk.step === 3 ? recipeError(desk.draft, desk.photo) : "",
      isComputing: result.isBusy(),
      isReady: result.isReady(),
      isCreating: result.isCreating(),
      isMade: result.isMade(),
      isUnsaved: desk.unsaved,
    });
    straightening.refresh();
    tracing.refresh();
    auto.refresh();
    measuring.refresh();
    dimensions.refresh();
    result.refresh();
    result.setVisible(visible && desk.step === 4);
    stage.redraw();
  }

  return {
    /** Shows the draft of another project, or a fresh one. */
    async load(draft: PhotoDraft | null | undefined): Promise<void> {
      forgetWork();
      result.forget();
      stage.resetView();
      await desk.load(draft);
    },
    /** Whether the photo screen is the one shown. */
    setVisible(next: boolean): void {
      visible = next;
      auto.leave();
      tracing.closePanel();
      document.body.classList.toggle("workspace-photo", visible);
      refresh();
    },
    /** Whether a project is open. */
    setEnabled: desk.setEnabled,
  };
}
