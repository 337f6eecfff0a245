/** Tells when a newer version exists, and leads to it in the way that fits where the app runs. */
import { button, byId } from "./elements.ts";
import { type AppHost, appHost, isServedLocally, nativeHost } from "./native-host.ts";
import { APP_VERSION, isNewer, type UpdateManifest } from "./release.ts";
import { SITE_URL } from "./site.ts";

const UPDATE_URL = `${SITE_URL}/latest.json`;
const DOWNLOAD_PAGE_URL = `${SITE_URL}/`;

/** The PC installation on Linux is a folder that updates itself with one command. */
const PC_FOLDER = "~/zelvorn";
const PC_UPDATE_HINT = "git pull && npm run companion";

const FIRST_CHECK_MS = 2500;
const TIMEOUT_MS = 5000;

interface UpdateResult {
  update: boolean;
  data?: UpdateManifest;
  /** The site could not be asked. */
  offline?: true;
}

export function setupUpdater({ toast }: { toast(message: string): void }) {
  const host = appHost();
  const banner = byId("update-banner");
  const status = byId("update-check-status");
  const checkButton = button("check-update-btn");
  const downloadButton = button("update-banner-download");
  let latestUrl = DOWNLOAD_PAGE_URL;

  async function check({ manual = false } = {}): Promise<UpdateResult> {
    if (!manual) return report(await askSite());
    status.textContent = "Kontroluji novou verzi…";
    checkButton.disabled = true;
    const result = report(await askSite());
    checkButton.disabled = false;
    toast(answerTo(result));
    if (result.offline) status.textContent = "Offline — aktualizace nelze ověřit bez internetu.";
    return result;
  }

  function report(result: UpdateResult): UpdateResult {
    if (result.offline) return result;
    banner.hidden = !result.update;
    if (result.data) {
      const { version, apkUrl, pageUrl } = result.data;
      latestUrl = [apkUrl, pageUrl].find(isWebAddress) ?? DOWNLOAD_PAGE_URL;
      byId("update-banner-text").textContent = BANNER[host](String(version));
      status.textContent = `⬆ K dispozici je verze ${version} (aktuální ${APP_VERSION}).`;
    } else {
      status.textContent = `✓ Máš nejnovější verzi Zelvorn ${APP_VERSION}.`;
    }
    return result;
  }

  async function showCommand() {
    try {
      await navigator.clipboard.writeText(PC_UPDATE_HINT);
      toast(`Příkaz pro aktualizaci je ve schránce. Spusť ho ve složce Zelvornu (${PC_FOLDER}).`);
    } catch {
      toast(`Aktualizuj ve složce ${PC_FOLDER}: ${PC_UPDATE_HINT}`);
    }
  }

  if (host === "linux") downloadButton.textContent = "📋 Jak aktualizovat";
  downloadButton.onclick = () => {
    if (host === "linux") void showCommand();
    else openExternal(host === "windows" ? DOWNLOAD_PAGE_URL : latestUrl);
  };
  button("update-banner-close").onclick = () => {
    banner.hidden = true;
  };
  checkButton.onclick = () => void check({ manual: true });
  // A development server is no installation.
  if (host !== "browser" || !isServedLocally()) {
    setTimeout(check, FIRST_CHECK_MS);
  }
  return { check };
}

const newVersion = (version: string) => `Nová verze Zelvorn ${version} je k dispozici`;
const BANNER: Record<AppHost, (version: string) => string> = {
  windows: (version) => `Nová verze Zelvorn ${version} je k dispozici, stáhni nový instalátor`,
  linux: (version) => `Nová verze Zelvorn ${version} je k dispozici, aktualizuj PC instalaci`,
  android: newVersion,
  browser: newVersion,
};

function answerTo({ offline, data }: UpdateResult): string {
  if (offline) return "Nelze ověřit aktualizace (offline).";
  if (data) return `Nová verze Zelvorn ${data.version} je připravena ke stažení!`;
  return `Máš nejnovější verzi (${APP_VERSION}).`;
}

async function askSite(): Promise<UpdateResult> {
  try {
    const answer = await fetch(`${UPDATE_URL}?t=${Date.now()}`, {
      cache: "no-store",
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    if (!answer.ok) return { update: false, offline: true };
    const manifest: unknown = await answer.json();
    return isNewer(manifest) ? { update: true, data: manifest } : { update: false };
  } catch {
    return { update: false, offline: true };
  }
}

/** What the site names is opened outside the app, so it must be a web address and nothing that starts another app. */
const isWebAddress = (address: unknown): address is string =>
  typeof address === "string" && URL.canParse(address) && new URL(address).protocol === "https:";

function openExternal(address: string): void {
  const host = nativeHost();
  if (host?.openUpdateUrl) host.openUpdateUrl(address);
  else window.open(address, "_blank", "noopener");
}
