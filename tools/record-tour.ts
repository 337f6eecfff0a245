/**
 * Films the short tour anew, after the interface has changed: `npm run record-tour`. Needs ffmpeg (Debian's package) and
 * the browser of the tests; the two films and their captions are part of the sources.
 */
import { execFileSync, spawnSync } from "node:child_process";
import { statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type BrowserContextOptions, chromium, type Page } from "@playwright/test";
import { startTrialServer } from "../server/trial-server.ts";
import { linkedDevice } from "../tests/linked-device.ts";
import { findBrowser } from "../tests/serve.ts";
import { type Caption, type Film, FRAMES_PER_SECOND, type Hand, startFilm } from "./tour/film.ts";
import { pcScenes, phoneScenes } from "./tour/scenes.ts";
import { soundOf } from "./tour/sound.ts";

const ARROW =
  '<svg width="28" height="40" viewBox="0 0 14 20" overflow="visible" display="block"><path d="M0 0V17L4.4 13.2 7.4 20 10.4 18.7 7.5 12.1 13.2 11.8Z" fill="#e8eef6" stroke="#0a1019" stroke-width="1.4"/></svg>';
const FINGER =
  '<svg width="44" height="44" viewBox="-22 -22 44 44" display="block" style="margin:-22px"><circle r="19" fill="#2dd4bf44" stroke="#2dd4bf" stroke-width="2"/><circle r="7" fill="#e8eef6"/></svg>';

/** Below the picture the player has room for a caption. The encoder wants even sizes. */
const WITH_ROOM = "pad=ceil(iw/2)*2:ceil((ih+56)/2)*2:0:0:0x0a1019";

interface Device {
  readonly file: string;
  readonly window: BrowserContextOptions;
  readonly pointer: string;
  handOf(page: Page): Promise<Hand>;
  scenes(film: Film): Promise<void>;
}

const DEVICES: readonly Device[] = [
  {
    file: "tutorial-pc.mp4",
    window: { viewport: { width: 1280, height: 800 } },
    pointer: ARROW,
    handOf: async ({ mouse }) => ({
      down: (_, clickCount) => mouse.down({ clickCount }),
      move: ({ x, y }) => mouse.move(x, y),
      up: (clickCount) => mouse.up({ clickCount }),
    }),
    scenes: pcScenes,
  },
  {
    file: "tutorial-mobile.mp4",
    window: { viewport: { width: 384, height: 780 }, deviceScaleFactor: 1.5, isMobile: true, hasTouch: true },
    pointer: FINGER,
    handOf: finger,
    scenes: phoneScenes,
  },
];

async function finger(page: Page): Promise<Hand> {
  const session = await page.context().newCDPSession(page);
  const touch = (type: "touchStart" | "touchMove" | "touchEnd", ...touchPoints: { x: number; y: number }[]) =>
    session.send("Input.dispatchTouchEvent", { type, touchPoints });
  let isDown = false;
  return {
    async down(at) {
      isDown = true;
      await touch("touchStart", at);
    },
    async move(to) {
      if (isDown) await touch("touchMove", to);
    },
    async up() {
      isDown = false;
      await touch("touchEnd");
    },
  };
}

if (spawnSync("ffmpeg", ["-version"]).error) throw new Error("Install ffmpeg first (Debian's package ffmpeg).");
const root = join(import.meta.dirname, "..");
const server = await startTrialServer(join(root, "dist/app"));
const browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
const captions: Record<string, readonly Caption[]> = {};
try {
  for (const device of DEVICES) await record(device);
  writeFileSync(join(root, "src/help/tour/captions.json"), `${JSON.stringify(captions, null, 2)}\n`);
} finally {
  await browser.close();
  await server.close();
}

async function record({ file, window, pointer, handOf, scenes }: Device): Promise<void> {
  const storageState = await linkedDevice(server.address);
  const context = await browser.newContext({ baseURL: server.address, locale: "cs-CZ", storageState, ...window });
  const page = await context.newPage();
  await page.goto("/");
  await page.locator("#projects-screen").waitFor();
  const film = await startFilm(page, await handOf(page), pointer);
  try {
    await scenes(film);
    const seconds = film.seconds();
    writeFileSync(join(film.folder, "sound.wav"), soundOf(film.clicks, seconds));
    const target = join(root, "src/assets", file);
    const pictures = ["-framerate", String(FRAMES_PER_SECOND), "-i", join(film.folder, "picture-%05d.jpg")];
    const inputs = [...pictures, "-i", join(film.folder, "sound.wav")];
    const picture = ["-vf", WITH_ROOM, "-c:v", "libx264", "-preset", "veryslow", "-crf", "27", "-pix_fmt", "yuv420p"];
    const sound = ["-c:a", "aac", "-b:a", "64k"];
    const output = ["-movflags", "+faststart", target];
    execFileSync("ffmpeg", ["-v", "error", "-y", ...inputs, ...picture, ...sound, ...output], { stdio: "inherit" });
    captions[file] = film.captions;
    console.log(`${file}: ${seconds.toFixed(1)} s, ${Math.round(statSync(target).size / 1000)} kB`);
  } finally {
    film.end();
    await context.close();
  }
}
