/** A short video of the whole way from an empty project to the printer: once after the start, and whenever it is asked for. */
import "./quick-tour.css";
import mobileVideo from "../../assets/tutorial-mobile.mp4";
import pcVideo from "../../assets/tutorial-pc.mp4";
import { openDialog } from "../../core/platform/dialogs.ts";
import { button, dialog, input } from "../../core/platform/elements.ts";
import { currentLang } from "../../core/platform/i18n.ts";
import { DEVICE_SETTINGS } from "../../core/platform/kept-by-device.ts";
import { readSetting, removeSetting, writeSetting } from "../../core/platform/key-value.ts";
import { hasMouse } from "../../core/platform/pc-layout.ts";
import type { ScreenName } from "../../core/session/screens.ts";
import { type Film, setupCaptions } from "./captions.ts";
import { tourTime } from "./tour-time.ts";

declare global {
  interface Window {
    /** For whoever looks after this device; the app itself never calls it. */
    ZelvornTour?: { open(): void; close(): void; reset(): void };
  }
}

/** The second one is of an earlier tour, and still holds. */
const DISMISSED = [DEVICE_SETTINGS.videoTour, DEVICE_SETTINGS.earlierVideoTour];
const OFFER_MS = 450;
const USUAL_SECONDS = 30;
const FILMS: Readonly<Record<Film, string>> = { "tutorial-pc.mp4": pcVideo, "tutorial-mobile.mp4": mobileVideo };

/** Returns what offers the tour once the first screen is shown. */
export function setupQuickTour(openSection: (screen: ScreenName) => void): () => void {
  const modal = dialog("trelmo-quick-tour");
  const part = <Kind extends HTMLElement>(selector: string) => modal.querySelector<Kind>(selector)!;
  const video = part<HTMLVideoElement>("video");
  const pill = part(".kx-tour-pill");
  const showCaptions = setupCaptions(video);
  const unmute = part(".kx-tour-unmute");
  const loading = part(".kx-tour-loading");
  const isDismissed = () => DISMISSED.some((key) => readSetting(key) === "done");

  async function open(): Promise<void> {
    if (modal.open) return;
    modal.classList.toggle("portrait", !hasMouse());
    showEnded(false);
    loading.textContent = "Načítám video tutoriál…";
    loading.hidden = false;
    input("kx-tour-dont-show").checked = true;
    openDialog(modal);
    const film = hasMouse() ? "tutorial-pc.mp4" : "tutorial-mobile.mp4";
    const file = FILMS[film];
    showCaptions(film, currentLang());
    const source = await sourceOf(file);
    // It may have been closed while the video was on its way.
    if (!modal.open) return;
    if (video.dataset.srcFile !== file) {
      video.dataset.srcFile = file;
      video.src = source;
    }
    await replay();
    loading.hidden = !video.error;
  }

  /** Browsers may refuse to begin with sound; the person can then switch it on. */
  async function replay(): Promise<void> {
    video.currentTime = 0;
    video.muted = false;
    video.volume = 1;
    try {
      await video.play();
    } catch {
      // Closing stops the video too.
      if (!modal.open) return;
      video.muted = true;
      await play(video);
    }
    update();
  }

  function update(): void {
    const seconds = Number.isFinite(video.duration) ? video.duration : USUAL_SECONDS;
    part(".kx-tour-timer").textContent = `${tourTime(video.currentTime)} / ${tourTime(seconds)}`;
    unmute.hidden = !video.muted || video.paused || video.ended;
  }

  function showEnded(ended: boolean): void {
    pill.textContent = ended ? "✓ PŘEHRÁNO · MŮŽEŠ TVOŘIT" : "🎬 30 s VIDEO TUTORIÁL";
    pill.classList.toggle("done", ended);
  }

  for (const name of ["loadeddata", "timeupdate", "volumechange", "play", "pause", "ended"]) {
    video.addEventListener(name, update);
  }
  video.addEventListener("loadeddata", () => {
    loading.hidden = true;
  });
  video.addEventListener("error", () => {
    // The next opening tries again.
    delete video.dataset.srcFile;
    loading.textContent = "Video se nepodařilo načíst. Zkontroluj připojení a zkus to znovu.";
    loading.hidden = false;
  });
  video.addEventListener("play", () => showEnded(false));
  video.addEventListener("ended", () => showEnded(true));
  unmute.onclick = () => {
    video.muted = false;
    video.volume = 1;
    void play(video);
  };

  modal.addEventListener("close", () => {
    video.pause();
    for (const key of DISMISSED) {
      if (input("kx-tour-dont-show").checked) writeSetting(key, "done");
      else removeSetting(key);
    }
  });
  modal.addEventListener("keydown", (event) => {
    // These have an answer of their own, the player too.
    if (event.key !== " " || (event.target as Element).matches("input, button, video")) return;
    event.preventDefault();
    if (video.paused) void play(video);
    else video.pause();
  });
  const close = () => modal.close();
  modal.addEventListener("click", ({ target }) => {
    // Only what lies around the box belongs to the dialog alone.
    if (target === modal) close();
  });
  part("[data-tour-replay]").onclick = () => void replay();
  part("[data-tour-close]").onclick = close;
  part("[data-tour-done]").onclick = close;
  part("[data-tour-wiki]").onclick = () => {
    close();
    openSection("wiki");
  };
  button("wiki-tour-replay").onclick = () => void open();
  window.ZelvornTour = { open: () => void open(), close, reset: () => DISMISSED.forEach(removeSetting) };

  return () => {
    // A page under automated control has its own plans.
    if (navigator.webdriver) return;
    setTimeout(() => {
      const isFree = document.body.dataset.activeScreen === "projects" && !document.querySelector("dialog[open]");
      if (isFree && !isDismissed()) void open();
    }, OFFER_MS);
  };
}

const sources = new Map<string, string>();

/** The whole video in memory, so that it is downloaded once; failing that, its address. */
async function sourceOf(file: string): Promise<string> {
  const known = sources.get(file);
  if (known) return known;
  try {
    const answer = await fetch(file);
    const isVideo = answer.ok && answer.headers.get("content-type")?.startsWith("video/");
    if (!isVideo) return file;
    const source = URL.createObjectURL(await answer.blob());
    sources.set(file, source);
    return source;
  } catch {
    return file;
  }
}

/** Whoever's browser refuses still has the player's own controls. */
const play = (video: HTMLVideoElement): Promise<void> => video.play().catch(() => {});
