/** The box of the print dialog for a printer in the local network. */
import { Refusal, sentenceOf } from "../core/model/refusal.ts";
import { loadActivePrinter } from "../core/platform/active-printer.ts";
import { attempt } from "../core/platform/attempt.ts";
import { byId, input, onPress, select } from "../core/platform/elements.ts";
import { notePrinterBefore, readPrinterKey, readPrinterLink, savePrinterKey, savePrinterLink } from "./printer-link.ts";
import { isPrinterKind, type NetworkPrinter, printerAddress } from "./printer-request.ts";
import { type SendingHost, sendToNetworkPrinter } from "./sending.ts";

interface NetworkPrinterBox {
  /** Whether this device sends to a printer in the network. */
  isUsed(): boolean;
}

/** `changed` is told when another kind of printer is chosen, or none. */
export function setupNetworkPrinter(
  host: SendingHost,
  material: HTMLSelectElement,
  { done, changed }: { done(): void; changed(): void },
): NetworkPrinterBox {
  const box = byId("print-network", HTMLDetailsElement);
  const kind = select("print-link-kind");
  const url = input("print-link-url");
  const key = input("print-link-key");
  const start = input("print-link-start");
  const stored = readPrinterLink();
  kind.value = stored.kind;
  url.value = stored.url;
  start.checked = stored.start;
  box.open = stored.kind !== "";
  notePrinterBefore(printerAddress(stored.url) ?? "", loadActivePrinter());
  /** Without a store for secrets the key is typed anew each time. */
  const keyShown = readPrinterKey().then(
    (secret) => {
      key.value ||= secret;
    },
    () => {},
  );

  function save(): void {
    const chosen = isPrinterKind(kind.value) ? kind.value : "";
    savePrinterLink({ kind: chosen, url: url.value.trim(), start: start.checked });
  }

  function target(): NetworkPrinter {
    const address = printerAddress(url.value);
    if (!isPrinterKind(kind.value) || !address)
      throw new Refusal("Vyber typ tiskárny a zadej její adresu (např. http://192.168.1.50).");
    // A request cannot carry other characters; the printer would seem to be silent.
    if (!/^[ -~]*$/.test(key.value)) throw new Refusal("API klíč obsahuje znaky, které v něm být nemohou.");
    return { kind: kind.value, url: address, key: key.value.trim(), start: start.checked };
  }

  for (const field of [url, start]) field.onchange = save;
  kind.onchange = () => {
    save();
    changed();
  };
  key.onchange = () => void savePrinterKey(key.value.trim()).catch(() => {});
  const fault = byId("print-send-fault");
  onPress("print-send", () =>
    attempt(async (signal) => {
      fault.textContent = "";
      save();
      await keyShown;
      try {
        await sendToNetworkPrinter(host, target(), material.value, { signal, done });
      } catch (error) {
        // What to do about it takes longer to read than a message is shown.
        if (!signal.aborted) fault.textContent = sentenceOf(error);
        throw error;
      }
    }, "Slicuji a posílám do tiskárny…"),
  );
  return { isUsed: () => isPrinterKind(kind.value) };
}
