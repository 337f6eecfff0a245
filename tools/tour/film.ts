/**
 * A camera for the running app. Nothing is filmed in real time: each frame is one step of the hand and one picture, so the
 * film is smooth however slow the machine is, and nobody sees the app wait.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Locator, Page } from "@playwright/test";

export const FRAMES_PER_SECOND = 15;

export interface Spot {
  readonly x: number;
  readonly y: number;
}

/** A mouse, or a finger that touches only while it presses. */
export interface Hand {
  /** `count` is 2 for the second press of a double click. */
  down(at: Spot, count: number): Promise<void>;
  move(to: Spot): Promise<void>;
  up(count: number): Promise<void>;
}

/** Stands below the picture until the next one comes. */
export interface Caption {
  /** In seconds. */
  readonly from: number;
  readonly cs: string;
  readonly en: string;
}

export type Film = Awaited<ReturnType<typeof startFilm>>;

export async function startFilm(page: Page, hand: Hand, pointer: string) {
  const folder = mkdtempSync(join(tmpdir(), "zelvorn-film-"));
  const clicks: number[] = [];
  const captions: Caption[] = [];
  let frames = 0;
  let at: Spot = { x: page.viewportSize()!.width / 2, y: page.viewportSize()!.height * 0.6 };
  await page.evaluate(addOverlay, pointer);

  async function frame(): Promise<void> {
    await page.evaluate(placePointer, at);
    const picture = await page.screenshot({ type: "jpeg", quality: 93, caret: "initial" });
    const number = String(frames++).padStart(5, "0");
    writeFileSync(join(folder, `picture-${number}.jpg`), picture);
  }

  async function hold(seconds: number): Promise<void> {
    for (let left = Math.round(seconds * FRAMES_PER_SECOND); left > 0; left--) await frame();
  }

  /** The hand starts and stops gently. */
  async function glide(to: Spot, seconds: number): Promise<void> {
    const from = at;
    const steps = Math.max(1, Math.round(seconds * FRAMES_PER_SECOND));
    for (let step = 1; step <= steps; step++) {
      const way = (1 - Math.cos((Math.PI * step) / steps)) / 2;
      at = { x: from.x + (to.x - from.x) * way, y: from.y + (to.y - from.y) * way };
      await hand.move(at);
      await frame();
    }
  }

  async function press(times = 1): Promise<void> {
    clicks.push(frames / FRAMES_PER_SECOND);
    await page.evaluate(showPress, at);
    for (let count = 1; count <= times; count++) {
      await hand.down(at, count);
      await hand.up(count);
    }
    await frame();
  }

  const middle = async (target: Locator): Promise<Spot> => {
    await target.scrollIntoViewIfNeeded();
    const box = await target.boundingBox();
    if (!box) throw new Error(`There is nothing to press: ${target}`);
    return { x: box.x + box.width / 2, y: box.y + box.height / 2 };
  };

  return {
    page,
    folder,
    clicks,
    captions,
    hold,
    seconds: () => frames / FRAMES_PER_SECOND,
    /** Says in both languages what happens next. */
    say(cs: string, en: string) {
      captions.push({ from: frames / FRAMES_PER_SECOND, cs, en });
    },
    async click(target: Locator | Spot, seconds = 0.6, times = 1) {
      await glide("x" in target ? target : await middle(target), seconds);
      await press(times);
    },
    async drag(from: Spot, to: Spot, seconds = 1) {
      await glide(from, 0.5);
      clicks.push(frames / FRAMES_PER_SECOND);
      await hand.down(from, 1);
      await glide(to, seconds);
      await hand.up(1);
      await frame();
    },
    async type(text: string) {
      for (const letter of text) {
        await page.keyboard.type(letter);
        await frame();
      }
    },
    end: () => rmSync(folder, { recursive: true, force: true }),
  };
}

/* What follows runs in the page. */

/** The pointer lies above everything, dialogs too: whoever enters the browser's top layer last is on top. */
function addOverlay(pointer: string): void {
  const overlay = document.createElement("div");
  overlay.id = "film-overlay";
  overlay.popover = "manual";
  overlay.innerHTML = `<div id="film-pointer">${pointer}</div>`;
  overlay.style.cssText =
    "position:fixed;inset:0;width:auto;height:auto;margin:0;padding:0;border:0;background:none;overflow:hidden;pointer-events:none";
  (overlay.firstElementChild as HTMLElement).style.cssText = "position:absolute;left:0;top:0";
  document.body.append(overlay);
  overlay.showPopover();
}

function placePointer({ x, y }: Spot): void {
  const overlay = document.getElementById("film-overlay")!;
  overlay.hidePopover();
  overlay.showPopover();
  document.getElementById("film-pointer")!.style.translate = `${x}px ${y}px`;
}

function showPress({ x, y }: Spot): void {
  const ring = document.createElement("i");
  ring.style.cssText = `position:absolute;left:${x - 22}px;top:${y - 22}px;width:44px;height:44px;border:3px solid #2dd4bf;border-radius:50%`;
  document.getElementById("film-overlay")!.append(ring);
  ring.animate([{ scale: 0.3 }, { scale: 1, opacity: 0 }], 900).onfinish = () => ring.remove();
}
