/** What the tools draw over the photo. These colours must be seen on any photo, so they are not those of the page. */
import type { PhotoRegion, Vec2 } from "../../../core/model/types.ts";
import type { Picture } from "./photo-stage.ts";
import { toStage } from "./photo-view.ts";

interface Stroke {
  readonly color: string;
  readonly width: number;
  readonly fill?: string;
}

/** A line through points of the photo; a filled one is closed. */
export function drawPath({ pen, box }: Picture, points: readonly Vec2[], { color, width, fill }: Stroke): void {
  pen.beginPath();
  for (const point of points) pen.lineTo(...toStage(box, point));
  if (fill) {
    pen.closePath();
    pen.fillStyle = fill;
    pen.fill();
  }
  pen.strokeStyle = color;
  pen.lineWidth = width;
  pen.lineJoin = "round";
  pen.stroke();
}

interface MarkLook {
  readonly radius: number;
  readonly fill: string;
  /** Width of the white ring around it. */
  readonly ring?: number;
}

export function drawMark({ pen, box }: Picture, point: Vec2, { radius, fill, ring }: MarkLook): void {
  const [x, y] = toStage(box, point);
  pen.beginPath();
  pen.arc(x, y, radius, 0, 2 * Math.PI);
  pen.fillStyle = fill;
  pen.fill();
  if (!ring) return;
  pen.strokeStyle = "white";
  pen.lineWidth = ring;
  pen.stroke();
}

interface DotLook {
  readonly active?: boolean;
  readonly label?: string;
  /** A share of the usual size, for points that lie close together; an active one keeps it. */
  readonly size?: number;
}

/** A point that can be grabbed, with its number. */
export function drawDot(picture: Picture, point: Vec2, { active, label, size = 1 }: DotLook = {}): void {
  if (active) drawMark(picture, point, { radius: 10, fill: "#f6ba61", ring: 2.5 });
  else drawMark(picture, point, { radius: 8 * size, fill: "#276de0", ring: 2.5 * size });
  if (label) drawText(picture, point, label);
}

/** On the photo itself, which may be as light as the letters, they need an edge. */
export function drawText({ pen, box }: Picture, point: Vec2, text: string, edge = 0): void {
  const [x, y] = toStage(box, point);
  pen.font = "bold 11px sans-serif";
  pen.textAlign = "center";
  if (edge) {
    pen.strokeStyle = "#0e141e";
    pen.lineWidth = edge;
    pen.lineJoin = "round";
    pen.strokeText(text, x, y + 4);
  }
  pen.fillStyle = "white";
  pen.fillText(text, x, y + 4);
}

/** Darkens everything but a region of the photo. */
export function drawSpotlight({ pen, box }: Picture, region: PhotoRegion): void {
  const { width, height } = pen.canvas;
  const [x, y] = toStage(box, [region.x, region.y]);
  const [w, h] = [region.w * box.w, region.h * box.h];
  pen.beginPath();
  pen.rect(0, 0, width, height);
  pen.rect(x, y, w, h);
  pen.fillStyle = "#081b3655";
  pen.fill("evenodd");
  pen.strokeStyle = "white";
  pen.lineWidth = 2;
  pen.strokeRect(x, y, w, h);
}

const LOUPE = { centre: 49, radius: 39, zoom: 2.3, cross: 9 };

/** What lies under the finger that holds a handle. */
export function drawLoupe({ pen, photo, box, press }: Picture): void {
  if (!press || press.handle < 0) return;
  const { centre, radius, zoom, cross } = LOUPE;
  const [x, y] = press.point;
  pen.save();
  pen.beginPath();
  pen.arc(centre, centre, radius, 0, 2 * Math.PI);
  pen.fillStyle = "#0e141e";
  pen.fill();
  pen.save();
  pen.clip();
  pen.drawImage(photo, centre - x * box.w * zoom, centre - y * box.h * zoom, box.w * zoom, box.h * zoom);
  pen.restore();
  pen.strokeStyle = "white";
  pen.lineWidth = 3;
  pen.stroke();
  pen.beginPath();
  pen.moveTo(centre - cross, centre);
  pen.lineTo(centre + cross, centre);
  pen.moveTo(centre, centre - cross);
  pen.lineTo(centre, centre + cross);
  pen.lineWidth = 1;
  pen.stroke();
  pen.restore();
}
