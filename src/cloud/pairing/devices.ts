/** The logged-in device's side of logging in another one: reads its QR code and hands it the account. */
import "./pairing.css";
import { sentenceOf } from "../../core/model/refusal.ts";
import { attemptNow } from "../../core/platform/attempt.ts";
import { openDialog, trelmoAsk } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input } from "../../core/platform/elements.ts";
import { toast } from "../../core/platform/toast.ts";
import { needTruePixels } from "../../core/platform/true-pixels.ts";
import { getSyncKey, isLoggedIn, syncUser } from "../account/account-store.ts";
import { answerPairing, parsePairText } from "./pairing.ts";
import { decodeQrFile, scanLive } from "./qr-reader.ts";

/** Long enough to read that it worked. */
const CLOSE_AFTER_MS = 1400;

/** Wires the card in the settings; `refresh` shows it only while an account is linked. */
export function mountDevicesPanel(): { refresh(): void } {
  const box = dialog("pair-dialog");
  let open = new AbortController();

  function openScanner(mode: "live" | "photo") {
    if (!isLoggedIn()) return toast("Nejdřív se přihlas.");
    open = new AbortController();
    openDialog(box);
    const canScan = mode === "live" && navigator.mediaDevices !== undefined;
    byId("pair-video").hidden = !canScan;
    if (canScan) return void scan(open.signal);
    if (mode === "live") return say("Tady kamera živě nejde. Vyfoť QR kód tlačítkem níže.");
    say("Vyfoť QR kód na obrazovce počítače, nebo vyber fotku.");
    input("pair-file").click();
  }

  async function scan(signal: AbortSignal) {
    if (!attemptNow(needTruePixels, say)) {
      byId("pair-video").hidden = true;
      return;
    }
    say("Spouštím kameru…");
    const accept = (text: string) => {
      if (!parsePairText(text)) return false;
      // The camera has done its work and would leave an empty frame.
      byId("pair-video").hidden = true;
      void send(text, signal);
      return true;
    };
    try {
      await scanLive(byId("pair-video", HTMLVideoElement), accept, signal);
      say("Hledám QR kód…");
    } catch {
      if (signal.aborted) return;
      byId("pair-video").hidden = true;
      say("Kameru se nepodařilo spustit. Vyfoť QR kód tlačítkem níže.");
    }
  }

  async function readPicture() {
    const { signal } = open;
    const picture = input("pair-file").files?.[0];
    // Cleared, so that the same picture can be chosen again.
    input("pair-file").value = "";
    if (!picture) return;
    // A photo may come from before the app was closed, and its dialog with it.
    if (!box.open) {
      byId("pair-video").hidden = true;
      openDialog(box);
    }
    say("Čtu QR kód z fotky…");
    try {
      await send(await decodeQrFile(picture), signal);
    } catch (error) {
      say(sentenceOf(error));
    }
  }

  async function send(text: string, signal: AbortSignal) {
    if (!text) return say("QR kód se nepodařilo přečíst. Zkus fotku zblízka a bez odlesků.");
    const code = parsePairText(text);
    if (!code) return say("Tohle není QR kód pro přihlášení do Zelvornu.");
    if (signal.aborted || !(await agrees())) return say("Nic se neodeslalo.");
    say("Přihlašuji druhé zařízení…");
    try {
      const key = getSyncKey();
      await answerPairing(code, { u: syncUser(), k: key });
    } catch (error) {
      return say(sentenceOf(error));
    }
    say("✓ Hotovo. Druhé zařízení je přihlášené k tvému účtu.");
    toast("Druhé zařízení je přihlášené.");
    setTimeout(() => !signal.aborted && box.close(), CLOSE_AFTER_MS);
  }

  button("pair-scan").onclick = () => openScanner("live");
  button("pair-photo").onclick = () => openScanner("photo");
  button("pair-pick").onclick = () => input("pair-file").click();
  input("pair-file").onchange = readPicture;
  box.addEventListener("close", () => open.abort());
  const refresh = () => {
    byId("devices-card").hidden = !isLoggedIn();
  };
  refresh();
  return { refresh };
}

/** Somebody else's code, shown in a message or on a poster, would take the account: the user must know what it does. */
const agrees = () =>
  trelmoAsk(
    "Přihlásit to zařízení k tvému účtu?",
    "Zařízení, které QR kód ukazuje, dostane klíč k celému účtu: ke všem projektům, knihovně i dílně. Pokračuj, jen když je tvoje a máš ho před sebou.",
    "Přihlásit zařízení",
  );

const say = (message: string): void => {
  byId("pair-scan-status").textContent = message;
};
