/** Android may close the app while its camera is open. The photo survives and is handed to the field that asked for it. */
import { readSetting, writeSetting } from "./key-value.ts";
import { nativeHost } from "./native-host.ts";
import { toast } from "./toast.ts";

const ASKING_FIELD = "trelmo-capture-input";

export function rememberCameraField(): void {
  document.addEventListener("click", ({ target }) => {
    if (target instanceof HTMLInputElement && target.type === "file" && target.hasAttribute("capture")) {
      writeSetting(ASKING_FIELD, target.id);
    }
  });
}

/** A photo that cannot be read is forgotten silently: the person can take another. `ready` brings whoever asked for it. */
export async function restoreCameraPhoto(
  ready: () => Promise<unknown>,
  visit: (screen: string) => Promise<void>,
): Promise<void> {
  const host = nativeHost();
  if (host?.hasRecoveredPhoto?.() !== true) return;
  try {
    const field = document.getElementById(readSetting(ASKING_FIELD) ?? "") ?? document.getElementById("photo-camera");
    // The app may have begun elsewhere. A moment later somebody may be at work there.
    const screen = field?.closest<HTMLElement>("[data-screen]")?.dataset.screen;
    if (screen) await visit(screen);
    await ready();
    const answer = await fetch("./__native/recovered-photo.jpg", { cache: "no-store" });
    if (!answer.ok || !(field instanceof HTMLInputElement)) return;
    const files = new DataTransfer();
    files.items.add(new File([await answer.blob()], "fotka.jpg", { type: "image/jpeg" }));
    field.files = files.files;
    field.dispatchEvent(new Event("change", { bubbles: true }));
    toast("Fotka z fotoaparátu byla obnovena.");
  } catch {
    // As above.
  } finally {
    host.clearRecoveredPhoto?.();
  }
}
