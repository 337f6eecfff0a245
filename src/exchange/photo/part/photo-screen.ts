/** Stands in for the photo screen until it is first wanted, and then tells it what it has missed. */
import type { PhotoDraft } from "../../../core/model/types.ts";
import type { Session } from "../../../core/session/session.ts";
import type { PhotoScreen, PhotoScreenHost } from "./photo.ts";

export function createPhotoScreen(session: Pick<Session, "loadWith">, host: PhotoScreenHost) {
  let draft: PhotoDraft | null | undefined;
  let isEnabled = false;
  let screen: PhotoScreen | undefined;

  const open = session.loadWith(["photo"], async () => {
    const { setupPhoto } = await import("./photo.ts");
    screen = setupPhoto(host);
    screen.setEnabled(isEnabled);
    await screen.load(draft);
  });

  return {
    open,
    /** Shows the draft of another project, or a fresh one. */
    load(next: PhotoDraft | null | undefined): Promise<void> | undefined {
      draft = next;
      return screen?.load(next);
    },
    /** Whether the photo screen is the one shown. */
    setVisible: (next: boolean): void => screen?.setVisible(next),
    /** Whether a project is open. */
    setEnabled(next: boolean): void {
      isEnabled = next;
      screen?.setEnabled(next);
    },
  };
}
