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
export async function restoreCameraPhoto(ready: () => Promise<unknown>): Promise<void> {
  const host = nativeHost();
  if (host?.hasRecoveredPhoto?.() !== true) return;
  try {
    await ready();
    const answer = await fetch("./__native/recovered-photo.jpg", { cache: "no-store" });
    const field = document.getElementById(readSetting(ASKING_FIELD) ?? "") ?? document.getElementById("photo-camera");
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
