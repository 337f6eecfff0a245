import type { Body, CadEdge, CadFace, CadResult, RecipeNode } from "../../core/model/types.ts";
import type { ExactHost } from "../../editor/tools-interface.ts";

/** The selected part as the kernel knows it, and what is picked on it. */
export interface PickedPart {
  readonly body: Body;
  readonly result: CadResult;
  readonly face: CadFace | undefined;
  readonly edges: readonly CadEdge[];
}

/** What the dialogs of the exact-CAD panel know of it. */
export interface PanelContext {
  readonly host: ExactHost;
  isBusy(): boolean;
  /** Nothing as long as the faces and edges of the selected part are unknown. */
  picked(): PickedPart | undefined;
  /** Computes a solid where the recipe puts it. Answers nothing when other work is going on or the dialog was closed. */
  solve(root: RecipeNode, box?: HTMLDialogElement): Promise<CadResult | undefined>;
  /** Puts the solid in the place of the part, in one undo step. `used` is a part that went into it. */
  apply(body: Body, result: CadResult, used?: Body): void;
  /** Runs what a person has started; a failure is shown in the panel and its dialogs, and as a short message. */
  attempt(act: () => Promise<void>): Promise<void>;
  showError(message: string): void;
  stop(): void;
}
