/** The slicer's dialog comes when the app rests, or with the first press that asks for it. */
import { attempt } from "../../core/platform/attempt.ts";
import type { Session } from "../../core/session/session.ts";
import type { OpenSlicer, SlicerHost } from "./slicer-dialog.ts";

export function slicerOpener(session: Pick<Session, "loadWith">, host: SlicerHost): OpenSlicer {
  const dialog = session.loadWith([], async () => (await import("./slicer-dialog.ts")).setupSlicer(host));
  return (...subject) => void attempt(async () => (await dialog())(...subject));
}
