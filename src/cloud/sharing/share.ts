/** Hands the open project to anybody by a link, and opens such links as projects of one's own. */
import { Refusal } from "../../core/model/refusal.ts";
import { attempt } from "../../core/platform/attempt.ts";
import { define } from "../../core/platform/commands.ts";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, byId, dialog, input, onSubmit } from "../../core/platform/elements.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readFields, removeSetting, writeSetting } from "../../core/platform/key-value.ts";
import { on } from "../../core/platform/page-events.ts";
import type { Session } from "../../core/session/session.ts";
import { proofOf } from "../account/account-requests.ts";
import { getSyncKey, isLoggedIn } from "../account/account-store.ts";
import { showLoginNotice } from "../account/login-gate.ts";
import { copyText } from "../account/rescue-key.ts";
import { ask, type ServerRequest, TRANSFER_MS } from "../server-request.ts";
import {
  decryptProject,
  encryptProject,
  opensHereOnly,
  parseShareLink,
  type ShareLink,
  shareAddress,
} from "./shared-project.ts";

declare module "../../core/platform/page-events.ts" {
  interface PageEvents {
    "trelmo:share": undefined;
    /** Asks for the link of a shared project. */
    "trelmo:share-open": undefined;
  }
}

/** The app shows itself first, then what was sent. */
const OPEN_AFTER_MS = 600;
/** The project that waits behind the login. Kept, as phones drop a page while its password is looked up. */
const WAITING = DEVICE_SETTINGS.waitingProject;
const DAMAGED = "Odkaz je poškozený nebo neúplný (chybí část za #).";

export function setupShare({
  getProject,
  importProject,
  toast,
  join,
  run,
  openProject,
}: Pick<Session, "getProject" | "importProject" | "toast" | "join" | "run" | "openProject">) {
  async function shareCurrent(): Promise<void> {
    const project = getProject();
    if (!project) return toast("Nejdřív otevři projekt.");
    const key = getSyncKey();
    if (!key) return toast("Nejdřív se přihlas.");
    await attempt(async (signal) => {
      const sealed = await encryptProject(project);
      const failure = (status: number) => `Sdílení se nepovedlo (HTTP ${status}).`;
      const upload: ServerRequest = { method: "POST", ...(await proofOf(key)), json: { blob: sealed.blob } };
      const { id } = await ask("/share", { ...upload, timeout: TRANSFER_MS, signal }, failure);
      // Something between here and the server answered in its place.
      if (typeof id !== "string") throw new Refusal(failure(200));
      input("share-link").value = shareAddress({ id, key: sealed.key });
      byId("share-project").textContent = `Projekt „${project.name}“ je připravený ke sdílení.`;
      openDialog(dialog("share-dialog"));
      input("share-link").select();
    }, "Šifruji a nahrávám projekt…");
  }

  /** Without a link what was to be one is cut off somewhere. */
  const openShared = (link: ShareLink | undefined): Promise<void> =>
    attempt(async (signal) => {
      const project = await receive(link, signal).catch((error) => {
        // Whoever came for this project has nothing else to look at, and a short message is soon gone.
        if (!isLoggedIn() && error instanceof Refusal) showLoginNotice(error.message);
        throw error;
      });
      signal.throwIfAborted();
      await join(() => importProject(async () => project));
      toast(`Sdílený projekt „${project.name}“ uložen k tobě.`);
      if (isLoggedIn()) return;
      writeSetting(WAITING, JSON.stringify({ id: getProject()?.id, name: project.name }));
      awaitLogin();
    }, "Stahuji sdílený projekt…");

  function awaitLogin(): void {
    const { name } = readFields(WAITING);
    // Whoever goes on from a chat's own browser to another one takes along an address without the link.
    if (name)
      showLoginNotice(
        `Projekt „${name}“ na tebe čeká. Otevře se, jakmile se tady přihlásíš nebo si založíš účet. Do jiného prohlížeče se nepřenese, tam otevři odkaz znovu.`,
      );
  }

  function openWaiting(): void {
    const { id } = readFields(WAITING);
    removeSetting(WAITING);
    if (typeof id === "string") void run(() => openProject(id));
  }

  async function receive(link: ShareLink | undefined, signal: AbortSignal) {
    if (!link) throw new Refusal(DAMAGED);
    const { blob } = await ask(
      `/share/${link.id}`,
      { timeout: TRANSFER_MS, signal },
      (status) => `Odkaz nejde otevřít (HTTP ${status}).`,
    );
    return decryptProject(String(blob), link.key).catch(() => {
      throw new Refusal(DAMAGED);
    });
  }

  /** The link leaves the address at once, so that loading the page again doesn't import the project again. */
  function openAddress(): void {
    const { hash } = location;
    if (!/share(=|%3D)/i.test(hash)) return;
    history.replaceState(history.state, "", location.pathname + location.search);
    setTimeout(() => void openShared(parseShareLink(hash)), OPEN_AFTER_MS);
  }

  const askForLink = () => {
    input("share-open-link").value = "";
    openDialog(dialog("share-open-dialog"));
  };
  define("share", { isPossible: () => Boolean(getProject()?.document.bodies.length), run: shareCurrent });
  define("openShared", { run: askForLink });
  on("zelvorn:account", ({ linked }) => linked && openWaiting());
  on("trelmo:share", () => void shareCurrent());
  on("trelmo:share-open", askForLink);
  onSubmit("share-open-form", () => {
    const link = parseShareLink(input("share-open-link").value);
    if (!link) return toast("Tohle není odkaz na sdílený projekt Zelvorn.");
    dialog("share-open-dialog").close();
    return openShared(link);
  });
  button("share-copy").onclick = () => {
    input("share-link").select();
    void copyText(input("share-link").value, "Odkaz zkopírován.", "Zkopíruj odkaz ručně (Ctrl+C).");
  };

  byId("share-here-only").hidden = !opensHereOnly;
  if (isLoggedIn()) setTimeout(openWaiting, OPEN_AFTER_MS);
  else awaitLogin();
  openAddress();
  // A link that is opened in the window where the app already runs loads no page.
  window.addEventListener("hashchange", openAddress);
  return { shareCurrent, openShared };
}
