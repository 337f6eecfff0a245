/** The outline of the part in an SVG file. */
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { type FoundOutline, foundOutline, type LeftOut, type Stroke } from "./found-outline.ts";
import { area, type ImportedOutline } from "./outline.ts";
import { pathOf, strokesOf } from "./svg-path.ts";
import { withPicture } from "./svg-picture.ts";

export function outlineFromSVG(text: string): ImportedOutline {
  const file = new DOMParser().parseFromString(text, "image/svg+xml");
  const root = file.querySelector("svg");
  // A browser may hand over the beginning of a damaged file; its largest shape would be the wrong one.
  if (!root || file.querySelector("parsererror")) throw new Refusal("Soubor není platné SVG.");
  const mm = hasLength(root.getAttribute("width"), root.getAttribute("viewBox"));
  const found = withPicture(root, (picture) => outlineIn(picture, mm));
  if (!found) throw new Refusal("V SVG jsem nenašel žádný uzavřený tvar.");
  return { ...found, mm };
}

/** Whether the file says how large its drawing is in the world. */
export function hasLength(width: string | null, viewBox: string | null): boolean {
  const drawn = Number((viewBox ?? "").trim().split(/[\s,]+/)[2]);
  return drawn > 0 && Number.parseFloat(width ?? "") > 0 && /(mm|cm|in)\s*$/.test(width ?? "");
}

const MILLIMETRES_A_PIXEL = 25.4 / 96;

/** In millimetres, or in the drawing's own unit. */
function outlineIn(picture: SVGSVGElement, mm: boolean): FoundOutline | undefined {
  const onScreen = picture.getScreenCTM();
  if (!onScreen) return undefined;
  const unit = mm ? new DOMMatrix().scale(MILLIMETRES_A_PIXEL) : onScreen.inverse();
  const page = pageArea(picture, unit.multiply(onScreen));
  const strokes: Stroke[] = [];
  const leftOut: LeftOut[] = [];
  const sheets: Stroke[] = [];
  for (const shape of picture.querySelectorAll<SVGGraphicsElement>(SHAPES)) {
    const paint = getComputedStyle(shape);
    const place = shape.getScreenCTM();
    // Programs draw invisible frames around what they export.
    if (!place || paint.visibility !== "visible" || (paint.fill === "none" && paint.stroke === "none")) continue;
    const drawn = strokesOf(dataOf(shape));
    if (!drawn) leftOut.push({ what: "chybí v něm poškozený tvar" });
    const matrix = unit.multiply(place);
    for (const { points, isClosed } of drawn ?? []) {
      const stroke = {
        points: points.map((point) => placed(point, matrix)),
        // Colour fills a shape as if it were closed.
        isClosed: isClosed || (paint.fill !== "none" && points.length > 2),
      };
      if (shape.localName === "image") leftOut.push({ ...stroke, what: "chybí v něm vložený obrázek" });
      else if (isPaper(shape, paint) && area(stroke.points) > WHOLE_PAGE * page) sheets.push(stroke);
      else strokes.push(stroke);
    }
  }
  const paper = sheets.map(({ points }) => ({ points, what: "chybí v něm pozadí přes celou stránku" }));
  return foundOutline(strokes, [...leftOut, ...paper]) ?? foundOutline(sheets);
}

const SHAPES = "path, polygon, polyline, line, rect, circle, ellipse, image";
/** Paper covers at least this much of the page. */
const WHOLE_PAGE = 0.999;
const LIGHT = 220;

function pageArea({ viewBox, clientWidth, clientHeight }: SVGSVGElement, { a, b, c, d }: DOMMatrix): number {
  const { width, height } = viewBox.baseVal?.width ? viewBox.baseVal : { width: clientWidth, height: clientHeight };
  return Math.abs(a * d - b * c) * width * height;
}

/** What could be the paper of a drawing, when it covers the page: it is as large whatever the page is, or only light. */
function isPaper(shape: Element, { fill, stroke }: CSSStyleDeclaration): boolean {
  if (shape.getAttribute("width")?.trim().endsWith("%")) return true;
  const colour = fill.match(/[\d.]+/g)?.slice(0, 3) ?? [];
  return stroke === "none" && colour.length === 3 && colour.every((part) => Number(part) >= LIGHT);
}

function dataOf(shape: SVGGraphicsElement): string {
  const { localName } = shape;
  if (localName === "path") return shape.getAttribute("d") ?? "";
  if (localName === "polygon") return `M${shape.getAttribute("points") ?? ""}z`;
  if (localName === "polyline") return `M${shape.getAttribute("points") ?? ""}`;
  // The browser has worked out units and percentages.
  return pathOf(localName, (name) => (shape as unknown as Record<string, SVGAnimatedLength>)[name]?.baseVal.value ?? 0);
}

const placed = ([x, y]: Vec2, { a, b, c, d, e, f }: DOMMatrix): Vec2 => [a * x + c * y + e, b * x + d * y + f];
