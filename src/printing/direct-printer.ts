/** From a page straight to a printer in the local network, as far as the browser lets it through. */
import { Refusal } from "../core/model/refusal.ts";
import { nativeHost } from "../core/platform/native-host.ts";
import { timeLimit } from "../core/platform/waiting.ts";
import { isLeftWaiting, type NetworkPrinter, refusalOf, sendToPrinter } from "./printer-request.ts";

/** Returns whether the printer leaves the print waiting. */
export async function sendDirectly(
  target: NetworkPrinter,
  gcode: string,
  name: string,
  signal: AbortSignal,
): Promise<boolean> {
  const answer = await sendToPrinter(target, gcode, name, signal, wayTo(target.url)).catch(async (error) => {
    signal.throwIfAborted();
    throw new Refusal(await whyNoAnswer(target.url, error));
  });
  const refusal = refusalOf(answer);
  if (refusal) throw new Refusal(refusal);
  return isLeftWaiting(answer);
}

/** Pages with https:// may ask no address with http://, unless they say that it is near: then some browsers ask the person. */
const isMixed = (url: string): boolean =>
  location.protocol === "https:" && /^http:\/\/(?!localhost\b|127\.|\[::1)/i.test(url);
const wayTo = (url: string): RequestInit => (isMixed(url) ? ({ targetAddressSpace: "local" } as RequestInit) : {});

const LONGEST_KNOCK = 5000;

/** The browser keeps the reason to itself, but tells what it allows, and whether there is anybody at the address. */
async function whyNoAnswer(url: string, error: unknown): Promise<string> {
  const knock = { ...wayTo(url), mode: "no-cors", signal: timeLimit(LONGEST_KNOCK) } as const;
  const isThere = await fetch(url, knock).then(
    () => true,
    () => false,
  );
  // Whoever took too long was allowed in.
  if (isThere && error instanceof TypeError)
    return "Tiskárna odpovídá, ale prohlížeč její odpověď téhle stránce nepředá. Podívej se, jestli G-code dostala, a povol v ní přístup z aplikace (v OctoPrintu CORS, v Moonrakeru cors_domains).";
  const { state } = await navigator.permissions
    .query({ name: "local-network-access" as PermissionName })
    .catch(() => ({ state: isMixed(url) && !nativeHost() ? "denied" : "granted" }));
  return state === "denied"
    ? "Prohlížeč nepustí tuhle stránku k tiskárně v místní síti. Povol jí to v jeho nastavení, pokud to jde. Jinak stáhni G-code v offline sliceru, otevři model ve svém sliceru, nebo posílej z aplikace v počítači."
    : "Od tiskárny nepřišla odpověď. Zkontroluj její adresu, a jestli je zapnutá.";
}
