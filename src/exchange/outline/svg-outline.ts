/** The outline of the part in an SVG file. */
import { Refusal } from "../../core/model/refusal.ts";
import type { Vec2 } from "../../core/model/types.ts";
import { type FoundOutline, foundOutline, type LeftOut, type Stroke } from "./found-outline.ts";
import { area, CURVE_STEP, type ImportedOutline } from "./outline.ts";
import { pathOf, strokesOf } from "./svg-path.ts";
import { FRAMED, LETTERS, WINDOW, withPicture } from "./svg-picture.ts";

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

/** In millimetres, or in the drawing's own unit. */
function outlineIn(picture: SVGSVGElement, mm: boolean): FoundOutline | undefined {
  const unit = mm ? millimetres(picture) : new DOMMatrix();
  const page = pageArea(picture, unit);
  const strokes: Stroke[] = [];
  const leftOut: LeftOut[] = [];
  const sheets: Stroke[] = [];
  for (const { shape, paint, stroke } of shapesIn(picture, unit)) {
    if (!stroke) leftOut.push({ what: "chybí v něm poškozený tvar" });
    else if (shape.classList.contains(LETTERS)) leftOut.push({ ...stroke, what: "chybí v něm text" });
    else if (shape.localName === "image") leftOut.push({ ...stroke, what: "chybí v něm vložený obrázek" });
    else if (isPaper(shape, paint) && area(stroke.points) > WHOLE_PAGE * page) sheets.push(stroke);
    else strokes.push(stroke);
  }
  const paper = sheets.map(({ points }) => ({ points, what: "chybí v něm pozadí přes celou stránku" }));
  return foundOutline(strokes, [...leftOut, ...paper]) ?? foundOutline(sheets);
}

interface SeenShape {
  readonly shape: Element;
  readonly paint: CSSStyleDeclaration;
  /** Nothing when its data are damaged. */
  readonly stroke?: Stroke;
}

function* shapesIn(picture: SVGSVGElement, unit: DOMMatrix): Generator<SeenShape> {
  const toUnit = unit.multiply(picture.getScreenCTM()?.inverse());
  for (const shape of picture.querySelectorAll<SVGGraphicsElement>(SHAPES)) {
    if (shape.closest(`.${WINDOW}`)) continue;
    const paint = getComputedStyle(shape);
    const place = shape.getScreenCTM();
    const isFilled = isColour(paint.fill, paint.fillOpacity) || shape.localName === "image";
    // Programs draw invisible frames around what they export.
    if (!place || paint.visibility !== "visible" || !(isFilled || isColour(paint.stroke, paint.strokeOpacity)))
      continue;
    const matrix = toUnit.multiply(place);
    const scale = Math.sqrt(Math.abs(determinant(matrix)));
    const drawn = strokesOf(dataOf(shape), CURVE_STEP / scale);
    const width = isColour(paint.stroke, paint.strokeOpacity) ? Number.parseFloat(paint.strokeWidth) * scale : 0;
    if (!drawn) yield { shape, paint };
    const doubt = isCut(shape) ? "v obrázku je z něj vidět jen část" : undefined;
    for (const { points, isClosed } of drawn ?? []) {
      // Colour fills a shape as if it were closed, but black is also what a line has of which nothing was said.
      const isWhole = isClosed || (isFilled && points.length > 2 && "unsaid");
      yield { shape, paint, stroke: { points: points.map(placedBy(matrix)), isClosed: isWhole, doubt, width } };
    }
  }
}

/** Whether a shape reaches beyond a window through which it is seen. */
function isCut(shape: Element): boolean {
  const whole = shape.getBoundingClientRect();
  const reach = 0.01 * Math.hypot(whole.width, whole.height);
  for (let around = shape.closest(`.${FRAMED}`); around; around = around.parentElement!.closest(`.${FRAMED}`)) {
    const seen = around.querySelector(`:scope > .${WINDOW}`)?.getBoundingClientRect();
    if (!seen) continue;
    if (whole.left < seen.left - reach || whole.right > seen.right + reach) return true;
    if (whole.top < seen.top - reach || whole.bottom > seen.bottom + reach) return true;
  }
  return false;
}

/** Whether anything is seen of it. The browser writes a transparent colour with its parts. */
const isColour = (paint: string, opacity: string): boolean =>
  paint !== "none" && Number.parseFloat(opacity) !== 0 && !/^rgba\(.*, 0\)$/.test(paint);

const MILLIMETRES_A_PIXEL = 25.4 / 96;

/** From the drawing's unit, as its page is fitted into the size that the file gives. */
function millimetres({ width, height, viewBox, preserveAspectRatio }: SVGSVGElement): DOMMatrix {
  const across = (width.baseVal.value * MILLIMETRES_A_PIXEL) / viewBox.baseVal.width;
  const isLength = height.baseVal.unitType !== SVGLength.SVG_LENGTHTYPE_PERCENTAGE;
  const down = isLength ? (height.baseVal.value * MILLIMETRES_A_PIXEL) / viewBox.baseVal.height : across;
  const { align, meetOrSlice } = preserveAspectRatio.baseVal;
  if (align === SVGPreserveAspectRatio.SVG_PRESERVEASPECTRATIO_NONE) return new DOMMatrix().scale(across, down);
  const isCut = meetOrSlice === SVGPreserveAspectRatio.SVG_MEETORSLICE_SLICE;
  return new DOMMatrix().scale(isCut ? Math.max(across, down) : Math.min(across, down));
}

const SHAPES = "path, polygon, polyline, line, rect, circle, ellipse, image";
/** Paper covers at least this much of the page. */
const WHOLE_PAGE = 0.999;
const LIGHT = 220;

const determinant = ({ a, b, c, d }: DOMMatrix): number => a * d - b * c;

function pageArea(picture: SVGSVGElement, unit: DOMMatrix): number {
  const shown = picture.viewBox.baseVal;
  const { width, height } = shown?.width ? shown : picture.getBoundingClientRect();
  return Math.abs(determinant(unit)) * width * height;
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

const placedBy =
  ({ a, b, c, d, e, f }: DOMMatrix) =>
  ([x, y]: Vec2): Vec2 => [a * x + c * y + e, b * x + d * y + f];
