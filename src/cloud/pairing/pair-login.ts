/** The new device's side of logging in by QR code: shows the code and waits for the account. */
import { sentenceOf } from "../../core/model/refusal.ts";
import { type PairAccount, type PairingAttempt, PairingExpired, startPairing } from "./pairing.ts";
import { qrSvg } from "./qr-code.ts";

const QR_SIZE = 260;

interface PairLoginHost {
  onAccount(account: PairAccount): Promise<unknown>;
}

export function mountPairLogin(root: HTMLElement, { onAccount }: PairLoginHost): { stop(): void } {
  const part = (name: string) => root.querySelector<HTMLElement>(`.${name}`) as HTMLElement;
  const [box, status, again] = [part("pair-qr"), part("pair-status"), part("pair-again")];
  let current: { attempt?: PairingAttempt } = {};

  async function start() {
    stop();
    const own: typeof current = {};
    current = own;
    again.hidden = true;
    box.replaceChildren();
    box.hidden = false;
    box.classList.remove("expired");
    status.textContent = "Připravuji QR kód…";
    try {
      const attempt = await startPairing();
      // Another code was asked for, or none any more, while this one was being made.
      if (current !== own) return attempt.cancel();
      own.attempt = attempt;
      box.innerHTML = qrSvg(attempt.qrText, QR_SIZE);
      status.textContent = "Čekám na telefon… (kód platí 5 minut)";
      const account = await attempt.done;
      status.textContent = "✓ Přihlášeno, načítám tvoje projekty…";
      await onAccount(account);
    } catch (error) {
      if (current !== own) return;
      // An empty box looks as if a code was still being made.
      box.hidden = !box.firstChild;
      box.classList.toggle("expired", error instanceof PairingExpired);
      status.textContent = sentenceOf(error);
      again.hidden = false;
    }
  }

  function stop() {
    current.attempt?.cancel();
    current = {};
  }

  again.onclick = start;
  void start();
  return { stop };
}
