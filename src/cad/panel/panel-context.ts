import type { Body, CadEdge, CadFace, CadResult, RecipeNode } from "../../core/model/types.ts";
import type { ExactHost } from "../../editor/tools-interface.ts";
import type { Revision } from "../cad-interface.ts";

/** The selected part as the kernel knows it, and what is picked on it. */
export interface PickedPart {
  readonly body: Body;
  readonly result: CadResult;
  readonly face: CadFace | undefined;
  readonly edges: readonly CadEdge[];
}

interface SolveOptions {
  /** Whoever closes this dialog no longer wants what it has started. */
  readonly box?: HTMLDialogElement;
  readonly revises?: Revision;
}

/** What the dialogs of the exact-CAD panel know of it. */
export interface PanelContext {
  readonly host: ExactHost;
  isBusy(): boolean;
  /** Nothing as long as the faces and edges of the selected part are unknown. */
  picked(): PickedPart | undefined;
  /** False when the person would rather keep what the exact solid of the part knows nothing of. */
  agrees(body: Body): Promise<boolean>;
  /** Computes what the part becomes. Returns undefined when other work is going on or the dialog was closed. */
  solve(body: Body, root: RecipeNode, how?: SolveOptions): Promise<CadResult | undefined>;
  /** Puts the solid in the place of the part, in one undo step. `used` is a part that went into it. */
  apply(body: Body, result: CadResult, used?: Body): void;
  /** Runs what a person has started; a failure is shown in the panel and its dialogs, and as a short message. */
  attempt(act: () => Promise<void>): Promise<void>;
  showError(message: string): void;
  stop(): void;
}
