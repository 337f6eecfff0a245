/** For tests: a part on a striped table, with a hard shadow and a round hole, as a photo taken from above. */
import type { Page } from "@playwright/test";

/** The corners of the part in shares of the photo. */
export const PART = [
  [0.25, 0.25],
  [0.75, 0.25],
  [0.75, 0.5],
  [0.5, 0.5],
  [0.5, 0.75],
  [0.25, 0.75],
] as const;

export async function drawnPhoto(page: Page) {
  const data = await page.evaluate((corners) => {
    const canvas = document.createElement("canvas");
    canvas.width = 800;
    canvas.height = 600;
    const pen = canvas.getContext("2d");
    if (!pen) return "";
    pen.fillStyle = "#c9a877";
    pen.fillRect(0, 0, 800, 600);
    pen.fillStyle = "#c2a06e";
    for (let y = 0; y < 600; y += 7) pen.fillRect(0, y, 800, 3);
    Object.assign(pen, { shadowColor: "#0005", shadowBlur: 2, shadowOffsetX: 16, shadowOffsetY: 16 });
    pen.fillStyle = "#3a4656";
    pen.beginPath();
    for (const [x, y] of corners) pen.lineTo(800 * x, 600 * y);
    pen.fill();
    pen.shadowColor = "transparent";
    pen.fillStyle = "#c9a877";
    pen.beginPath();
    pen.arc(300, 225, 30, 0, 7);
    pen.fill();
    return canvas.toDataURL("image/png").split(",")[1] ?? "";
  }, PART);
  return { name: "dil.png", mimeType: "image/png", buffer: Buffer.from(data, "base64") };
}
